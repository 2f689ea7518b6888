/*
 * Takes a card file from anywhere, decides whether the game here can load the save in it, and
 * prepares the bytes and the description for the player. A Check does this for one file: its steps
 * read the container, pick a save, bring a Japanese one to the Western layout, parse it, then
 * rewrite it as a USA file. The steps hand their work on through file_, region_, save_ and notes_,
 * so their order is fixed and a Check serves a single run. CheckImport runs one on a given path;
 * FindImportable runs one on each candidate from Dolphin's folders and drops those that are
 * refused.
 */
#include "games/zorv/launcher/imports.h"

#include "engine/memcard/sources.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "games/zorv/launcher/languages.h"
#include "games/zorv/launcher/run_mode.h"
#include "games/zorv/launcher/saves.h"

#include <algorithm>
#include <map>
#include <set>

namespace zorv {
namespace {

namespace fs = std::filesystem;
namespace memcard = engine::memcard;
using engine::i18n::TrLater;
using launcher::GameInfo;
using launcher::Text;
using memcard::CardFile;
using memcard::sources::Container;

constexpr std::string_view kUsa = "GQVE";
constexpr std::string_view kEurope = "GQVP";
constexpr std::string_view kJapan = "GQVJ";
// ChooseSave goes through these in order, so a card with a GQVP save in front of a GQVE save still
// yields the GQVE one, which needs the least change.
constexpr std::string_view kRegions[] = {kUsa, kEurope, kJapan}; // the best first
constexpr std::size_t kMostFiles = 400;                          // a search looks at no more

// One look at one file. Each step may refuse it: then `error` is set and the next steps must not follow.
class Check {
public:
  Check(const fs::path& path, const std::string& disc, const StopFlag& stop, Text& error)
      : path_(path), disc_(disc), stop_(stop), error_(error) {}

  // The result is built in a local and moved out at the very end, so a refusal at any step leaves
  // the caller's `check` untouched. Store must run before Describe, which picks up the note that
  // Store may leave in the summary.
  bool Run(GameInfo::ImportCheck& check) {
    if (!ReadFile() || !ChooseSave() || !ConvertLayout() || !ReadTheSave()) return false;
    GameInfo::ImportCheck result;
    if (!Store(result)) return false;
    Describe(result);
    check = std::move(result);
    return true;
  }

private:
  // The steps return this directly, or behind ||, so they count on it being false after it has set
  // the sentence.
  bool Refuse(const Text& sentence) { return Fail(error_, sentence); }

  bool ReadFile() {
    base::Bytes bytes;
    if (!memcard::ReadWholeFile(path_, bytes)) return Refuse(Text("The file can't be read: %s", path_.string()));
    std::string reason;
    return memcard::sources::ReadAnyCardFile(bytes, files_, container_, reason) || Refuse(reason);
  }

  // The outer loop runs over regions and the inner one over files: the region decides first, and
  // the place on the card only between saves of the same region.
  bool ChooseSave() {
    for (const std::string_view region : kRegions) {
      for (const CardFile& file : files_) {
        if (!playthrough::IsSave(file) || file.entry.game_code != region) continue;
        file_ = file;
        region_ = region;
        return true;
      }
    }
    // Nothing matched, so the most telling refusal is looked for: first a save of the right game
    // with some other region code, then the name of a lone file, and last a plain count, which
    // also covers a card with no files at all.
    const auto other = std::ranges::find_if(files_, playthrough::IsSave);
    if (other != files_.end()) {
      return Refuse(Text("This Vorling ZORV save is from another region's game (%s). The game here can read the USA "
                         "(GQVE), the European (GQVP) and the Japanese (GQVJ) saves.",
                         other->entry.game_code));
    }
    if (files_.size() == 1) {
      return Refuse(Text("This save file is not a Vorling ZORV save (it is \"%s\" of game %s).",
                         files_[0].entry.file_name, files_[0].entry.game_code));
    }
    return Refuse(
        Text("This memory card holds %d files, none of them a Vorling ZORV save.", static_cast<int>(files_.size())));
  }

