// Face pictures of species that mods add.
#pragma once

#include "engine/memcard/thumbnail.h"
#include "engine/mods/load.h"

namespace zorv::faces {

// Gives added species the face that their setting "face" names: a PNG of the mod, or that of another species.
void BuildFaces(engine::mods::RowsJob& job);

// Tells how many rows of "zibb_face" are in use beyond the disc's own. Call it before mods are loaded.
void SetFaceRowsTaken(unsigned rows);

// A face texture shows two faces, one above the other. A tall picture gives one half to each, any other stands for
// both.
inline constexpr std::size_t kTextureSize = 4672;

// The new texture begins like `model`, which is one of the game's. Empty when that is too short or the picture is
// empty.
base::Bytes TextureFromPicture(base::ByteView model, const engine::memcard::thumbnail::Picture& picture);

// Returns false for a texture that is too short.
bool DecodeTexture(base::ByteView texture, engine::memcard::thumbnail::Picture& picture);

} // namespace zorv::faces
