// Where the fields of an archive's records lie. A pointer is an offset into the data section, and 0 is none.
#pragma once

#include <cstdint>

namespace cmr::hsd {

using Offset = std::uint64_t;

inline constexpr char kSceneRoot[] = "scene_data";
inline constexpr char kBoxesRoot[] = "bound_box";

// The data section, the offsets of all its pointers, the roots, the references and the roots' names follow it.
namespace header {
enum : Offset {
  kFileSize = 0x00,
  kDataSize = 0x04,
  kRelocations = 0x08,
  kRoots = 0x0C,
  kReferences = 0x10,
  kSize = 0x20
};
}

// How the records of a tree name their first child and their next sibling.
struct Links {
  Offset child;
  Offset next;
};
inline constexpr Links kJointLinks = {0x08, 0x0C};
inline constexpr Links kAnimationLinks = {0x00, 0x04};

namespace scene {
enum : Offset { kModelSets = 0x00, kCameras = 0x04, kLights = 0x08, kFog = 0x0C, kSize = 0x10 };
}

namespace model_set {
enum : Offset { kRootJoint = 0x00, kAnimations = 0x04, kMaterialAnimations = 0x08, kShapes = 0x0C, kSize = 0x10 };
}

// A joint.
namespace jobj {
enum : Offset {
  kName = 0x00,
  kFlags = 0x04,
  kMeshes = 0x10,
  kRotation = 0x14,
  kScale = 0x20,
  kTranslation = 0x2C,
  kInverseBind = 0x38,
  kConstraint = 0x3C,
  kSize = 0x40,
};
}

// A display object: a mesh.
namespace dobj {
enum : Offset { kName = 0x00, kNext = 0x04, kMaterial = 0x08, kPolygons = 0x0C, kSize = 0x10 };
}

// A material.
namespace mobj {
enum : Offset {
  kName = 0x00,
  kRenderMode = 0x04,
  kTextures = 0x08,
  kColours = 0x0C,
  kRenderDescription = 0x10,
  kPixelBlock = 0x14,
  kSize = 0x18,
};
inline constexpr Offset kPixelBlockSize = 12;
} // namespace mobj

namespace mat_color {
enum : Offset { kAmbient = 0x00, kDiffuse = 0x04, kSpecular = 0x08, kAlpha = 0x0C, kShininess = 0x10 };
}

// A texture layer.
namespace tobj {
enum : Offset {
  kNext = 0x04,
  kTexmap = 0x08,
  kCoordSource = 0x0C,
  kRotation = 0x10,
  kScale = 0x1C,
  kTranslation = 0x28,
  kWrapS = 0x34,
  kWrapT = 0x38,
  kRepeatS = 0x3C,
  kRepeatT = 0x3D,
  kFlags = 0x40,
  kBlending = 0x44,
  kMagFilter = 0x48,
  kImage = 0x4C,
  kTlut = 0x50,
  kLodBlock = 0x54,
  kTevBlock = 0x58,
  kSize = 0x5C,
};
inline constexpr Offset kLodBlockSize = 16;
inline constexpr Offset kTevBlockSize = 32;
} // namespace tobj

namespace image {
enum : Offset {
  kData = 0x00,
  kWidth = 0x04,
  kHeight = 0x06,
  kFormat = 0x08,
  kMipmap = 0x0C,
  kMinLod = 0x10,
  kMaxLod = 0x14,
  kSize = 0x18,
};
}

namespace tlut {
enum : Offset { kData = 0x00, kFormat = 0x04, kSlot = 0x08, kCount = 0x0C, kSize = 0x10 };
}

// A polygon object: one piece of a mesh.
namespace pobj {
enum : Offset {
  kNext = 0x04,
  kAttributes = 0x08,
  kFlags = 0x0C,
  kDisplayListBlocks = 0x0E,
  kDisplayList = 0x10,
  kEnvelopes = 0x14,
  kSize = 0x18,
};
inline constexpr Offset kBlockSize = 32;
// These bits of its flags tell its kind.
inline constexpr std::uint32_t kKindBits = 0x3000, kShapeKind = 0x1000, kEnvelopeKind = 0x2000;
// A display list names an envelope by the first of its matrix's rows.
inline constexpr int kRowsOfSlot = 3;
} // namespace pobj

// One weight of an envelope; a record without a joint ends it.
namespace envelope {
enum : Offset { kJoint = 0x00, kWeight = 0x04, kSize = 0x08 };
}

// Describes one attribute of the vertices.
namespace vtx_desc {
enum : Offset {
  kAttribute = 0x00,
  kIndexType = 0x04,
  kComponentCount = 0x08,
  kComponentType = 0x0C,
  kFractionBits = 0x10,
  kStride = 0x12,
  kArray = 0x14,
  kSize = 0x18,
};
enum Attribute : std::uint32_t { kMatrix = 0, kPosition = 9, kNormal = 10, kColour = 11, kUv = 13, kEnd = 0xFF };
enum IndexType : std::uint32_t { kAbsent, kDirect, kIndex8, kIndex16 };
enum ComponentType : std::uint32_t { kU8, kS8, kU16, kS16, kF32 };
enum ColourType : std::uint32_t { kRgb8 = 1, kRgba8 = 5 };
} // namespace vtx_desc

namespace anim_joint {
enum : Offset { kAnimation = 0x08, kConstraint = 0x0C, kFlags = 0x10, kSize = 0x14 };
}

namespace mat_anim_joint {
enum : Offset { kMaterials = 0x08, kSize = 0x0C };
}

namespace mat_anim {
enum : Offset { kNext = 0x00, kAnimation = 0x04, kTextures = 0x08, kRenderAnimation = 0x0C, kSize = 0x10 };
}

namespace tex_anim {
enum : Offset {
  kNext = 0x00,
  kTexmap = 0x04,
  kAnimation = 0x08,
  kImages = 0x0C,
  kTluts = 0x10,
  kImageCount = 0x14,
  kTlutCount = 0x16,
  kSize = 0x18,
};
}

// An animation object.
namespace aobj {
enum : Offset { kFlags = 0x00, kEndFrame = 0x04, kTracks = 0x08, kOtherObject = 0x0C, kSize = 0x10 };
}

// A frame object: a track.
namespace fobj {
enum : Offset {
  kNext = 0x00,
  kLength = 0x04,
  kStart = 0x08,
  kType = 0x0C,
  kValueFormat = 0x0D,
  kSlopeFormat = 0x0E,
  kKeys = 0x10,
  kSize = 0x14,
};
}

// The boxes begin with the count of animations; each of these has such a record, and its boxes behind it.
namespace boxes {
enum : Offset { kWord = 0x00, kCount = 0x02, kSize = 0x04 };
inline constexpr Offset kFirst = 4;
inline constexpr Offset kBoxSize = 24;
} // namespace boxes

} // namespace cmr::hsd
