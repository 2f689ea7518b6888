/*
 * Checks the mod's lists of sound effects and songs and the sound files they name. CheckSounds
 * makes one Sounds for each kind and lends it to a SoundList for each list file, so verdicts and
 * the reading budget are shared across lists, while song names are compared within one list. An
 * entry's file is judged first, then the members that only songs or only effects have.
 */
#include "base/folders.h"
#include "engine/json/json_file.h"
#include "engine/modcheck/check.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/layout.h"
#include "games/zorv/content/sound_budget.h"
#include "games/zorv/modrules/checks.h"

#include <cmath>
#include <map>
#include <set>

namespace zorv::modrules {
namespace {

namespace fs = std::filesystem;
using engine::json::Value;

std::string Quoted(std::string_view text) { return "\"" + std::string(text) + "\""; }

// What came of reading a file.
struct Verdict {
  // Empty when the file couldn't be read. A sound of zero samples still has a length, and
  // CheckFile reports it separately.
  std::optional<engine::audio::SoundLength> length;
  std::string reason; // when there is none
};

// The sounds of one kind, from all lists of the mod. Each file is read once.
class Sounds {
public:
  // NamedFiles keeps a reference to the folder in `options`, so the options must outlive this
  // object.
  Sounds(const engine::modcheck::Options& options, bool are_songs, Report& report)
      : files_(options.folder, report),
        budget_(are_songs ? sound::SoundBudget::kSongs : sound::SoundBudget::kEffects, options.stop) {}

  // Returns null when the mod has no such file.
  const Verdict* Judge(const std::string& name) {
    std::optional<fs::path> file = files_.Find(name);
    // The name is tried from the mod's top first. So "tune.wav" finds a file there, and only if
    // there is none does it mean sounds/tune.wav.
    if (!file) file = files_.Find("sounds/" + name);
    if (!file) return nullptr;
    // The key is the file that was found, not the name in the list. "a.wav" and "sounds/a.wav" can
    // thus share a verdict, and the budget is charged once.
    const auto [known, is_new] = verdicts_.try_emplace(*file);
    Verdict& verdict = known->second;
    // A map doesn't move its entries when it grows, so the pointer stays good as long as this
    // object lives.
    if (!is_new) return &verdict;
    // After a failed read the entry stays, with a reason and no length, so the file isn't tried
    // again.
    if (const auto sound = budget_.Read(*file, verdict.reason)) verdict.length = sound->length;
    return &verdict;
  }

private:
  NamedFiles files_;
  sound::SoundBudget budget_;
  std::map<fs::path, Verdict> verdicts_;
};

class SoundList {
public:
  SoundList(const engine::modcheck::Options& options, const fs::path& file, bool has_songs, Sounds& sounds,
            Report& report)
      : options_(options), file_(file), path_(engine::modcheck::PathText(file.lexically_relative(options.folder))),
        has_songs_(has_songs), sounds_(sounds), report_(report) {}

  void Check() {
    const std::string member = has_songs_ ? "songs" : "effects";
    const std::optional<std::string> text = engine::json::ReadText(file_);
    Value top;
    if (!text || !engine::json::Reader{*text}.Document(top) || top.kind != Value::Object) {
      return report_.Problem("sounds-invalid", path_, 0,
                             "this is not a JSON object like {" + Quoted(member) + ": [ ... ]}");
    }
    const Value* const list = FindOf(top, member, Value::Array);
    if (list == nullptr) return Invalid(top, "the file needs " + Quoted(member) + ": [ ... ]");
    // Only a warning: an empty list is valid, and the loop below has nothing to do.
    if (list->items.empty()) Warn("sounds-empty", *list, "the list is empty: the mod changes no sound");
    // A list over the limit is turned down whole, before any of its sound files is read.
    if (list->items.size() > sound::kMostListEntries) {
      return Invalid(*list, "the list has more than " + std::to_string(sound::kMostListEntries) + " entries");
    }
    for (const Value& entry : list->items) {
      if (!options_.IsStopped()) CheckEntry(entry);
    }
  }

private:
  void Problem(const char* code, const Value& at, std::string text) {
    report_.Problem(code, path_, static_cast<std::int32_t>(at.line), std::move(text));
  }
  void Invalid(const Value& at, std::string text) { Problem("sounds-invalid", at, std::move(text)); }
  void Warn(const char* code, const Value& at, std::string text) {
    report_.Warn(code, path_, static_cast<std::int32_t>(at.line), std::move(text));
  }

