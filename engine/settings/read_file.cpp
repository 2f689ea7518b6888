// Reads settings.ini: header keys, [sections] and "name = value" lines.
#include "base/files.h"
#include "engine/settings/internal.h"
#include "engine/settings/settings.h"

#include <algorithm>

namespace engine::settings {

// `value` is a view, so the text of the file must stay alive until ApplyEntry has run for the
// entry.
struct FileEntry {
  std::string id;
  std::string_view value; // in the file's text
  int line = 0;
};

namespace {

constexpr std::uint64_t kLongestFile = 16 << 20;
constexpr int kMostRepeats = 10; // repeats of one id that are told

using Report = std::function<void(const std::string&)>;

std::string Place(int line) { return "settings.ini line " + std::to_string(line) + ": "; }

// Goes through the lines once and keeps what they say. Nothing is applied yet.
class FileLines {
public:
  // All reading happens in the constructor. `warn_` refers to a function object that ParseFile
  // passes as a temporary, so it must not be called once the constructor has returned.
  FileLines(std::string_view text, const Report& warn) : warn_(warn) {
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
    for (line_ = 1; !text.empty(); ++line_) {
      const std::size_t end = text.find('\n');
      ReadLine(Trimmed(text.substr(0, end)));
      text.remove_prefix(end == text.npos ? text.size() : end + 1);
    }
  }

  std::int32_t format = 0; // 0 when the file doesn't say
  Preset preset = Preset::kOriginal;
  std::optional<Preset> based_on;
  std::vector<FileEntry> entries;

private:
  void ReadLine(std::string_view line) {
    if (line.empty() || line.front() == '#' || line.front() == ';') return;
    if (line.front() == '[') return ReadSection(line);

    const std::size_t equals = line.find('=');
    const std::string_view name = Trimmed(line.substr(0, equals));
    if (equals == line.npos || name.empty()) {
      return Warn(Quoted(line) + " is not \"name = value\"; ignored");
    }
    // Stands after the check above, so a line without '=' still gets its message under an
    // unreadable section, while well-formed lines there are dropped silently.
    if (is_skipping_) return;
    const std::string_view value = Trimmed(line.substr(equals + 1));
    // Inside a section every name gets the prefix: "preset" under [video] is the setting
    // "video.preset", not the header key.
    if (!section_.empty()) return AddEntry(section_ + "." + std::string(name), value);
    if (name == "format") return ReadFormat(value);
    if (name == "preset") return ReadPreset(value);
    if (name == "based_on") return ReadBasedOn(value);
    // Any other name before the first section is taken as a full id, so "video.a = 1" works there
    // as well.
    AddEntry(std::string(name), value);
  }

  void ReadSection(std::string_view line) {
    // The line starts with '[', so one that ends with ']' has at least two characters and the
    // subtraction can't wrap. "[]" gives an empty name and counts as unreadable.
    const std::string_view name = line.ends_with(']') ? Trimmed(line.substr(1, line.size() - 2)) : "";
    is_skipping_ = name.empty();
    if (is_skipping_) return Warn(Quoted(line) + " is not a valid [section]; the lines under it are ignored");
    section_ = name;
  }

  // 0 is refused along with negative numbers because it stands for a file that doesn't give its
  // format. The current format takes the place of a bad one, so the file counts as neither missing
  // a format nor newer.
  void ReadFormat(std::string_view value) {
    if (ParseWhole(value, format) && format > 0) return;
    Warn("format must be a number (" + std::to_string(kFileFormat) + "); read as the current one");
    format = kFileFormat;
  }

  void ReadPreset(std::string_view value) {
    if (ParsePreset(value, preset)) return;
    Warn("unknown preset " + Quoted(value) + "; using original");
    preset = Preset::kOriginal;
  }

  // Custom can't be a base, since it has no defaults of its own for DefaultOf to give.
  void ReadBasedOn(std::string_view value) {
    Preset named = Preset::kOriginal;
    const bool is_base = ParsePreset(value, named) && named != Preset::kCustom;
    if (!is_base) Warn("based_on must be original or enhanced; using original");
    based_on = is_base ? named : Preset::kOriginal;
  }

