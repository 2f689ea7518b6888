// Makes names for table rows that outlive a change of mods: "species:base/mossling" stays when the row's number moves.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine::mods {

// A label reads "kind:namespace/name". The namespace "base" holds the game's own rows; mods have one of their own.
struct Label {
  std::string kind;
  std::string ns;
  std::string name;

  std::string Text() const;
};

bool ValidKind(std::string_view text);
bool ValidSlug(std::string_view text);
bool ValidNamespace(std::string_view text);

// Looks at the shape alone, which is quick.
bool LooksLikeLabel(std::string_view text);

bool ParseLabel(std::string_view text, Label& label, std::string& error);

// Gives no kind for a text that is no label.
std::string KindOf(std::string_view label);

// Makes a label's name of a row's display name; empty when nothing of that can stay.
std::string Slugify(std::string_view display_name);

// The labels of the game's own rows of one kind. Rows that would share a name have their numbers added to it.
class BaseLabels {
public:
  BaseLabels(std::string kind, const std::vector<std::pair<std::string, std::uint32_t>>& rows);

  const std::string& kind() const { return kind_; }
  const std::map<std::string, std::uint32_t, std::less<>>& numbers() const { return numbers_; }

  bool Find(std::string_view name, std::uint32_t& number) const;
  bool SlugOf(std::uint32_t number, std::string& name) const;

private:
  std::string kind_;
  std::map<std::string, std::uint32_t, std::less<>> numbers_;
  std::map<std::uint32_t, std::string> names_;
};

// A row that a mod added, as a playthrough remembers it.
struct LabelRow {
  std::string label;        // empty when the row has none
  std::uint32_t number = 0; // the row's number in its table
  std::string key;          // finds a row without a label again; equal keys are the same row
  std::string text;         // how messages name the row
};

// The numbers that a mod keeps with a save.
struct ModValueSet {
  std::string mod;
  std::string version; // of the mod that wrote them
  std::map<std::string, std::int64_t> values;
};

} // namespace engine::mods
