// Writes settings.ini so that it explains itself to whoever opens it.
#include "base/files.h"
#include "engine/settings/internal.h"
#include "engine/settings/settings.h"

#include <algorithm>

namespace engine::settings {
namespace {

// The lines start with a semicolon so that they are skipped on reading. FileText puts the header
// right after the blank line at the end.
constexpr char kIntroduction[] = R"(; Game settings. Lines starting with ; are comments.
; preset = original (exactly like the GameCube), enhanced (recommended improvements) or custom.
; With original or enhanced the values below come from the preset and are shown commented out;
; remove the ; in front of one to change it, which makes the preset custom.
; format: the version of this file's layout (leave it as it is).

)";

// Collects the lines of each section, in the order in which the sections were first asked for.
class Sections {
public:
  // The reference holds until the next call, which may move the strings when it adds a section.
  // Names are kept as views, so the ids behind them must outlive this object; FileText passes ids
  // that the registry holds.
  std::string& Of(std::string_view name) {
    const auto [known, is_new] = places_.try_emplace(name, sections_.size());
    if (is_new) sections_.emplace_back(name, "");
    return sections_[known->second].second;
  }

  std::string Text() const {
    std::string text;
    for (const auto& [name, lines] : sections_) {
      text += "\n[";
      text += name;
      text += "]\n";
      text += lines;
    }
    return text;
  }

private:
  std::vector<std::pair<std::string_view, std::string>> sections_;
  std::unordered_map<std::string_view, std::size_t> places_;
};

struct SplitId {
  // Splits at the first dot: "later.x.y" gives "later" and "x.y". Without a dot the second substr
  // would start past the end and throw. The section has to be declared before the name, which is
  // computed from its size.
  explicit SplitId(std::string_view id) : section(id.substr(0, id.find('.'))), name(id.substr(section.size() + 1)) {}
  std::string_view section;
  std::string_view name;
};

// Tells whether an id is the same again after it was written as a line of its section.
bool HasSection(std::string_view id) {
  if (id.find('.') == id.npos) return false;
  const auto is_trimmed = [](std::string_view text) { return !text.empty() && Trimmed(text) == text; };
  const SplitId split(id);
  // Blanks at the ends would be trimmed on reading, and a name that starts with one of these
  // characters would not be read as a name.
  return is_trimmed(split.section) && is_trimmed(split.name) && std::string_view(";#[").find(split.name[0]) == id.npos;
}

void AppendEntry(std::string& lines, std::string_view name, std::string_view value) {
  lines += name;
  lines += " = ";
  lines += value;
  lines += '\n';
}

// Writes "a, b, c" of the texts that `text_of` makes of the items.
template <typename Items, typename TextOf>
std::string Joined(const Items& items, const TextOf& text_of) {
  std::string joined;
  for (const auto& item : items) joined += (joined.empty() ? "" : ", ") + text_of(item);
  return joined;
}

std::string AllowedValues(const Definition& definition) {
  switch (definition.type) {
  case Type::kBool:
    return " (on/off)";
  case Type::kInt:
    // Named numbers replace the range: video.scale in the tests shows "1 = Native, 0 = Window" and
    // not "0 to 8".
    if (definition.int_names.empty()) {
      return " (" + std::to_string(definition.int_min) + " to " + std::to_string(definition.int_max) + ")";
    }
    return " (" +
           Joined(definition.int_names,
                  [](const auto& named) { return std::to_string(named.first) + " = " + named.second; }) +
           ")";
  case Type::kFloat:
    return " (" + FloatText(definition.float_min) + " to " + FloatText(definition.float_max) + ")";
  case Type::kEnum:
    return " (" + Joined(definition.choices, [](const Choice& choice) { return choice.id; }) + ")";
  case Type::kText:
    return "";
  }
  return "";
}

std::string Explanation(const Definition& definition) {
  std::string text = definition.name + (definition.implemented ? "" : " (does nothing yet)") + ": " + definition.help;
  // A line break in the help would end the comment, and the rest would be read as a line of
  // settings.
  std::replace_if(
      text.begin(), text.end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
  return "; " + text + AllowedValues(definition) + "\n";
}

} // namespace

std::string Registry::FileText() const {
  std::string text = kIntroduction;
  AppendEntry(text, "format", std::to_string(kFileFormat));
  AppendEntry(text, "preset", PresetId(preset));
  if (preset == Preset::kCustom) AppendEntry(text, "based_on", PresetId(based_on));

  Sections sections;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const Definition& definition = entries[i].def;
    if (definition.testing) continue;
    const SplitId id(definition.id);
    std::string& lines = sections.Of(id.section);
    lines += Explanation(definition);
    // Under original or enhanced the preset decides the value, so the line is shown as a comment.
    // A preference is independent of the preset and has to stay active to be read back.
    if (preset != Preset::kCustom && !definition.preference) lines += "; ";
    // Writes the saved value, so that an override for one run doesn't get into the file.
    AppendEntry(lines, id.name, TextOf(i, entries[i].saved));
  }
  for (const auto& [id, value] : unknown_values) {
    if (HasSection(id)) {
      const SplitId split(id);
      AppendEntry(sections.Of(split.section), split.name, value);
    } else {
      // The text holds just the header at this point, above the first section, where a line is
      // read back under its whole id.
      AppendEntry(text, id, value);
    }
  }
  return text + sections.Text();
}

bool Registry::Save(const std::filesystem::path& folder) const { return SaveFile(folder / kFileName); }

// Keeps for the player what this registry couldn't take over from a file that is about to be replaced.
bool Registry::KeepCopy(const std::filesystem::path& file) const {
  std::error_code error;
  // A copy is due only for the file that was loaded, and only if it had a newer format or couldn't
  // be read.
  if (file != report.path || !(report.newer_format || report.unreadable) || !std::filesystem::exists(file, error)) {
    return true;
  }
  if (report.newer_format) {
    error = base::CopyToFreeName(file, file.string() + ".format" + std::to_string(report.format) + ".bak");
    // A copy for this format is there from before, and replacing it could lose the player's own
    // text.
    if (error == std::errc::file_exists) error.clear();
  } else {
    int number = 0;
    // Takes the next free number, so earlier copies stay. The mark is cleared after a success, so
    // that the next save makes no further copy, and stays after a failure, so that it tries again.
    do {
      error = base::CopyToFreeName(file, file.string() + ".unread" + std::to_string(++number) + ".bak");
    } while (error == std::errc::file_exists);
    report.unreadable = static_cast<bool>(error);
  }
  if (error) Warn("could not keep a copy of " + file.string() + " (" + error.message() + "); not replaced");
  return !error;
}

bool Registry::SaveFile(const std::filesystem::path& file) const {
  std::error_code ignored; // a folder that can't be made shows when the file is written
  if (file.has_parent_path()) std::filesystem::create_directories(file.parent_path(), ignored);
  // Has to come before the replacement: if the copy fails, the player's file stays as it is.
  if (!KeepCopy(file)) return false;

  base::FileReplacement replacement(file);
  replacement.Write(FileText());
  // Finish and Commit return error codes, so true means failure. The new text goes to the .tmp
  // file and takes the place of the old one at Commit, so a failed write leaves the old settings
  // whole.
  if (replacement.Finish()) {
    Warn("could not write " + file.string() + ".tmp");
    return false;
  }
  if (const std::error_code error = replacement.Commit()) {
    Warn("could not replace " + file.string() + ": " + error.message());
    return false;
  }
  return true;
}

} // namespace engine::settings
