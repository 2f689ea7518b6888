// Compares what `mod.json` says with how the mod's folder is laid out, and with the mods beside it.
#include "base/folders.h"
#include "base/text.h"
#include "engine/modcheck/internal.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/finder.h"
#include "engine/mods/layout.h"

#include <algorithm>

namespace engine::modcheck {
namespace {

namespace fs = std::filesystem;
using engine::mods::GameCodeMatches;

constexpr std::string_view kZorv = "GQVE01";
// Has the same ID as kZorv before the "#"; only the word after it tells the two games apart.
constexpr std::string_view kTessiv = "GQVE01#tessiv";

// Holds references into the Check it is given and writes its findings straight to that report. The
// manifest must already be read, since nearly every step compares the folder with it.
class LayoutCheck {
public:
  // The folder names are read through folder_, which works because folder_ is declared before
  // game_folders_ and so is set first.
  explicit LayoutCheck(Check& check)
      : folder_(check.options.folder), manifest_(check.report.manifest), report_(check.report),
        game_folders_(engine::mods::GameFolderNames(folder_)) {}

  void Run() {
    // Has to come first: the last loop of Run goes through this list to find games for which the
    // mod brings nothing.
    report_.games = engine::mods::SupportOf(folder_, manifest_);
    NoteFlatLayout();
    CheckBothGames();
    // The two loops look at different things. This one takes the game folders the layout code
    // recognizes and asks whether the manifest names them; the next takes whatever lies in
    // "games", stray files and odd names included.
    for (const std::string& name : game_folders_) CheckListed(name);
    for (const auto& entry : base::ListFolder(folder_ / "games")) CheckGameFolder(entry.path());
    for (const auto& game : report_.games) {
      if (game.level != engine::mods::GameSupport::kNothing) continue;
      report_.Warn("game-no-parts", "mod.json", 0,
                   "the mod names " + game.code +
                       " but has no games/ folder for it and no shared parts: it changes nothing there");
    }
  }

private:
  // True when at least one entry of "game" covers the target. An entry may be shorter than the
  // target, so the match is left to GameCodeMatches rather than a plain comparison.
  bool Names(std::string_view target) const {
    return std::any_of(manifest_.game.begin(), manifest_.game.end(),
                       [&](const std::string& game) { return GameCodeMatches(game, target); });
  }

  void NoteFlatLayout() {
    // One game folder is enough to count as the newer layout, and a mod without shared content has
    // nothing to be called flat.
    if (!game_folders_.empty() || !engine::mods::HasSharedContent(folder_)) return;
    report_.Note("flat-layout", "", 0,
                 "this mod uses the older flat layout (data/, scripts/, ... at the top). It still loads, for the games "
                 "mod.json names; a flat mod that names only \"zorv\" is ZORV-only (it is not loaded on Tessiv). New "
                 "layout: shared files at the top, a game's own files in games/zorv/ (and games/tessiv/, "
                 "games/brimhall/); see docs/modding/two-games.md");
  }

  // Sorts the mod by which of the two games it names. ZORV alone gives one note and ends at the
  // return below; Tessiv without a folder of its own gives a note on what it will read, and
  // perhaps a warning about data.
  void CheckBothGames() {
    const bool names_zorv = Names(kZorv);
    const bool names_tessiv = Names(kTessiv);
    if (names_zorv && !names_tessiv) {
      report_.Note("zorv-only", "mod.json", 0,
                   "this mod is made for ZORV only (\"game\" does not name \"tessiv\"): the launcher and the game show "
                   "it as \"made for ZORV, not Tessiv\" and never load it on Tessiv. Tessiv renumbers moves and "
                   "changes data; add \"tessiv\" to \"game\" only if the mod is safe there, or give Tessiv its own "
                   "games/tessiv/ folder");
    }
    // The comparison is exact, so it relies on the names in game_folders_ being in capitals.
    const bool has_tessiv_folder =
        std::find(game_folders_.begin(), game_folders_.end(), "TESSIV") != game_folders_.end();
    // With its own folder the mod has already answered what Tessiv should read, so neither the
    // note nor the data warning is needed.
    if (!names_tessiv || has_tessiv_folder) return;

    report_.Note("tessiv-folder", "mod.json", 0,
                 names_zorv ? "mod.json names \"zorv\" and \"tessiv\" and there is no games/tessiv/ folder: Tessiv "
                              "reads the same files as ZORV (games/zorv/ and the shared parts). You are saying that is "
                              "safe on Tessiv"
                            : "mod.json names \"tessiv\" only and there is no games/tessiv/ folder: Tessiv reads the "
                              "shared parts only");
    const auto data_files = engine::mods::LayoutFiles(folder_, kTessiv, "data", false);
    // The data is taken to be written for ZORV only when the mod names ZORV as well. A mod for
    // Tessiv alone gets no warning.
    if (data_files.empty() || !names_zorv) return;
    // One file stands as the example for all, so a mod with a hundred data files still gets a
    // single warning.
    const std::string file = "data/" + data_files.front().name;
    report_.Warn("tessiv-zorv-data", file, 0,
                 "the mod names \"tessiv\" but its data files (here " + file +
                     ") are written for ZORV: Tessiv numbers moves, items and Vorling differently. Check them on "
                     "Tessiv, or put Tessiv's own version in games/tessiv/data/");
  }

