/*
 * Turns the setup kept beside a save into rows, notes and extra fields of a launcher summary, and
 * names the style behind a randomizer code. AddSetup derives the save's id from the card data,
 * uses that to find its picture and setup file, and hands a readable setup to SetupRows, which
 * writes straight into the caller's summary. A save without a setup file, or with one that can't
 * be read, gets a single row and a note instead.
 */
#include "games/zorv/launcher/playthrough_summary.h"

#include "base/folders.h"
#include "base/links.h"
#include "base/text.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "games/zorv/randomizer/styles.h"
#include "games/zorv/rulesets/rulesets.h"

namespace zorv {
namespace {

namespace fs = std::filesystem;
using engine::i18n::TrLater;
using engine::playthrough::EngineName;
using engine::playthrough::ModUse;
using engine::playthrough::Setup;
using launcher::Text;

// The engine the playthrough began on is named only once a switch has been recorded.
Text EngineText(const Setup& setup) {
  const Text engine = Text::OfKey(EngineName(setup.engine));
  if (setup.engine_changed.empty()) return engine;
  return Text("%s (started as %s)", engine, Text::OfKey(EngineName(setup.engine_started)));
}

// Names the mods that shape the game world, or all others.
std::string ModsText(const Setup& setup, bool world) {
  // A mod without a name goes by its id, and a version follows after a space: "foo" at "1.2" reads
  // "foo 1.2". The result is empty when no mod is of the wanted kind, which Add tests for.
  std::vector<std::string> names;
  for (const ModUse& mod : setup.mods) {
    if ((mod.applies == engine::mods::Applies::NewPlaythrough) != world) continue;
    names.push_back((mod.name.empty() ? mod.id : mod.name) + (mod.version.empty() ? "" : " " + mod.version));
  }
  return base::Join(names, ", ");
}

// Holds references alone, so the setup, the path and the summary must outlive it. AddSetup builds
// it and calls Add in one statement.
class SetupRows {
public:
  SetupRows(const Setup& setup, const fs::path& file, launcher::SaveSummary& summary)
      : setup_(setup), file_(file), summary_(summary) {}

  // The order of the calls is the order of the rows. The row for world mods is there even when
  // there are none, while looks and sound get one only when such a mod is in use.
  void Add() {
    Row(TrLater("Game engine"), EngineText(setup_));
    const std::string world_mods = ModsText(setup_, true), other_mods = ModsText(setup_, false);
    Row(TrLater("Mods"), world_mods.empty() ? Text("none##mods") : world_mods);
    if (!other_mods.empty()) Row(TrLater("Looks and sound"), other_mods);
    if (setup_.rule_set.chosen) AddLooks();
    AddRandomizer();
    if (!setup_.started.empty()) {
      Row(TrLater("Started"),
          setup_.port_version.empty() ? setup_.started : Text("%s (port %s)", setup_.started, setup_.port_version));
    }
    AddNotes();
  }

private:
  void Row(const char* label, const Text& value) { summary_.setup.emplace_back(label, value); }

  void AddLooks() {
    const rulesets::Looks& looks = setup_.rule_set.looks;
    // Without sources the summary's looks stay empty, which the row below words as the player's
    // own setting. Sources without a named style count as "custom".
    if (!looks.sources.empty()) summary_.looks = looks.style.empty() ? "custom" : looks.style;
    Row(TrLater("Looks"),
        summary_.looks.empty() ? Text("your own setting") : rulesets::text::StyleName(summary_.looks));
    // Set here alone, together with the choices of looks, so a playthrough without a chosen rule
    // set gets neither.
    summary_.setup_file = file_;
    for (const engine::rulesets::LooksPreset& preset : rulesets::Registry().presets) {
      summary_.looks_choices.emplace_back(preset.id, Text::OfKey(preset.name));
    }
  }