  void AddEntry(std::string id, std::string_view value) {
    // Each earlier line gets a message, but no more of them than somebody may want to read.
    int& earlier = times_given_[id];
    for (int i = earlier <= kMostRepeats ? earlier : 0; i > 0; --i) {
      Warn(Quoted(id) + " appears twice; the last one counts");
    }
    ++earlier;
    // Repeated ids are all kept in file order. They are applied in that order, so a later valid
    // value replaces an earlier one.
    entries.push_back({std::move(id), value, line_});
  }

  void Warn(const std::string& message) const { warn_(Place(line_) + message); }

  const Report& warn_;
  int line_ = 0;
  std::string section_;
  bool is_skipping_ = false; // the lines belong to a section line that can't be read
  std::unordered_map<std::string, int> times_given_;
};

} // namespace

bool Registry::Load(const std::filesystem::path& folder) { return LoadFile(folder / kFileName); }

bool Registry::LoadFile(const std::filesystem::path& file) {
  report = {};
  report.path = file;
  // While this is set, Warn also collects messages in `report.problems` and limits their number.
  loading = true;
  std::error_code error;
  const std::optional<std::string> text = base::ReadTextFile(file, kLongestFile, error);
  // A zero byte shows that the file was saved as UTF-16. Read as it is, every line would be dropped, and then the
  // player's settings with them.
  const bool is_utf16 = text && text->find('\0') != std::string::npos;
  // Setting an error leads to the branch for unreadable files below, so nothing is applied from
  // such a file.
  if (is_utf16) error = std::make_error_code(std::errc::illegal_byte_sequence);
  if (text && !is_utf16) {
    report.found = true;
    ParseFile(*text);
    report.unknown_ids = UnknownIds();
  } else if (error != std::errc::no_such_file_or_directory) {
    report.unreadable = true;
    Warn("could not read " + file.string() + ": " + error.message() + "; a copy is kept before it is replaced");
  }
  loading = false;
  return report.found;
}

// The whole text is read before the registry changes, because the preset may stand anywhere among
// the header keys and decides the defaults. Those go in first, then the entries on top of them.
void Registry::ParseFile(std::string_view text) {
  const FileLines file(text, [this](const std::string& message) { Warn(message); });

  report.format = file.format;
  report.format_missing |= file.format == 0;
  if (file.format > kFileFormat) {
    report.newer_format = true;
    const std::string format = std::to_string(file.format);
    Warn("settings.ini was written by a newer version of the port (format " + format + ", this one knows " +
         std::to_string(kFileFormat) + "); read as far as possible, and kept as settings.ini.format" + format +
         ".bak before it is replaced");
  }

  preset = file.preset;
  // Without a based_on line, custom counts as based on original, and a named preset is its own
  // base.
  based_on = file.based_on.value_or(preset == Preset::kCustom ? Preset::kOriginal : preset);
  if (preset != Preset::kCustom && based_on != preset) {
    Warn("settings.ini: based_on is only used with preset = custom; ignored");
    based_on = preset;
  }

  unknown_values.clear();
  // A setting that the file doesn't mention must not keep its earlier value, so each one goes back
  // to its default first. `preset` and `based_on` have to be set by now, since DefaultOf uses
  // `based_on` for custom.
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const Value value = DefaultOf(i, preset);
    if (!SameValue(entries[i].def, entries[i].saved, value)) StoreOwn(i, value);
  }
  // An entry can still switch the preset: with "preset = original", a value that differs from the
  // original default makes Set change it to custom, unless the setting is a preference.
  for (const FileEntry& entry : file.entries) ApplyEntry(entry);
  Touched();
}

void Registry::ApplyEntry(const FileEntry& entry) {
  std::size_t i = Find(entry.id);
  if (i == npos) {
    i = FindFormer(entry.id);
    if (i == npos) {
      // Copies the text, so that it outlives the file and Add can take it over when the setting is
      // registered later.
      unknown_values[entry.id] = entry.value;
      return;
    }
    report.former_ids_found.emplace_back(entry.id, entries[i].def.id);
  }

  const Definition& definition = entries[i].def;
  Value value;
  if (definition.testing) {
    Warn(Place(entry.line) + definition.id + " can only be set for one run (not in settings.ini); ignored");
  } else if (ParseValue(definition, entry.value, value)) {
    Set(i, value);
  } else {
    Warn(Place(entry.line) + Quoted(entry.value) + " is not a valid value for " + definition.id +
         "; using the default (" + TextOf(i, entries[i].saved) + ")");
  }
}

} // namespace engine::settings
