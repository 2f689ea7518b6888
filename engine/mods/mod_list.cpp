/*
 * Turns the text of `mods.ini` into a ModList and back, and loads and saves the file.
 * ReadModListFile passes the text to a ListReader, which goes through it line by line, remembers
 * the profile that the last section opened, and turns unusable lines into messages. FormatModList
 * writes the whole text anew from the list, so a player's own comments and rejected lines don't
 * come back. A failed read marks the list as unreadable, and WriteModListFile then refuses to save
 * it. AddNewMods works on the list in memory only; the caller has to save it.
 */
#include "engine/mods/mod_list.h"

#include "base/files.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <array>
#include <optional>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

constexpr char kListFile[] = "mods.ini";
constexpr std::uint64_t kLargestList = 8 << 20;
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
// Each line must begin with ";", or ReadLine would take it for an entry and report it at the next
// start.
constexpr std::string_view kHeader =
    "; Mods: which are on, and in which order (see the mods folder next to this file).\n"
    "; A newly found mod is added here switched off; change \"off\" to \"on\" to use it.\n"
    "; When two mods replace the same file, the one further down wins.\n"
    "; \"profile\" picks which list below is used; add more [profile <name>] lists to switch quickly.\n";

// Takes off the blanks around a line, and the carriage return that other systems put at its end.
std::string_view Trim(std::string_view text) {
  // Blanks can stand before the carriage return, so each removal is followed by another trim: "on
  // \r" becomes "on".
  text = base::TrimBlanks(text);
  while (text.ends_with('\r')) text = base::TrimBlanks(text.substr(0, text.size() - 1));
  return text;
}

template <std::size_t kCount>
bool IsOneOf(const std::array<std::string_view, kCount>& words, std::string_view text) {
  return std::any_of(words.begin(), words.end(), [&](auto word) { return base::SameIgnoringCase(word, text); });
}

// Other words give no value instead of "off", so that ReadEntry can report a typing error.
std::optional<bool> ParseState(std::string_view text) {
  constexpr std::array<std::string_view, 4> kOn = {"1", "on", "yes", "true"};
  constexpr std::array<std::string_view, 4> kOff = {"0", "off", "no", "false"};
  if (IsOneOf(kOn, text)) return true;
  if (IsOneOf(kOff, text)) return false;
  return std::nullopt;
}

// Tells whether the option leaves the mod's scripts on.
std::optional<bool> ParseScriptsOption(std::string_view text) {
  constexpr std::array<std::string_view, 3> kOff = {"no scripts", "scripts off", "scripts = off"};
  if (IsOneOf(kOff, text)) return false;
  if (base::SameIgnoringCase(text, "scripts on")) return true;
  return std::nullopt;
}

// Reads one text: call Read once, then Take, which moves the list out. Messages are added behind
// those that the caller's vector already holds.
class ListReader {
public:
  explicit ListReader(std::vector<std::string>& messages) : messages_(messages) {}

  void Read(std::string_view text) {
    // With the mark in front, the first line would be recognized neither as a comment nor as a
    // section.
    if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
    while (!text.empty()) {
      const std::size_t end = std::min(text.find('\n'), text.size());
      ++line_;
      ReadLine(Trim(text.substr(0, end)));
      // The last line may lack its line break. Then `end` is the size of the text, and `end + 1`
      // would remove more than there is.
      text.remove_prefix(std::min(end + 1, text.size()));
    }
  }

  ModList Take() { return std::move(list_); }

private:
  void Reject(const std::string& why) { messages_.push_back(Fmt(Tr("%s line %d: "), kListFile, line_) + why); }

  void ReadLine(std::string_view line) {
    if (line.empty() || line.front() == '#' || line.front() == ';') return;
    if (line.front() == '[') return ReadSection(line);
    // Only the first "=" divides the line, so "my-mod = on, scripts = off" keeps its option in one
    // piece.
    const std::size_t equals = line.find('=');
    if (equals == std::string_view::npos) return Reject(Tr("expected \"<mod id> = on\" or \"= off\""));
    const std::string key(Trim(line.substr(0, equals)));
    const std::string_view value = Trim(line.substr(equals + 1));
    // Inside a profile every key is a mod id, even "profile". The line that picks the active
    // profile therefore has to stand before the first section.
    if (profile_ != nullptr) return ReadEntry(key, value);
    if (base::SameIgnoringCase(key, "profile") && !value.empty()) {
      list_.active = value;
    } else {
      Reject(Fmt(Tr("\"%s\" outside a [profile ...] list; ignored"), key.c_str()));
    }
  }

  // The line reads "[profile main]" or "[main]".
  void ReadSection(std::string_view line) {
    constexpr std::string_view kWord = "profile ";
    // Forgotten before anything is checked: after a broken section name, the lines below are
    // rejected instead of joining the profile above.
    profile_ = nullptr;
    if (!line.ends_with(']')) return Reject(Tr("a section name needs a closing ']'"));
    std::string_view name = line.substr(1, line.size() - 2);
    // Only the blanks in front go at first, because `kWord` ends in one. "[ profile main ]"
    // becomes "profile main ", then "main ", and Trim leaves "main".
    name.remove_prefix(std::min(name.find_first_not_of(" \t"), name.size()));
    if (base::SameIgnoringCase(name.substr(0, kWord.size()), kWord)) name.remove_prefix(kWord.size());
    name = Trim(name);
    if (name.empty()) return Reject(Tr("a profile needs a name, like [profile default]"));
    // Adding a profile may move the others, but this pointer is set anew at each section and no
    // profile is added in between. A name that comes again continues its earlier profile.
    profile_ = &list_.Named(name);
  }