  void CheckListed(const std::string& name) {
    // Asks both ways round because either side may be the shorter one: the folder may be "GQV"
    // with "GQVE01" in the manifest, or the other way about.
    const bool is_listed = std::any_of(manifest_.game.begin(), manifest_.game.end(), [&](const std::string& game) {
      return GameCodeMatches(name, game) || GameCodeMatches(game, name);
    });
    if (is_listed) return;
    report_.Warn("games-folder-unlisted", "games/" + name, 0,
                 "no game in mod.json \"game\" matches this folder, so no game reads it: add the game's ID to "
                 "\"game\"");
  }

  // Takes one entry of "games". A file is reported and left at once, so that its name isn't judged
  // as a folder's name as well.
  void CheckGameFolder(const fs::path& path) {
    const std::string name = PathText(path.filename());
    if (!base::IsFolder(path)) {
      return report_.Warn("games-folder-name", "games/" + name, 0,
                          "only folders belong in games/ (games/zorv/...); this file is not read");
    }
    if (IsGameFolderName(name)) return;
    report_.Warn("games-folder-name", "games/" + name, 0,
                 "a folder under games/ is named zorv or brimhall (or by the start of a game ID: GQV, GQVE, GQVE01); "
                 "this one is not read");
  }

  // These refer to the caller's Check, so the object must not outlive it. CheckLayout uses it as a
  // temporary for that reason.
  const fs::path& folder_;
  const engine::mods::Manifest& manifest_;
  Report& report_;
  std::vector<std::string> game_folders_;
};

// Compares when the mod says its changes apply with what the port decides from its content, and
// warns only when the two differ. The game's rules and the load options may both be missing; an
// empty test and a null disc then take their place.
void CheckWhenItApplies(Check& check) {
  const fs::path& folder = check.options.folder;
  const engine::mods::ModFolder mod = {
      .manifest = check.report.manifest, .folder = folder, .folder_name = PathText(folder.filename())};
  const GameRules* const rules = check.options.rules;
  const engine::mods::AppliesVerdict verdict =
      engine::mods::CheckApplies(mod, rules == nullptr ? engine::mods::MediaTest() : rules->looks_or_sound,
                                 check.options.load == nullptr ? nullptr : &check.options.load->disc);
  if (verdict.declared == verdict.effective) return;
  check.report.Warn("applies-claim", "mod.json", 0,
                    std::string("mod.json says \"") + engine::mods::AppliesId(verdict.declared) +
                        "\" but the port will treat it as \"" + engine::mods::AppliesId(verdict.effective) +
                        "\": " + verdict.why);
}

} // namespace

// Letters are raised first because the layout code is asked in capitals, so "zorv" and "ZORV" get
// the same answer. Only a to z change; other bytes stay as they are. The manifest check uses this
// for both halves of a game code too.
bool IsGameFolderName(std::string_view name) {
  std::string capitals(name);
  for (char& c : capitals) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  return engine::mods::ValidGameFolderName(capitals);
}

bool IsSameFolder(const fs::path& a, const fs::path& b) {
  std::error_code error;
  // Equal paths need no look at the disk. Otherwise the file system decides, which finds one
  // folder under two spellings. With the error argument a path that can't be read gives false
  // instead of an exception.
  return a == b || fs::equivalent(a, b, error);
}

void CheckLayout(Check& check) {
  LayoutCheck(check).Run();
  CheckWhenItApplies(check);
}

// Looks in the mods folder for what the manifest requires and for what it can't stand beside. A
// missing mod or a wrong version is a warning; a conflicting mod that is present is only a note.
void CheckNeededMods(Check& check) {
  const engine::mods::Manifest& manifest = check.report.manifest;
  const fs::path& mods_folder = check.options.mods_folder;
  // Without a mods folder nothing can be looked up. That is worth a note only if the mod requires
  // something; conflicts pass without a word.
  if (mods_folder.empty()) {
    if (manifest.requires_.empty()) return;
    return check.report.Note("requires-unchecked", "mod.json", 0,
                             "needs " + base::Join(manifest.requires_, ", ") +
                                 " (not checked: no mods folder was given)");
  }

  // What the finder says of the other folders isn't about this mod, so it is dropped here.
  std::vector<engine::mods::Message> ignored;
  std::vector<engine::mods::ModFolder> others = engine::mods::FindMods(mods_folder, ignored);
  // The mod usually lies in the mods folder itself. It is taken out so that it can't meet its own
  // requirement or show up as its own conflict.
  std::erase_if(others, [&](const auto& other) { return IsSameFolder(other.folder, check.options.folder); });
  for (std::size_t i = 0; i < manifest.requires_.size(); ++i) {
    const std::string& id = manifest.requires_[i];
    // The version conditions stand at the same index as the ids. Should that list be shorter, a
    // default condition is used instead of reading past its end.
    const engine::mods::VersionNeed need = i < manifest.needs.size() ? manifest.needs[i] : engine::mods::VersionNeed();
    const engine::mods::ModFolder* const other = engine::mods::FindById(others, id);
    if (other == nullptr) {
      check.report.Warn("requires-missing", "mod.json", 0,
                        "needs the mod \"" + id + "\", which is not in " + PathText(mods_folder));
    } else if (const std::string& version = other->manifest.version; !need.SatisfiedBy(version)) {
      check.report.Warn("requires-version", "mod.json", 0,
                        "needs \"" + id + "\" " + need.op + " " + need.version + ", but the one found is version " +
                            (version.empty() ? "(none)" : version));
    }
  }
  for (const std::string& id : manifest.conflicts) {
    if (engine::mods::FindById(others, id) == nullptr) continue;
    check.report.Note("conflicts-present", "mod.json", 0,
                      "says it can't be used with \"" + id + "\", which is in " + PathText(mods_folder));
  }
}

} // namespace engine::modcheck
