// The creature tables and English texts of the battle game, from its disc or from a Gen 4 source folder.
#pragma once

#include "base/bytes.h"

#include <array>
#include <string>
#include <vector>

namespace cmr {

class DiscSource;

inline constexpr int kFirstGen4Species = 387, kLastGen4Species = 493;
// The one Gen 4 species that the game has, with its model, face, icons and cry.
inline constexpr int kFinishedSpecies = 438;
inline constexpr int kFirstGen4Move = 355, kLastGen4Move = 467;

// The older moves have the same number in both games; the new ones follow the game's own 375 rows.
constexpr int port_move(int move) { return move < kFirstGen4Move ? move : move + 20; }

struct PersonalRow {
  // Places in `values`.
  enum Value {
    kStats = 0, // six, with speed as the fourth
    kTypes = 6, // two
    kCatchRate = 8,
    kExperience = 9,
    kEffort = 10, // six, in the order of the stats
    kSexRatio = 16,
    kFriendship = 18,
    kGrowth = 19,
    kAbilities = 22, // two
    kItems = 24,     // two
    kHeight = 26,
    kWeight = 27,
  };

  std::array<int, 28> values{};
  std::vector<int> machines; // those that it can learn, ascending

  bool learns(int machine) const;
};

struct LevelMove {
  int level = 0;
  int move = 0;

  bool operator==(const LevelMove&) const = default;
};

struct CmrEvo {
  int method = 0;
  int param = 0;
  int evolves_to = 0;

  bool operator==(const CmrEvo&) const = default;
};

struct CmrMove {
  enum Class { kPhysical, kSpecial, kStatus };

  std::string name;
  int effect = 0;
  int move_class = 0;
  int power = 0;
  int type = 0;
  int accuracy = 0;
  int pp = 0;
  int chance = 0; // how likely its second effect is, in percent
  int priority = 0;
  int flags = 0;
};

// Whatever lies outside its table throws `Fail`, and so does a name that no row could bear.
struct CmrData {
  explicit CmrData(const DiscSource& source);

  // `species` is a national number.
  PersonalRow personal(int species) const;
  std::vector<LevelMove> learnset(int species) const;
  std::vector<CmrEvo> evolutions(int species) const;
  const std::string& species_name(int species) const;

  CmrMove move(int number) const;
  const std::string& move_name(int number) const;
  // Gives null when the texts end before this item.
  const std::string* item_name(int number) const;

  base::Bytes personal_table;
  base::Bytes evolution_table;
  base::Bytes machine_table;
  base::Bytes move_table;
  base::Bytes learnset_table;
  std::vector<std::string> messages;
  std::vector<int> machine_moves; // what its 100 machines teach

private:
  using NameReader = const std::string& (*)(const std::vector<std::string>& messages, int number);

  const std::string& name(NameReader read, int number) const;

  std::string texts_suspect_;
};

// The texts of a MESG file as UTF-8, without their control codes. Throws `Fail`.
std::vector<std::string> read_messages(base::ByteView file);

} // namespace cmr
