// The numbers that the Gen 4 pack gives to what it adds. The game's loader and the later packs rely on them.
#pragma once

#include "engine/formats/cmr/rows/cmr_data.h"

#include <cstdint>

namespace cmr {

// What a member of an archive holds: its type, and the lower half of its id.
struct MemberKind {
  std::uint32_t type;
  std::uint32_t tag;

  constexpr std::uint32_t id(int group) const { return static_cast<std::uint32_t>(group) << 16 | tag; }
};

inline constexpr MemberKind kFaceMember = {9, 0x1200};
inline constexpr MemberKind kModelMember = {15, 0x1E00};
inline constexpr MemberKind kCryHeaderMember = {20, 0x2800};
inline constexpr MemberKind kCryBodyMember = {21, 0x2A00};
inline constexpr MemberKind kIconMember = {25, 0x3200};

// The id of the one member of a model's archive.
inline constexpr std::uint32_t kModelFileId = kModelMember.id(1);

namespace gen4 {

inline constexpr int kVoiceOfFinishedSpecies = 1269;

inline constexpr int kOwnModelRows = 419;
inline constexpr int kFallbackModelRow = kOwnModelRows - 1;

// Models and cries are counted in the order of the species' rows.
constexpr int model_row(int model) { return kOwnModelRows + model; }
constexpr std::uint32_t model_archive_id(int model) { return static_cast<std::uint32_t>(4000 + model); }

constexpr int cry_header_group(int cry) { return 4096 + 2 * cry; }
constexpr int cry_body_group(int cry) { return cry_header_group(cry) + 1; }
constexpr int cry_number(int cry) { return 389 + cry; }
constexpr int sound_row(int cry) { return 1507 + cry; }
constexpr int sound_file_row(int cry) { return 516 + cry; }

// Pictures go by national number. A face has two rows and an icon two groups; these are the first.
constexpr int picture_place(int species) { return species > kFinishedSpecies ? species - 1 : species; }
constexpr int face_group(int species) { return 7805 + picture_place(species); }
constexpr int face_row(int species) { return 64 + 2 * picture_place(species); }
constexpr int icon_group(int species) { return 7930 + 2 * picture_place(species); }

} // namespace gen4
} // namespace cmr
