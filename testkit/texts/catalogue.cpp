/*
 * Turns a catalogue's text into a map of entries and writes it again from a list of keys. Keys
 * stay escaped in the map, so CatalogueText escapes a key before it looks it up.
 */
#include "testkit/texts/catalogue.h"

#include <sstream>
#include <utility>

namespace testkit::texts {
namespace {

constexpr char kHead[] =
    R"(# "= " begins an entry with the English text, "> " completes it with the translation. Blanks at the ends count.
# \n stands for a line break, \\ for a backslash. What follows "##" tells meanings apart and is never shown.
# Directives such as %d and %s stay as they are; for another order, number all of them: %2$s ... %1$d.
# script/texts keeps the entries and these comments up to date. More in docs/TRANSLATING.md.
)";

} // namespace

Entries EntriesOf(std::string_view catalogue) {
  Entries entries;
  std::istringstream lines{std::string(catalogue)};
  std::string* translation = nullptr;
  for (std::string line; std::getline(lines, line);) {
    if (line.ends_with('\r')) line.pop_back();
    if (line.starts_with("= ")) {
      // The pointer stays valid while entries are added, since a map doesn't move its values.
      translation = &entries[line.substr(2)];
    } else if (line.starts_with('>') && translation != nullptr) {
      const std::string text = line.substr(line.starts_with("> ") ? 2 : 1);
      // An empty translation doesn't wipe out one that an earlier entry with the same key gave.
      if (!text.empty()) *translation = text;
      translation = nullptr;
    }
  }
  return entries;
}

std::string Escaped(std::string_view text) {
  std::string escaped;
  // A line break becomes two characters, so that an entry's text stays on one line.
  for (const char c : text) escaped += c == '\n' ? "\\n" : c == '\\' ? "\\\\" : std::string(1, c);
  return escaped;
}

std::string EntryText(const std::string& escaped_key, const std::string& translation) {
  return "= " + escaped_key + (translation.empty() ? "\n>" : "\n> ") + translation + "\n";
}

std::string CatalogueText(const std::vector<Key>& keys, const Entries& known) {
  std::string text = kHead;
  std::string source;
  for (const Key& key : keys) {
    // A heading is written when the source changes, so keys of one source must be neighbours, or
    // their heading appears again.
    if (std::exchange(source, key.source) != key.source) text += "\n# " + source + "\n";
    const std::string escaped = Escaped(key.text);
    const auto found = known.find(escaped);
    text += EntryText(escaped, found != known.end() ? found->second : "");
  }
  return text;
}

} // namespace testkit::texts