  void AddRandomizer() {
    const engine::playthrough::Randomizer& randomizer = setup_.randomizer;
    if (randomizer.name.empty()) return Row(TrLater("Randomizer"), Text("off"));
    const std::string style = RandomizerStyle(randomizer.seed);
    Row(TrLater("Randomizer"), style.empty() ? Text("unknown style") : style);
    Row(TrLater("Randomizer code"), randomizer.seed.empty() ? Text("(none kept)") : randomizer.seed);
    summary_.randomizer_code = randomizer.seed;
    // The code serves as the name of one folder in the path below. A slash would split it into
    // several, so such a code is still shown but no spoiler file is looked for.
    if (randomizer.seed.empty() || randomizer.seed.find('/') != randomizer.seed.npos) return;
    const fs::path spoiler = CardRoot() / "playthroughs" / "randomizer" / randomizer.seed / "spoiler.txt";
    if (base::IsFile(spoiler)) summary_.spoiler_file = spoiler;
  }

  void Note(const Text& text) { summary_.setup_notes.push_back(text); }

  void AddNotes() {
    if (setup_.chosen_by == "run") {
      Note(Text(
          "Nobody chose this setup on the New Game screen: the game was started without it (the Original preset, or "
          "a test), so it quietly kept the setup it was running with."));
    }
    // Each switch of the engine gets its own note, and the remark about Faithful follows once,
    // however many there were.
    for (const std::string& change : setup_.engine_changed) Note(Text("Game engine: %s.", change));
    if (!setup_.engine_changed.empty()) {
      Note(Text("Because the engine was switched, this playthrough is not Faithful from start to end."));
    }
    for (const std::string& change : setup_.setup_changed) {
      Note(Text("Carried on without its full setup: %s", change));
    }
  }

  const Setup& setup_;
  const fs::path& file_;
  launcher::SaveSummary& summary_;
};

} // namespace

void AddSetup(base::ByteView data, launcher::SaveSummary& summary) {
  const playthrough::SaveId id = playthrough::SaveIdOf(data);
  // Without an id there is nothing to look up, and the summary stays as it came.
  if (!id.found) return;
  // Set before the setup file is examined, so saves with a missing or unreadable one have their
  // picture too.
  summary.picture = playthrough::PictureFileFor(id);

  const fs::path file = playthrough::SetupFileFor(id);
  // Asked separately from reading, so that a damaged file is reported as such and not taken for a
  // save that never had a setup.
  if (base::IsMissing(file)) {
    summary.setup = {{TrLater("Setup"), Text("Faithful, no mods (no setup file)")}};
    summary.setup_notes.push_back(Text(
        "This save was started before the port kept setups (or was copied in from Dolphin or a GameCube), so there "
        "is no record of how it began. It plays as Faithful with no mods."));
    return;
  }
  Setup setup;
  std::string error;
  if (!engine::playthrough::ReadFile(file, setup, error)) {
    summary.setup = {{TrLater("Setup"), Text("can't be read")}};
    summary.setup_notes.push_back(
        Text("The setup file next to this save can't be read (%s): %s", error, file.string()));
    return;
  }
  SetupRows(setup, file, summary).Add();
}

std::string RandomizerStyle(const std::string& code) {
  engine::randomizer::Settings settings;
  randomizer::ApplyStyle(settings, randomizer::Style::Classic); // a seed alone stands for this style
  bool seed_only = false;
  std::string error;
  // Decoding works on top of the Classic settings applied above, so that step must come first.
  // Whether the code was a bare seed makes no difference to the result.
  if (!engine::randomizer::DecodeCode(randomizer::GetSchema(), code, settings, seed_only, error)) return "";
  switch (randomizer::StyleOf(settings)) {
  case randomizer::Style::Light:
    return "Light";
  case randomizer::Style::Classic:
    return "Classic";
  case randomizer::Style::Chaos:
    return "Chaos";
  case randomizer::Style::Custom:
    break;
  }
  return "Custom";
}

} // namespace zorv
