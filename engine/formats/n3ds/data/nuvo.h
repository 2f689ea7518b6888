// The one way to the handheld game's own data: records and texts out of the player's dump.
#pragma once

#include "engine/formats/n3ds/data/records.h"
#include "engine/formats/n3ds/dump/detect.h"
#include "engine/formats/n3ds/dump/garc.h"

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace n3ds {

// Text files, whose line n belongs to number n.
inline constexpr int kItemNames = 40;
inline constexpr int kSpeciesNames = 60;
inline constexpr int kAbilityNames = 101;
inline constexpr int kAbilityDescriptions = 102;
inline constexpr int kMoveDescriptions = 117;
inline constexpr int kMoveNames = 118;
inline constexpr int kSpeciesKinds = 121;

inline constexpr char kEvolutionArchive[] = "a/0/1/4";

// Only one thread may use it. The references that it hands out live as long as it does. What is damaged or missing
// throws `Fail`, as does a number beyond a text's lines; nothing of a failed read is kept.
class Nuvo {
public:
  explicit Nuvo(const std::string& dump_path);
  Nuvo(const Nuvo&) = delete;
  Nuvo& operator=(const Nuvo&) = delete;

  const Garc& garc(const std::string& path);
  // Gives the member unpacked.
  base::Bytes read_entry(const std::string& path, std::uint64_t member);
  // Does the same for the short members that the species have.
  base::Bytes read_list(const std::string& path, int record);

  // The languages are "ja", "jak", "en", "fr", "it", "de", "es" and "ko". A variable becomes `kVariableMark`.
  const std::vector<std::string>& lines(const std::string& language, int file);
  const std::string& line(const std::string& language, int file, int number);
  // Gives the file as `decode_text_units` does, read anew each time.
  std::vector<std::u32string> text_units(const std::string& language, int file);

  // `record` is a species, or what `PersonalRec::record_of_form` gives.
  PersonalRec personal(int record);
  LevelUpList levelup(int record);
  std::vector<EvoRec> evolutions(int record);
  // Gives the moves by their numbers.
  const std::vector<MoveRec>& moves();

  const RomFs rom;
  const Detected found;

private:
  base::Bytes text_file(const std::string& language, int file);

  std::map<std::string, Garc> garcs_;
  std::map<std::pair<std::string, int>, std::vector<std::string>> texts_;
  std::vector<MoveRec> move_recs_;
  bool moves_read_ = false;
};

// Gives a line of a text file, from its unscrambled units up to the first 0.
std::string text_of_line(std::u16string_view units);

} // namespace n3ds
