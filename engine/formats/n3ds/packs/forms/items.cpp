// Makes the orbs, stones and the charm that bring the forms about, and the list that tells the game of them.
#include "base/text.h"
#include "engine/formats/n3ds/packs/forms/internal.h"

#include <algorithm>
#include <optional>

namespace n3ds::forms {
namespace {

constexpr char kCharmName[] = "Isleth Charm";
// Both ends count, which makes 115 numbers. The range may also hold other items, which strip_ite
// sorts out by their names.
constexpr int kFirstStone = 656, kLastStone = 770;
constexpr int kUsualOrb = 534, kOtherOrb = 535, kSpeciesWithOtherOrb = 382;

struct Stone {
  int item;
  std::string name;
  std::string stem; // how the name of its species begins
};

// Gives what stands before the ending, "Foo" for "Fooite X", and nothing for a name without one,
// which marks an item that is no stone.
std::optional<std::string> strip_ite(const std::string& name) {
  for (const std::string_view ending : {"ite X", "ite Y", "ite"}) {
    if (name.ends_with(ending)) return name.substr(0, name.size() - ending.size());
  }
  return std::nullopt;
}

std::vector<Stone> stones_of(Nuvo& dump) {
  const std::vector<std::string>& names = dump.lines("en", kItemNames);
  std::vector<Stone> stones;
  // The second bound stops at the end of the names, so a dump with a shorter list gives fewer
  // stones and no read beyond it.
  for (int item = kFirstStone; item <= kLastStone && item < std::ssize(names); ++item) {
    const std::string& name = names[static_cast<std::size_t>(item)];
    if (const std::optional<std::string> stem = strip_ite(name))
      stones.push_back({item, name, base::AsciiLower(*stem)});
  }
  return stones;
}

// Finds the last of those that share the most letters with the species' name, four at least.
const Stone* stone_for(const std::vector<Stone>& stones, const Prep& form) {
  // Both sides are in lower case, as the stems are, or the first letter of a stem inside a longer
  // word could differ.
  const std::string species = base::AsciiLower(form.base_name);
  const Stone* best = nullptr;
  std::ptrdiff_t most = 4;
  for (const Stone& stone : stones) {
    // Counts the equal letters at the start and stops at the end of the shorter name. With the
    // species "abcdefg", the stem "abcdx" shares 4 and "abcdez" shares 5, so the second wins.
    const std::ptrdiff_t shared = std::ranges::mismatch(species, stone.stem).in1 - species.begin();
    // For a species with a single mega form the letter is empty, which every name ends with, so
    // the shared letters alone decide. Equal counts pass, which lets the later stone win.
    if (shared < most || !stone.name.ends_with(mega_letter(form.nat, form.form))) continue;
    best = &stone;
    most = shared;
  }
  return best;
}

// Forms that are neither primal nor mega get nothing here; the regional ones share the charm that
// choose_items adds.
std::optional<ItemRow> item_of(Prep& form, Nuvo& dump, const std::vector<Stone>& stones) {
  if (form.kind == kPrimal) {
    const int orb = form.nat == kSpeciesWithOtherOrb ? kOtherOrb : kUsualOrb;
    return ItemRow{.name = dump.line("en", kItemNames, orb), .item = orb, .species = form.nat};
  }
  if (form.kind != kMega) return std::nullopt;
  if (const Stone* stone = stone_for(stones, form)) {
    return ItemRow{.name = stone->name, .item = stone->item, .species = form.nat, .is_stone = true};
  }
  form.notes.emplace_back("no Mega Stone found");
  return std::nullopt;
}

// Keeps names unique, since they are the keys of the rows. When two forms lead to one item, the
// later replaces the row in its old place, and its species is the one described.
void add_or_replace(std::vector<ItemRow>& rows, const ItemRow& item) {
  const auto same = std::ranges::find(rows, item.name, &ItemRow::name);
  (same != rows.end() ? *same : rows.emplace_back()) = item;
}

} // namespace

FormItems choose_items(Nuvo& dump, std::vector<Prep>& forms) {
  const std::vector<Stone> stones = stones_of(dump);
  FormItems items{.lines = {"format 1"}};
  for (Prep& form : forms) {
    // The reference holds until the next line is added, so the item's name can still be put behind
    // it. A form without an item has three fields instead of four.
    std::string& line = items.lines.emplace_back("form " + form.name + "|" + form.base_name + "|" + form.kind);
    if (const std::optional<ItemRow> item = item_of(form, dump, stones)) {
      add_or_replace(items.rows, *item);
      line += "|" + item->name;
    }
  }
  // One charm serves all regional forms, however many there are. It has no species, and kCharm
  // keeps it apart from the numbers of the dump.
  if (std::ranges::count(forms, kRegional, &Prep::kind) > 0) {
    items.rows.push_back({.name = kCharmName, .item = kCharm});
    items.lines.push_back(std::string("charm ") + kCharmName);
  }
  return items;
}

// Takes a copy of the lines to put the patch and the memories behind them. The names come from the
// same constant and function that key their rows in the language tables, so the two have to change
// together.
void write_forms_list(const Build& build, std::vector<std::string> lines) {
  lines.push_back(std::string("patch ") + kPatchItem);
  for (const cmr::Json& type : jget(jget(build.tables, "patch"), "memories").items) {
    lines.push_back("memory " + memory_item(text_of(type)));
  }
  build.files.write("forms.txt", text_of_lines(lines), /*keep_lf=*/true);
}

} // namespace n3ds::forms
