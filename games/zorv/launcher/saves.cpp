/*
 * Turns the save on a memory card into what the launcher shows: a slot's row, a summary with the
 * party and notes, and a sentence when the save belongs to the other edition. The functions that
 * find files go through playthrough::CardFolder and its relatives, which depend on the current
 * card root, so those given a slot set a CardRootScope first. When FindSave finds nothing,
 * HasUnreadFile tells an empty card from one with a damaged file. SetLooks stands apart: it
 * rewrites a playthrough's setup file.
 */
#include "games/zorv/launcher/saves.h"

#include "base/links.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/memcard/backups.h"
#include "engine/memcard/save_extension.h"
#include "engine/memcard/sources.h"
#include "engine/playthrough/labels.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "games/zorv/launcher/disc_names.h"
#include "games/zorv/launcher/playthrough_summary.h"
#include "games/zorv/rulesets/rulesets.h"

#include <algorithm>

namespace zorv {
namespace {

namespace fs = std::filesystem;
namespace memcard = engine::memcard;
using base::Fmt;
using engine::i18n::TrLater;
using launcher::GameInfo;
using launcher::Text;
using save::Edition;

constexpr std::uint8_t kPurified = 4; // status of a creature that was a shadow
constexpr double kLongestTime = 1e12; // seconds; a damaged save may hold anything

Text PlayTime(double seconds) {
  // Negative, NaN and overlong times count as 0. Casting a NaN or a number too large for the
  // integer would be undefined.
  const long long whole = seconds >= 0 && seconds < kLongestTime ? static_cast<long long>(seconds) : 0;
  const long long hours = whole / 3600;
  // 7384 seconds are 123 whole minutes, of which 3 are left beside the 2 hours: "2 hours 03
  // minutes".
  const long long minutes = whole / 60 % 60;
  return hours == 1 ? Text("%lld hour %02lld minutes", hours, minutes)
                    : Text("%lld hours %02lld minutes", hours, minutes);
}

std::string Grouped(std::uint32_t number) {
  std::string text = std::to_string(number);
  // Commas go in from the right, so the positions still to come don't shift. 1234567 becomes
  // "1234,567" and then "1,234,567". Stopping at 3 keeps 123456 from getting a comma in front.
  for (std::size_t at = text.size(); at > 3;) text.insert(at -= 3, ",");
  return text;
}

Text TrainerText(const save::Save& save) {
  const std::string name = save::DisplayUtf8(save.trainer);
  return save.girl ? Text("%s (girl)", name) : Text("%s (boy)", name);
}

// Anything but Tessiv gives "ZORV", even kUnknown, so callers must deal with kUnknown first.
const char* EditionWord(Edition edition) { return edition == Edition::kTessiv ? "Tessiv" : "ZORV"; }

Edition ChosenEdition() { return UsingTessivSaves() ? Edition::kTessiv : Edition::kZorv; }

// A missing table and a missing number both give an empty string, on which PartyRow falls back to
// showing the number.
std::string NameIn(const std::map<std::uint32_t, std::string>* names, std::uint32_t number) {
  if (names == nullptr) return {};
  const auto name = names->find(number);
  return name != names->end() ? name->second : "";
}

Text NotesOn(const save::Save& save, const save::Vorling& vorling) {
  std::vector<Text> notes;
  if (vorling.IsEgg()) notes.push_back(Text("Egg"));
  if (vorling.IsShiny()) notes.push_back(Text("Shiny"));
  if (const save::Shadow* const shadow = save.ShadowOf(vorling)) {
    notes.push_back(shadow->status == kPurified ? Text("was a Shadow Vorling")
                                                : Text("Shadow Vorling (heart gauge %d)", int{shadow->heart_gauge}));
  }
  return Text::Joined(std::move(notes), ", ");
}

// The cells must keep the order of `party_columns` in SummaryOf, with the notes last.
std::vector<Text> PartyRow(const save::Save& save, const save::Vorling& vorling, const GameNames* names) {
  Text species = NameIn(names != nullptr ? &names->species : nullptr, vorling.species);
  if (species.empty()) species = Text("Vorling #%d", int{vorling.species});
  Text item = std::string("-");
  if (vorling.item != 0) {
    item = NameIn(names != nullptr ? &names->items : nullptr, vorling.item);
    if (item.empty()) item = Text("item #%d", int{vorling.item});
  }
  return {species, save::DisplayUtf8(vorling.nickname), std::to_string(vorling.level), item, NotesOn(save, vorling)};
}

// A settings code alone tells players little.
std::string LabelWithStyle(const engine::playthrough::Setup& setup) {
  // The space at the end belongs to the match, so the style lands right before what follows:
  // "Randomizer X" with style "S" becomes "Randomizer S X". A label without this word stays
  // unchanged.
  constexpr std::string_view kRandomizer = "Randomizer ";
  std::string label = engine::playthrough::Label(setup);
  const std::string style = RandomizerStyle(setup.randomizer.seed);
  const std::size_t found = label.find(kRandomizer);
  if (!style.empty() && found != label.npos) label.insert(found + kRandomizer.size(), style + " ");
  return label;
}

// Adds how the save is being played. Returns whether that is a playthrough of the derived game.
bool AddPlaythrough(const playthrough::SaveId& id, GameInfo::SaveRow& row) {
  // `row.setup` gets the text for the next possible failure before each step, so an early return
  // leaves the fitting one behind.
  const fs::path file = playthrough::SetupFileFor(id);
  row.setup = Text("Faithful · Vanilla (no setup file)");
  if (!id.found || base::IsMissing(file)) return false;
  engine::playthrough::Setup setup;
  std::string error;
  row.setup = Text("its setup file can't be read");
  if (!engine::playthrough::ReadFile(file, setup, error)) return false;
  row.setup = LabelWithStyle(setup);
  row.keeps_mods = true;
  row.mods = engine::playthrough::WorldModIds(setup);
  return setup.edition == "tessiv";
}

// The player, or a sync client, may have put copies beside the save.
void AddNoteOnOthers(const fs::path& loaded, SaveSummary& summary) {
  std::vector<std::string> others;
  playthrough::FindCardFile(loaded.parent_path(), [&](const fs::path& file, base::ByteView content) {
    base::Bytes unused;
    if (file != loaded && playthrough::SaveIn(content, unused)) others.push_back(file.filename());
    // False for every file, so that none counts as the one sought and the search goes on through
    // the folder.
    return false;
  });
  if (others.empty()) return;
  summary.notes.push_back(Text("The memory card's folder holds several saves. The game loads %s, and not %s.",
                               loaded.filename().string(), base::Join(others, ", ")));
}

} // namespace

GameInfo::SaveRow SaveRowOf(const fs::path& slot) {
  const CardRootScope scope(slot);
  GameInfo::SaveRow row;
  // A first assumption, which stands for an empty card or an unreadable save. What the save and
  // its setup file tell replaces it below.
  row.edition = EditionWord(ChosenEdition());
  base::Bytes data;
  fs::path file;
  if (!playthrough::FindSave(playthrough::CardFolder(), data, file)) {
    if (playthrough::HasUnreadFile(playthrough::CardFolder())) {
      row.trainer = Text("a save that can't be read");
      return row;
    }
    row.trainer = Text("empty");
    row.setup = Text("no save yet: the game offers New Game");
    return row;
  }
  save::Save save;
  save::ReadReport report;
  std::string error;
  if (!save::ReadSave(data, save, report, error)) {
    row.trainer = Text("a save that can't be read");
    return row;
  }
  // Set only once the save has been parsed; the returns above leave the state at its default.
  row.state = GameInfo::SaveRow::kReadable;
  row.trainer = TrainerText(save);
  row.progress = PlayTime(save.play_time);
  const playthrough::SaveId id = playthrough::SaveIdOf(save);
  row.picture = playthrough::PictureFileFor(id);

  const bool tessiv = AddPlaythrough(id, row);
  if (tessiv) row.edition = EditionWord(Edition::kTessiv);
  // While the other disc is chosen, a setup file that names Tessiv outranks what the save's data
  // says, so `wrong_edition` gets its warning. Otherwise DetectEdition decides, and if it can't
  // tell, the edition already in the row stays.
  const Edition edition = tessiv && !UsingTessivSaves() ? Edition::kTessiv : save::DetectEdition(save);
  if (edition != Edition::kUnknown) row.edition = EditionWord(edition);
  row.wrong_edition = WrongEditionText(edition);
  return row;
}

SaveSummary ReadSave(const std::string& disc, const StopFlag& stop) {
  SaveSummary summary;
  const fs::path folder = playthrough::CardFolder();
  // The folder stands in until a save file is found; from then on the card is shown as that file.
  summary.card = folder.string();
  if (base::IsMissing(folder)) {
    summary.message = Text("No save yet: the memory card is made the first time the game saves.");
    return summary;
  }
  base::Bytes data;
  fs::path file;
  if (!playthrough::FindSave(folder, data, file)) {
    const bool is_unread = playthrough::HasUnreadFile(folder);
    // The state changes only for a file that couldn't be read. A card without a save keeps the
    // default state and gets just the message.
    if (is_unread) summary.state = SaveSummary::kUnreadable;
    summary.message = is_unread ? Text("The save on the memory card can't be read: %s",
                                       Text::OfKey("its file is damaged or can't be opened"))
                                : Text("No save yet: there is no Vorling ZORV save on the memory card.");
    return summary;
  }
  save::Save save;
  save::ReadReport report;
  std::string error;
  if (!save::ReadSave(data, save, report, error)) {
    summary.card = file.string();
    summary.state = SaveSummary::kUnreadable;
    summary.message = Text("The save on the memory card can't be read: %s", Text::OfKey(error));
    return summary;
  }
  // This replaces the whole summary, so the card has to be set again, and the facts and notes
  // below can only be added after it.
  summary = SummaryOf(save, disc, stop);
  summary.card = file.string();
  const Edition detected = save::DetectEdition(save);
  // An edition that can't be told is shown as the chosen one. The warning below goes by
  // `detected`, so such a save gets none.
  const Edition edition = detected != Edition::kUnknown ? detected : ChosenEdition();
  summary.facts.insert(summary.facts.begin(), {TrLater("Game"), std::string("Vorling ") + EditionWord(edition)});
  if (const Text wrong = WrongEditionText(detected); !wrong.empty()) summary.notes.push_back(wrong);
  AddNoteOnOthers(file, summary);
  AddSetup(data, summary);
  return summary;
}

SaveSummary ReadSaveOf(const fs::path& slot, const std::string& disc, const StopFlag& stop) {
  const CardRootScope scope(slot);
  return ReadSave(disc, stop);
}

fs::path SaveFileOf(const fs::path& slot) {
  const CardRootScope scope(slot);
  const fs::path folder = playthrough::CardFolder();
  base::Bytes data;
  fs::path file;
  // The condition groups as (found, or nothing unread) ? file : folder. The folder comes back only
  // when a file in it couldn't be read, so that SlotSave::Read doesn't take the card for an empty
  // one.
  return playthrough::FindSave(folder, data, file) || !playthrough::HasUnreadFile(folder) ? file : folder;
}

std::vector<fs::path> SetupFilesOf(const fs::path& save_file) {
  // For root/a/b/save, `two_above` is root. For root/a/b/c/save it is root/a, and when that is the
  // backups folder, the root lies one step further up.
  const fs::path folder = save_file.parent_path(), two_above = folder.parent_path().parent_path();
  const bool is_backup = memcard::backups::IsBackup(folder);
  // Saves on the card and backups of trades lie two folders below the card root, other backups three.
  const bool is_further_in = two_above.filename() == memcard::backups::FolderFor({});
  const CardRootScope scope(is_further_in ? two_above.parent_path() : two_above);
  // Without the save's id neither file can be named, so a file that can't be read gives an empty
  // list.
  base::Bytes content, data;
  if (!memcard::ReadWholeFile(save_file, content) || !playthrough::SaveIn(content, data)) return {};
  const playthrough::SaveId id = playthrough::SaveIdOf(data);
  if (!id.found) return {};
  // A backup has its extension file beside it, a save on the card has it in the setup folder. The
  // record comes from SetupFileFor in both cases.
  const fs::path extensions = is_backup ? folder : playthrough::SetupFolder();
  return {playthrough::SetupFileFor(id), engine::saveext::FileFor(extensions, id.key)};
}

fs::path CardFolderOf(const fs::path& slot, const std::string& card) {
  // The scope has to last until the return but may exist only when there is a slot, hence the
  // optional. Without one, the active card root stays in force.
  std::optional<CardRootScope> scope;
  if (!slot.empty()) scope.emplace(slot);
  return playthrough::CardFolder().parent_path() / card;
}

SaveSummary SummaryOf(const save::Save& save, const std::string& disc, const StopFlag& stop) {
  const NamesOfDisc names = NamesFrom(disc, stop);
  SaveSummary summary;
  summary.state = SaveSummary::kRead;
  const std::string times = Grouped(save.times_saved);
  // The trainer ID is padded to five digits, so 42 shows as "00042".
  summary.facts = {
      {TrLater("Trainer"), TrainerText(save)},
      {TrLater("Trainer ID"), Fmt("%05u", save.trainer_id())},
      {TrLater("Play time"), PlayTime(save.play_time)},
      {TrLater("Money"), "P" + Grouped(save.money)},
      {TrLater("Zibb Coupons"), Grouped(save.coupons)},
      {TrLater("Saved"), save.times_saved == 1 ? Text("%s time", times) : Text("%s times", times)},
  };
  summary.party_columns = {TrLater("Vorling"), TrLater("Nickname"), TrLater("Level"), TrLater("Held item"), ""};
  for (const save::Vorling& vorling : save.party) {
    // Species 0 marks an empty party place. Without names the pointer is null, and PartyRow shows
    // numbers.
    if (vorling.species != 0) summary.party.push_back(PartyRow(save, vorling, names.names.get()));
  }
  // Missing names have two causes with a note each: reading the disc failed, or the names haven't
  // been loaded from a disc yet.
  if (names.names == nullptr) {
    summary.notes.push_back(
        names.failed
            ? Text("The Vorling and item names could not be read from the disc, so numbers are shown. The play "
                   "button is not affected.")
            : Text("Vorling and item names come from your disc: they appear once the disc is chosen and "
                   "checked."));
  }
  return summary;
}

Text WrongEditionText(Edition edition) {
  // An unknown edition gives no warning, so an empty text doesn't prove that the save fits.
  if (edition == Edition::kUnknown || edition == ChosenEdition()) return {};
  if (edition == Edition::kTessiv) {
    return Text("This save is from Vorling Tessiv, but the disc chosen is Vorling ZORV. A save only loads in its own "
                "game: choose your Vorling Tessiv disc to use it.");
  }
  return Text("This save is from Vorling ZORV, but the disc chosen is Vorling Tessiv. A save only loads in its own "
              "game: choose your Vorling ZORV disc to use it.");
}

Text WrongEditionOf(const fs::path& save_file) {
  base::Bytes bytes;
  std::vector<memcard::CardFile> files;
  memcard::sources::Container container;
  std::string error;
  if (!memcard::ReadWholeFile(save_file, bytes) || !memcard::sources::ReadAnyCardFile(bytes, files, container, error)) {
    // A file that can't be read gets no sentence here, the same as one whose edition fits.
    return {};
  }
  for (const memcard::CardFile& file : files) {
    save::Save save;
    save::ReadReport report;
    // The first save that can be parsed decides. Other files and damaged saves are passed over.
    if (playthrough::IsSave(file) && save::ReadSave(file.data, save, report, error)) {
      return WrongEditionText(save::DetectEdition(save));
    }
  }
  return {};
}

// Any answer but 1 counts as ZORV.
Text EditionRefusal(std::int32_t answer) { return WrongEditionText(answer == 1 ? Edition::kTessiv : Edition::kZorv); }

bool SetLooks(const fs::path& setup_file, const std::string& preset, Text& error) {
  engine::playthrough::Setup setup;
  if (std::string reason; !engine::playthrough::ReadFile(setup_file, setup, reason)) return Fail(error, reason);
  const engine::rulesets::LooksPreset* const looks = rulesets::Registry().FindPreset(preset);
  // Both are needed: a preset that the registry knows, and a setup that already has a rule set
  // chosen. Otherwise the file stays untouched.
  if (looks == nullptr || !setup.rule_set.chosen) {
    return Fail(error, Text("This playthrough has no looks choice to change."));
  }
  // Style and sources change together, as they belong to the same preset. The rest of the setup is
  // written back as it was read.
  setup.rule_set.looks.style = looks->id;
  setup.rule_set.looks.sources = looks->sources;
  return engine::playthrough::WriteFile(setup_file, setup) || Fail(error, Text("The setup file could not be written."));
}

} // namespace zorv
