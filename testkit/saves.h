// Makes up saves of the game.
//
//   MadeUpSave save;
//   save.trainer = u"ROSE";
//   folder.Write("USA/Card A/rose.gci", MakeGci(MakeSaveFile(save)));
#pragma once

#include "engine/memcard/card_file.h"
#include "games/zorv/save/save.h"

#include <string>
#include <vector>

namespace testkit {

inline constexpr std::uint16_t kPurifiedShadow = 6;
inline constexpr std::uint32_t kMadeUpPersonality = 0xCAFEF00D;

struct MadeUpVorling {
  std::uint16_t species = 25;
  std::uint16_t item = 0;
  std::uint16_t move = 33;
  std::uint8_t level = 12;
  std::u16string nickname = u"MOSS";
  std::uint16_t shadow_id = 0; // `kPurifiedShadow`, or any other number for a Shadow that isn't purified
  bool egg = false;
  std::uint16_t hp = 20;
  std::array<std::uint16_t, 6> stats = {20, 21, 22, 23, 24, 25};
};

struct MadeUpSave {
  std::u16string trainer = u"ALEX";
  std::uint32_t trainer_number = 0x12345678;
  zorv::save::ByteOrder order = zorv::save::ByteOrder::kGameCube;
  zorv::save::Edition edition = zorv::save::Edition::kZorv;
  bool japanese = false;
  std::uint8_t language = 2;
  std::vector<MadeUpVorling> party = {{}, {133, 13, 45, 50, u"EVE", 5}};
  std::vector<std::uint16_t> bag = {13, 4};
  std::uint32_t times_saved = 7;
};

// Makes a card file's data. The second slot is the newer one; the first holds the save before it, under the name OLD.
base::Bytes MakeSaveData(const MadeUpSave& save);

// Makes a card file of 43 blocks with the data.
engine::memcard::CardFile MakeSaveFile(const MadeUpSave& save = {}, std::string_view game_code = "GQVE");

} // namespace testkit
