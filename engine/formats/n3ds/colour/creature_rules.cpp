/*
 * Turns a tab-separated table that is built into the program into sets of species, shader markers
 * and correction rules. The first field of a row chooses how the rest is read. A row of an unknown
 * kind, or one with a wrong number of fields or a bad number, throws instead of being skipped. The
 * built-in table is parsed at the first call of creature_rules and kept from then on.
 */
#include "engine/formats/n3ds/colour/creature_rules.h"

#include "base/text.h"
#include "engine/formats/n3ds/fail.h"

#include <map>
#include <span>
#include <sstream>

// The zero byte after the included file ends it as a C string, which the conversion to a
// string_view relies on.
asm(".section .rodata\n"
    "n3ds_creature_rules: .incbin \"" CREATURE_RULES "\"\n"
    ".byte 0\n"
    ".previous\n");
// The label must equal the symbol in the assembler block, or the program doesn't link.
extern const char kCreatureRules[] asm("n3ds_creature_rules");

namespace n3ds::kqi {
namespace {

using Fields = std::span<const std::string>;

// An empty part at the end is lost: "a\tb\t" gives two parts. Empty parts in between stay, so
// later columns keep their places.
std::vector<std::string> split(std::string_view text, char separator) {
  std::istringstream in{std::string(text)};
  std::vector<std::string> parts;
  for (std::string part; std::getline(in, part, separator);) parts.push_back(part);
  return parts;
}

double number(const std::string& field) {
  double value = 0;
  const char* end = field.data() + field.size();
  const auto [stop, error] = port_mac::from_chars(field.data(), end, value);
  // The number must fill the field, so "12x" is refused although it begins with one.
  if (error != std::errc{} || stop != end) throw Fail("colour rules: not a number: " + field);
  return value;
}

int species_number(const std::string& field) {
  const double value = number(field);
  // NaN fails this test as well. A fraction is cut off afterwards: 25.5 becomes 25.
  if (!(value >= 1 && value <= 9999)) throw Fail("colour rules: not a species: " + field);
  return static_cast<int>(value);
}

std::set<int> species_set(Fields fields) {
  std::set<int> species;
  for (const std::string& field : fields) species.insert(species_number(field));
  return species;
}

HandRule hand_rule(Fields row) {
  // A "-" in the first column of a pair means no limit. The second column must still be there, so
  // that the later ones keep their places.
  const auto range = [&](std::size_t at) -> std::optional<Range> {
    if (row[at] == "-") return std::nullopt;
    return Range{number(row[at]), number(row[at + 1])};
  };
  return {species_number(row[1]), row[2],          range(3),       range(5), range(7),
          number(row[9]),         number(row[10]), number(row[11])};
}

} // namespace

CreatureRules parse_creature_rules(std::string_view text) {
  CreatureRules rules;
  const std::map<std::string, Marker*> markers = {{"spot", &rules.spot}, {"ghost", &rules.ghost},
                                                  {"cell", &rules.cell}, {"effect", &rules.effect},
                                                  {"lure", &rules.lure}, {"outline", &rules.outline}};
  const std::map<std::string, std::set<int>*> lists = {{"steel", &rules.steel},
                                                       {"flat", &rules.flat},
                                                       {"plates", &rules.plates},
                                                       {"glow", &rules.glow},
                                                       {"unmatched", &rules.unmatched}};
  for (const std::string& line : split(text, '\n')) {
    if (line.empty() || line.starts_with('#')) continue;
    const std::vector<std::string> row = split(line, '\t');
    if (row[0] == "marker" && row.size() == 3 && markers.contains(row[1])) {
      markers.at(row[1])->text = row[2];
    } else if (lists.contains(row[0])) {
      // Several rows of one list add up, and repeated species do no harm in a set.
      lists.at(row[0])->merge(species_set(Fields(row).subspan(1)));
    } else if (row[0] == "recolour" && row.size() >= 2) {
      rules.fixes.push_back({row[1], species_set(Fields(row).subspan(2))});
    } else if (row[0] == "hand" && row.size() == 12) {
      rules.hand_rules.push_back(hand_rule(row));
    } else {
      throw Fail("colour rules: unknown row: " + line);
    }
  }
  return rules;
}

const CreatureRules& creature_rules() {
  // If parsing throws, the static stays unset and the next call tries again.
  static const CreatureRules rules = parse_creature_rules(kCreatureRules);
  return rules;
}

} // namespace n3ds::kqi