  void CheckEntry(const Value& entry) {
    if (entry.kind != Value::Object) return Invalid(entry, "each entry must be an object");
    const Value* const file = FindOf(entry, "file", Value::String);
    if (file == nullptr) return Invalid(entry, "\"file\" (a WAV or OGG of the mod) is missing");
    CheckFile(entry, file->text);
    // Runs even if the file was bad, so one entry can get two findings: an unreadable file with
    // both "fx" and "sample" gets "sound-unreadable" and "sounds-invalid".
    has_songs_ ? CheckSong(entry) : CheckEffect(entry);
  }

  void CheckFile(const Value& entry, const std::string& name) {
    const Verdict* const verdict = sounds_.Judge(name);
    if (verdict == nullptr) {
      return Problem("sound-missing", entry,
                     "the sound file " + Quoted(name) +
                         " is not in the mod (the path starts inside the mod, like sounds/blip.wav)");
    }
    if (!verdict->length) {
      return Problem("sound-unreadable", entry,
                     Quoted(name) + " can't be read as a sound (" + verdict->reason +
                         "): the port reads WAV (16/24/32-bit or float) and OGG Vorbis");
    }
    const auto [rate, samples] = *verdict->length;
    if (samples == 0) return Problem("sound-unreadable", entry, Quoted(name) + " holds no sound");
    constexpr std::uint64_t kLongestEffect = 30; // seconds
    // Multiplying avoids the rounding of a division. At 8000 samples a second, 240,000 samples
    // pass and 240,001 get the warning, though 240,001 / 8000 would round down to 30. Songs may be
    // longer.
    if (has_songs_ || samples <= kLongestEffect * static_cast<std::uint64_t>(rate)) return;
    Warn("sound-long", entry,
         Quoted(name) + " is over 30 seconds long: a sound effect that long is not what the game's effects are (it "
                        "must fit the game's audio memory)");
  }

  void CheckSong(const Value& entry) {
    constexpr std::size_t kLongestName = 48;
    const Value* const name = FindOf(entry, "name", Value::String);
    // The size counts bytes: 48 pass and 49 don't.
    if (name == nullptr || name->text.empty() || name->text.size() > kLongestName) {
      return Invalid(entry, "a song needs a \"name\" (letters, digits, - _ .; up to 48)");
    }
    constexpr const char* kNameBytes = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_.";
    if (name->text.find_first_not_of(kNameBytes) != std::string::npos) {
      return Invalid(entry, "the song name " + Quoted(name->text) + " may have only letters, digits, - _ .");
    }
    // Only names that passed the tests above are remembered. Capitals count, so "a" and "A" are
    // two names.
    if (!songs_.insert(name->text).second) Invalid(entry, "two songs are called " + Quoted(name->text));
  }

  void CheckEffect(const Value& entry) {
    // Find takes a member of any type. A text in "fx" therefore counts as given and is reported
    // below as no whole number, not as absent.
    const Value* const numbers[] = {engine::json::Find(entry, "fx"), engine::json::Find(entry, "sample")};
    // True when both are absent or both are there. The numbers are still checked afterwards, so a
    // bad one gets its own finding.
    if ((numbers[0] == nullptr) == (numbers[1] == nullptr)) {
      Invalid(entry, "give exactly one of \"fx\" (an effect number) or \"sample\" (a sample number): zorv_data_mods "
                     "--effects shows them");
    }
    for (const Value* const value : numbers) {
      if (value == nullptr) continue;
      // 0 passes; -1 and 3.5 don't, as 3.5 differs from its floor, 3.
      const bool is_whole =
          value->kind == Value::Number && value->number >= 0 && value->number == std::floor(value->number);
      if (!is_whole) Invalid(*value, "the number must be a whole number");
    }
  }

  const engine::modcheck::Options& options_;
  fs::path file_;
  std::string path_;
  bool has_songs_;
  // Shared with the other lists of the same kind, and owned by CheckSounds.
  Sounds& sounds_;
  Report& report_;
  std::set<std::string> songs_;
};

} // namespace

void CheckSounds(const GameRules::Context& context, Report& report) {
  const fs::path& mod = context.options.folder;
  for (const bool has_songs : {false, true}) {
    // Made outside the loop over the roots, so that a file named by two lists of one kind is read
    // once and all those lists draw on one budget.
    Sounds sounds(context.options, has_songs, report);
    for (const fs::path& root : engine::mods::ContentRoots(mod, "")) {
      const fs::path file = root / "sounds" / (has_songs ? "songs.json" : "effects.json");
      if (base::IsFile(file)) SoundList(context.options, file, has_songs, sounds, report).Check();
    }
  }
}

} // namespace zorv::modrules
