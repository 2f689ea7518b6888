/*
 * Loads the species of the two packs from text files and keeps them in two lists that the
 * randomizer reads. LoadSpeciesFile() parses the "sp " lines into a local list, gives the species
 * their names from the neighbouring table file, and hands the list over only when everything went
 * well. The lists can then be replaced or changed in place. They are shared by the whole program,
 * and the getters return references, so a later load changes what an earlier caller sees.
 */
#include "games/zorv/randomizer/extra_species.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/text.h"

#include <algorithm>
#include <map>
#include <sstream>

namespace zorv::randomizer {
namespace {

constexpr std::uint64_t kLongestFile = 4 << 20; // a pack's is some 60 KB
constexpr std::uint32_t kHighestSlot = 65535;   // a save has 16 bits for it
constexpr std::size_t kLongestName = 63;

std::vector<Gen4Species> sGen4, sGen57;

// Reads the word's leading digits. A number that is too large becomes the highest.
std::uint32_t NumberOf(std::string_view word) {
  std::uint32_t number = 0;
  // A word without leading digits leaves the number at 0, and "12x" gives 12, so neither makes a
  // line invalid.
  const std::errc problem = std::from_chars(word.data(), word.data() + word.size(), number).ec;
  return problem == std::errc::result_out_of_range ? UINT32_MAX : number;
}

// Reads a line "SLOT NATIONAL LEGENDARY STATS | TYPES | ABILITIES | EVOLUTIONS | LEVELS | MOVES".
std::optional<Gen4Species> ParseSpecies(const std::string& line) {
  std::vector<std::vector<std::uint32_t>> groups(1);
  std::istringstream words(line);
  // Stops soon after a seventh group is opened. Such a line has too many groups for the comparison
  // below and is refused.
  for (std::string word; words >> word && groups.size() <= 6;) {
    word == "|" ? void(groups.emplace_back()) : groups.back().push_back(NumberOf(word));
  }
  Gen4Species species;
  std::array<std::uint32_t, 9> head{};
  const std::span<std::uint32_t> fields[] = {
      head, species.types, species.abilities, species.evolutions, species.moveLevels, species.moves};
  // The groups must match in number and in length: 9, 2, 2, 5, 20 and 20 numbers. The copy below
  // depends on this, since it writes into arrays of fixed size.
  if (!std::ranges::equal(groups, fields, {}, std::ranges::size, std::ranges::size)) return std::nullopt;
  for (std::size_t i = 0; i < groups.size(); ++i) std::ranges::copy(groups[i], fields[i].begin());
  if (head[0] > kHighestSlot) return std::nullopt;

  species.slot = head[0];
  species.national = head[1];
  species.legendary = head[2] != 0;
  // Serves until a name is found in the table file, and stays if there is none. Species of either
  // pack get this form, such as "Gen4#500".
  species.name = "Gen4#" + std::to_string(species.national);
  // The first three numbers of the head are used above; the other six are the stats.
  std::copy(head.begin() + 3, head.end(), species.stats.begin());
  return species;
}

// Walks through the text character by character. A size of 0 ends the walk early, and the text
// that is left over then makes the answer false.
bool IsUtf8(std::string_view text) {
  for (std::size_t size = 1; !text.empty() && size != 0; text.remove_prefix(size))
    size = base::NextCharacter(text).second;
  return text.empty();
}

// The packs write "_" for a blank, and some of them Latin-1.
std::string NameOf(std::string_view word) {
  const bool is_utf8 = IsUtf8(word);
  std::string name;
  for (const char c : word) {
    if (c >= 'a' && c <= 'z') {
      // Only a to z are made capitals; accented letters keep their case.
      name += static_cast<char>(c - 'a' + 'A');
    } else if (is_utf8 || c == '_') {
      name += c == '_' ? ' ' : c;
    } else {
      // A Latin-1 byte has the same number as its Unicode character, so it can be encoded
      // directly: E9 becomes C3 A9.
      base::AppendUtf8(static_cast<std::uint8_t>(c), name);
    }
  }
  return name;
}

// Reads the lines "species NATIONAL SLOT NAME".
std::map<std::uint32_t, std::string> NamesBySlot(const std::string& tables) {
  std::map<std::uint32_t, std::string> names;
  std::istringstream lines(tables);
  for (std::string line; std::getline(lines, line);) {
    std::string kind, name;
    std::uint32_t national = 0, slot = 0;
    const bool is_whole = !(std::istringstream(line) >> kind >> national >> slot >> name).fail();
    // When a slot is listed twice, the later line wins. Lines that are incomplete, of another
    // kind, or with a name starting with "#" are passed over.
    if (is_whole && kind == "species" && name[0] != '#') names[slot] = NameOf(name.substr(0, kLongestName));
  }
  return names;
}

} // namespace

bool LoadSpeciesFile(const std::filesystem::path& path, std::vector<Gen4Species>& list, std::size_t min_count,
                     std::string& error) {
  std::error_code problem;
  const std::optional<std::string> text = base::ReadTextFile(path, kLongestFile, problem);
  if (!text) return base::Fail(error, "cannot read " + path.string());
  std::vector<Gen4Species> read;
  std::istringstream lines(*text);
  for (std::string line; std::getline(lines, line);) {
    if (!line.starts_with("sp ")) continue;
    std::optional<Gen4Species> species = ParseSpecies(line.substr(3));
    // One bad line refuses the whole file, so a damaged pack isn't loaded in part.
    if (!species) return base::Fail(error, "a line of " + path.string() + " is not as expected");
    read.push_back(std::move(*species));
  }
  if (read.size() < min_count) return base::Fail(error, path.string() + " lists too few species");

  // The names are optional: without this file the species keep the names made from their numbers,
  // and loading still succeeds.
  if (const auto tables = base::ReadTextFile(path.parent_path() / "tables.txt", kLongestFile, problem)) {
    const std::map<std::uint32_t, std::string> names = NamesBySlot(*tables);
    for (Gen4Species& species : read) {
      if (const auto name = names.find(species.slot); name != names.end()) species.name = name->second;
    }
  }
  // The only place where the caller's list is touched, after the last step that can fail.
  list = std::move(read);
  return true;
}

bool LoadGen4Species(const std::filesystem::path& path, std::string& error) {
  return LoadSpeciesFile(path, sGen4, 100, error);
}

bool LoadGen57Species(const std::filesystem::path& path, std::string& error) {
  return LoadSpeciesFile(path, sGen57, 300, error);
}

// Takes the list without the minimum count that loading asks for. An empty one makes Generate()
// treat the pack as not made.
void SetGen4Species(std::vector<Gen4Species> list) { sGen4 = std::move(list); }

void TranslateGen4Species(const std::function<void(Gen4Species&)>& translate) {
  std::ranges::for_each(sGen4, translate);
}

void TranslateGen57Species(const std::function<void(Gen4Species&)>& translate) {
  std::ranges::for_each(sGen57, translate);
}

const std::vector<Gen4Species>& Gen4List() { return sGen4; }

const std::vector<Gen4Species>& Gen57List() { return sGen57; }

} // namespace zorv::randomizer