  // Compares two witnesses, the game code in the entry and the layout of the data, and refuses
  // when they contradict each other. Data that passes has the Western layout or, under a USA or
  // European code, one that LayoutOf couldn't tell; ReadSave then has the last word on that.
  bool ConvertLayout() {
    std::string reason;
    const save::Layout layout = save::LayoutOf(file_.data, reason);
    if (layout == save::Layout::kJapanese && region_ != kJapan) {
      return Refuse(Text("This file says it is from the %s game, but the save inside is laid out like the Japanese "
                         "game's. It is refused rather than guessed at.",
                         region_ == kUsa ? Text("USA##version") : Text("European##version")));
    }
    if (region_ != kJapan) return true;
    // This has to come before the conversion, which is meant for data known to be Japanese.
    if (layout == save::Layout::kUnknown) return RefuseUnreadable(reason);
    if (layout == save::Layout::kWestern) {
      return Refuse(Text("This file says it is from the Japanese game, but the save inside is laid out like the USA / "
                         "European game's. It is refused rather than guessed at."));
    }
    base::Bytes converted;
    save::ConvertReport report;
    if (!save::ConvertJapanese(file_.data, converted, report, reason)) {
      return Refuse(Text("This Japanese save can't be turned into a save for the USA game: %s", reason));
    }
    // From here on the data has the USA layout while region_ still says GQVJ. Store relies on that
    // to know that the source file can't be used as it is.
    file_.data = std::move(converted);
    notes_ = {
        Text("This is a save of the Japanese game. It was converted to the layout the USA game here reads: the "
             "trainer, Vorling and Zibbdex are kept, with their names in Japanese characters (they show as kana in "
             "the game whatever language it runs in; this list writes them in Latin letters, its font has no "
             "kana)."),
        Text("Where you stood is not kept: the game continues at the entrance of the map you saved in, as after a "
             "save at a PC. The saved room's moving parts differ between the Japanese and USA game."),
        Text("The game text is English unless a Japanese language pack is installed.")};
    return true;
  }

  bool RefuseUnreadable(const std::string& reason) {
    return Refuse(Text("The Vorling ZORV save in this file can't be read: %s", Text::OfKey(reason)));
  }

  // Parses file_.data as ConvertLayout left it. EuropeanNote, Store and Describe all read save_,
  // so none of them may run earlier.
  bool ReadTheSave() {
    save::ReadReport report;
    std::string reason;
    if (!save::ReadSave(file_.data, save_, report, reason)) return RefuseUnreadable(reason);
    if (region_ == kEurope) notes_.push_back(EuropeanNote());
    const Text wrong = WrongEditionText(save::DetectEdition(save_));
    return wrong.empty() || Refuse(wrong);
  }

  // A language code without an id gets the same note as English. For the others the advice depends
  // on the pack: choose the language if the pack has it, add the disc if a pack can be made,
  // otherwise just expect English text.
  Text EuropeanNote() const {
    const std::uint8_t code = save::SaveLanguage(save_);
    const std::string_view id = save::LanguageId(code);
    if (id.empty() || id == "us") {
      return Text("This is a save of the European game (English). Nothing in it needed changing.");
    }
    const Text name = Text::OfKey(save::LanguageName(code));
    if (languages::ReadPack(SettingsFolder()).Has(id)) {
      return Text("This is a save of the European game, played in %s. The language pack here has %s: choose it as "
                  "the Language on the Play bar to read the game as the save was played. With the setting on English "
                  "(US) the game shows English text.",
                  name, name);
    }
    if (!languages::CanBeMade()) {
      return Text("This is a save of the European game, played in %s. There is no language pack for it here, so the "
                  "game shows English text. Nothing in the save was changed.",
                  name);
    }
    return Text("This is a save of the European game, played in %s. The language pack here doesn't have %s (add the "
                "European disc on the Extra assets page to get it), so the game shows English text. Nothing in the "
                "save was changed.",
                name, name);
  }

  // Makes what the card here will hold: a file of the USA game in the GameCube's byte order.
  bool Store(GameInfo::ImportCheck& check) {
    // save_ was parsed before the conversion below and isn't parsed again, so its byte order still
    // tells what the source had.
    const bool from_pc = save_.byte_order() == save::ByteOrder::kPc;
    save::ConvertReport report;
    std::string reason;
    if (from_pc && !save::ConvertFile(file_.data, save::ByteOrder::kGameCube, report, reason)) {
      return Refuse(Text("The save is in the PC's byte order and can't be turned into the GameCube's: %s", reason));
    }
    if (from_pc) {
      check.summary.notes.push_back(Text(
          "This save was in the PC port's byte order; it is stored in the GameCube's, as the port's card holds it."));
    }
    // The code stands twice, in the raw entry and in game_code, and both must agree. The four
    // characters overwrite the start of the raw entry, so GQVP or GQVJ becomes GQVE.
    std::ranges::copy(kUsa, file_.entry.raw.begin());
    file_.entry.game_code = kUsa;
    // Filled just when the source can't be taken over byte for byte. A USA save in the GameCube's
    // order that already is a GCI file leaves it unset. MakeGci must follow the changes to the
    // entry and data above, since it packs them.
    if (container_ != Container::kGci || region_ != kUsa || from_pc) check.gci = memcard::MakeGci(file_);
    // European and Japanese saves go to the USA folder too, because their code has just become
    // GQVE.
    check.folder = fs::path("USA") / "Card A";
    check.file_name = base::FileNameFor(file_.entry.maker_code) + "-GQVE-" + file_.entry.file_name + ".gci";
    return true;
  }