  // The line reads "my-mod = on" or "my-mod = on, scripts off".
  void ReadEntry(const std::string& id, std::string_view value) {
    const std::size_t comma = value.find(',');
    bool has_scripts = true;
    if (comma != std::string_view::npos) {
      const std::optional<bool> option = ParseScriptsOption(Trim(value.substr(comma + 1)));
      // An unknown option drops the whole line, so a misspelt "scripts off" doesn't switch the mod
      // on with its scripts running.
      if (!option) {
        return Reject(Tr("expected \"<mod id> = on\" or \"= off\", optionally followed by \", scripts off\"; ignored"));
      }
      has_scripts = *option;
    }
    const std::optional<bool> state = ParseState(Trim(value.substr(0, comma)));
    if (!ValidModId(id) || !state) return Reject(Tr("expected \"<mod id> = on\" or \"= off\"; ignored"));
    // Recorded only after the line has proved usable, so a rejected line doesn't block a correct
    // one for the same mod further down.
    if (!listed_.emplace(profile_->name, base::AsciiLower(id)).second) {
      return Reject(Fmt(Tr("\"%s\" is listed twice; the first line counts"), id.c_str()));
    }
    profile_->entries.emplace_back(id, *state);
    // Kept in the spelling of the entry, since FormatModList looks the id up exactly.
    if (!has_scripts) profile_->no_scripts.insert(id);
  }

  std::vector<std::string>& messages_;
  ModList list_;
  ModList::Profile* profile_ = nullptr;                  // the following lines belong to this one
  std::set<std::pair<std::string, std::string>> listed_; // profile and id in small letters
  int line_ = 0;
};

} // namespace

const ModList::Profile* ModList::Find(std::string_view name) const {
  const auto found = std::ranges::find(profiles, name, &Profile::name);
  return found == profiles.end() ? nullptr : &*found;
}

ModList::Profile& ModList::Named(std::string_view name) {
  // Find gives a const pointer; its distance from the start serves as the index of the same
  // profile in the vector that may be changed.
  if (const Profile* const found = Find(name)) return profiles[static_cast<std::size_t>(found - profiles.data())];
  return profiles.emplace_back(Profile{.name = std::string(name)});
}

ModList ParseModList(std::string_view text, std::vector<std::string>& messages) {
  ListReader reader(messages);
  reader.Read(text);
  return reader.Take();
}

std::string FormatModList(const ModList& list) {
  std::string text(kHeader);
  // Stands above the sections because ReadLine accepts it only there.
  text += "\nprofile = " + list.active + "\n";
  for (const ModList::Profile& profile : list.profiles) {
    text += "\n[profile " + profile.name + "]\n";
    for (const auto& [id, is_on] : profile.entries) {
      text += id + (is_on ? " = on" : " = off") + (profile.no_scripts.contains(id) ? ", scripts off\n" : "\n");
    }
  }
  return text;
}

bool ReadModListFile(const std::filesystem::path& file, ModList& list, std::vector<std::string>& messages) {
  std::error_code error;
  const auto text = base::ReadTextFile(file, kLargestList, error);
  // A file with zero bytes was saved as UTF-16. Read as it is, every line would be dropped, and then the player's lists
  // with them.
  const bool is_utf16 = text && text->find('\0') != std::string::npos;
  // Gives the checks below a reason to report, as the reading itself succeeded.
  if (is_utf16) error = std::make_error_code(std::errc::illegal_byte_sequence);
  const bool is_read = text && !is_utf16;
  list = is_read ? ParseModList(*text, messages) : ModList{};
  // A missing file is normal and may be created later; after other errors the file must not be
  // overwritten.
  list.file_unreadable = !is_read && error != std::errc::no_such_file_or_directory;
  if (list.file_unreadable) {
    messages.push_back(Fmt(Tr("%s can't be read (%s), so your mod list isn't used. The file is left as it is."),
                           file.c_str(), error.message().c_str()));
  }
  // Called for its effect: the active profile exists from here on, even if the file never listed
  // it.
  list.Active();
  return is_read;
}

bool WriteModListFile(const std::filesystem::path& file, const ModList& list) {
  if (list.file_unreadable) return false;
  std::error_code no_folder;
  std::filesystem::create_directories(file.parent_path(), no_folder);
  return !base::ReplaceFile(file, FormatModList(list), ".new");
}

std::vector<std::string> AddNewMods(ModList& list, const std::vector<ModFolder>& found) {
  ModList::Profile& profile = list.Active();
  std::set<std::string> listed;
  for (const auto& [id, is_on] : profile.entries) listed.insert(base::AsciiLower(id));

  std::vector<const ModFolder*> added;
  for (const ModFolder& mod : found) {
    if (!listed.contains(base::AsciiLower(mod.manifest.id))) added.push_back(&mod);
  }
  // Only the new mods are sorted, so the player's order stays. Those with equal priority keep the
  // order in which they were found: 5, 0, 5 becomes 0, 5, 5.
  std::stable_sort(added.begin(), added.end(),
                   [](const auto* a, const auto* b) { return a->manifest.priority < b->manifest.priority; });

  std::vector<std::string> ids;
  for (const ModFolder* const mod : added) {
    profile.entries.emplace_back(mod->manifest.id, mod->texture_pack);
    ids.push_back(mod->manifest.id);
  }
  return ids;
}

} // namespace engine::mods