  void Describe(GameInfo::ImportCheck& check) {
    const save::Edition edition = save::DetectEdition(save_);
    check.ask_edition = edition == save::Edition::kUnknown;
    check.trainer = save::DisplayUtf8(save_.trainer);

    // The assignment below replaces the whole summary, so the byte order note from Store is taken
    // out first. The final order is that note, those of SummaryOf, then those about the origin.
    std::vector<Text> notes = std::move(check.summary.notes);
    SaveSummary& summary = check.summary = SummaryOf(save_, disc_, stop_);
    notes.insert(notes.end(), summary.notes.begin(), summary.notes.end());
    notes.insert(notes.end(), notes_.begin(), notes_.end());
    summary.notes = std::move(notes);
    summary.facts.insert(summary.facts.begin(),
                         {TrLater("Game"), check.ask_edition ? Text("not known: you are asked")
                                                             : std::string("Vorling ") + save::EditionName(edition)});
    summary.card = path_.string();
    if (container_ != Container::kGci) {
      summary.card += std::string(" (") + memcard::sources::ContainerName(container_) + ")";
    }
  }

  // These four refer to the caller's objects, which must outlive the Check.
  const fs::path& path_;
  const std::string& disc_;
  const StopFlag& stop_;
  Text& error_;
  std::vector<CardFile> files_;
  Container container_ = Container::kUnknown;
  // A copy of the chosen file that the steps rewrite in place until it is what the card will hold.
  CardFile file_;
  // The region that the file came with. It keeps that value after the entry has been changed to
  // GQVE, and it views one of the constants above, so it can't dangle.
  std::string_view region_;
  save::Save save_;
  std::vector<Text> notes_; // about where it comes from
};

// Lists each file once, in the order of the regions.
std::vector<memcard::sources::Found> FindCandidates() {
  const std::vector<fs::path> folders = memcard::sources::DolphinUserFolders(memcard::sources::RealEnvironment());
  std::vector<memcard::sources::Found> candidates;
  std::set<fs::path> seen;
  for (const char* region : {"USA", "EUR", "JAP"}) {
    for (memcard::sources::Found& found : memcard::sources::FindDolphinCardFiles(folders, region)) {
      // A folder may turn up under more than one region; the first sighting wins, and its path is
      // copied into the set before the entry is moved.
      if (seen.insert(found.path).second) candidates.push_back(std::move(found));
    }
  }
  // The cut is made at the end, so Japanese files go first: of 390 USA, 20 European and 5 Japanese
  // files, 10 European and no Japanese ones stay. The minimum keeps a short list from growing by
  // blank entries.
  candidates.resize(std::min(candidates.size(), kMostFiles));
  return candidates;
}

// Cards that were found in the same way are told apart by their files.
void NameFiles(std::vector<GameInfo::ImportOffer>& offers) {
  // Labels are counted before any is changed, so all of a group get their path: two offers
  // labelled "A" both become "A (path)", not just the second.
  std::map<std::string, int> alike;
  for (const GameInfo::ImportOffer& offer : offers) ++alike[offer.label];
  for (GameInfo::ImportOffer& offer : offers) {
    if (alike[offer.label] > 1) offer.label += " (" + offer.path.string() + ")";
  }
}

} // namespace

bool CheckImport(const fs::path& file, const std::string& disc, GameInfo::ImportCheck& check, Text& error) {
  // Check keeps a reference to a flag, and this one is never set: a single file is checked to the
  // end.
  static const StopFlag never{false};
  return Check(file, disc, never, error).Run(check);
}

// A stop seen between two candidates gives an empty list rather than a partial one. Refusals are
// expected here, so their sentences are dropped.
std::vector<GameInfo::ImportOffer> FindImportable(const std::string& disc, const StopFlag& stop) {
  struct Dated {
    fs::file_time_type time;
    GameInfo::ImportOffer offer;
  };
  std::vector<Dated> found;
  for (const memcard::sources::Found& candidate : FindCandidates()) {
    if (stop) return {};
    GameInfo::ImportOffer offer{candidate.path, candidate.label, {}};
    Text refusal;
    if (!Check(candidate.path, disc, stop, refusal).Run(offer.check)) continue;
    std::error_code ignored;
    // A time that can't be read comes back as the earliest possible one, which puts that save last
    // instead of losing it.
    found.push_back({fs::last_write_time(candidate.path, ignored), std::move(offer)});
  }
  // Stable, so saves of the same time keep the order of the candidates, USA first.
  std::ranges::stable_sort(found, std::greater(), &Dated::time);
  std::vector<GameInfo::ImportOffer> offers;
  for (Dated& dated : found) offers.push_back(std::move(dated.offer));
  // Done after the refusals, so a path is added only where two offers that the player sees share a
  // label.
  NameFiles(offers);
  return offers;
}

} // namespace zorv
