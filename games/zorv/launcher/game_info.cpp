/*
 * Fills the one GameInfo record from which the launcher takes this game's texts, folders, settings
 * and callbacks. DescribeGame runs the Describe functions in a fixed order, because later steps
 * read what earlier ones set: the extra assets need the settings folder from the folder step and
 * the game program from the disc step. Some steps also change state outside the record, namely
 * environment variables, the texture pack source and the disc verifier. What may change while the
 * launcher runs, such as the list of languages, is handed over as a function to call later instead
 * of a value.
 */
#include "games/zorv/launcher/game_info.h"

#include "engine/i18n/i18n.h"
#include "engine/memcard/backups.h"
#include "engine/mods/games.h"
#include "engine/mods/texture_packs.h"
#include "engine/update/layout.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "games/zorv/disc/disc_verdict.h"
#include "games/zorv/launcher/disc.h"
#include "games/zorv/launcher/extra_sources.h"
#include "games/zorv/launcher/hidden_runs.h"
#include "games/zorv/launcher/imports.h"
#include "games/zorv/launcher/languages.h"
#include "games/zorv/launcher/run_mode.h"
#include "games/zorv/launcher/save_pages/editor.h"
#include "games/zorv/launcher/save_pages/mod_extract.h"
#include "games/zorv/launcher/save_pages/slot_save.h"
#include "games/zorv/launcher/saves.h"
#include "games/zorv/launcher/updates.h"
#include "games/zorv/modrules/rules.h"
#include "games/zorv/settings/zorv_settings.h"
#include "launcher/sys/sys.h"
#include "launcher/sys/text.h"
#include "platform/user_folder.h"
#include <chrono>

namespace zorv {
namespace {

namespace fs = std::filesystem;
namespace sys = launcher::sys;
using engine::i18n::Tr;
using launcher::Environment;
using launcher::GameInfo;
using launcher::Text;

// Given both to the launcher and to the texture pack source, so the two mean the same game.
constexpr char kDiscId[] = "GQVE01";
// The launcher hands this name back as the edition. The functions in DescribeSaves compare with
// the exact text, so any other string counts as the main game.
constexpr char kTessiv[] = "Tessiv";

// Uses the overload with an error code, so a path that can't be looked at counts as missing
// instead of throwing.
bool Exists(const fs::path& path) {
  std::error_code error;
  return fs::exists(path, error);
}

// Finds the program that starts the launcher again after an update: the player's starter opens the newest version.
fs::path RestartProgram() {
  const fs::path folder = sys::ProgramFolder();
  // The folder above is searched only when this folder's name is one the updater uses for a game
  // folder; otherwise it may have nothing to do with the game.
  const bool in_game_folder = engine::update::IsGameFolderName(folder.filename().string());
  for (const char* name : {"Vorling ZORV Launcher.sh", "Vorling ZORV.sh"}) {
    // The order is by name first, then by place: "Vorling ZORV Launcher.sh" in either folder wins
    // over "Vorling ZORV.sh", and for the same name the folder above wins over the program's own.
    if (const fs::path above = folder.parent_path() / name; in_game_folder && Exists(above)) return above;
    if (Exists(folder / name)) return folder / name;
  }
  // With no starter script in either place, the running program itself is started again.
  return sys::ProgramFile();
}

void DescribeTexts(GameInfo& info) {
  info.name = info.display_name = kProduct;
  info.subtitle = Text("Tide of Embers - PC");
  info.short_name = "zorv";
  info.app_id = "VorlingZORV.PCPort";
  info.disc_id = kDiscId;
  info.disc_requirement = Text(
      "The game needs your own copy of Vorling ZORV: Tide of Embers (USA version, game ID GQVE01), saved as a disc "
      "image file (.iso, .rvz, .gcm, ...). Nothing from the game comes with this program.");
  info.own_icons = {{"original", Text("ZORV (the program's own)"), 1},
                    {"original_shadow", Text("ZORV, shadow aura"), 2},
                    {"original_minimal", Text("ZORV, minimal"), 3},
                    {"original_swirl", Text("ZORV, shadow swirl"), 4},
                    {"original_light", Text("ZORV, light"), 5}};
}

void DescribePresence(GameInfo& info) {
  info.presence_app_id = "4718290356612873094";
  info.presence_test_endpoint = presence_info::TestEndpoint();
  info.presence_image = "logo";
  info.presence_image_text = "Vorling ZORV: Tide of Embers (PC port)";
  // A function and not a finished string, so the phrase is translated each time it is asked for,
  // not once at the start.
  info.presence_state = [] { return std::string(Tr("In the launcher")); };
  info.presence_details = kProduct;
  info.presence_allowed = presence_info::Allowed();
}

void DescribeDataFolder(GameInfo& info) {
  info.data_folder_note = PortUser_FolderNote(kProduct);
  // With the usual folder nothing more is needed: `stand_in_folder` stays unset and the
  // environment is left as it was.
  if (!PortUser_FolderIsFallback(kProduct)) return;
  // The game runs in another working folder, where it would fall back to a folder of its own.
  info.stand_in_folder = DataFolder();
  // The last argument makes the difference: 1 replaces a data folder already set, while the 0
  // below keeps a cache folder that the player has chosen. CacheFolder in the hidden runs reads
  // the same ZORV_CACHE_DIR. As setenv must not run beside threads that read the environment, this
  // belongs to the start of the launcher.
  setenv("ZORV_DATA_FOLDER", info.stand_in_folder.c_str(), 1);
  setenv("ZORV_CACHE_DIR", (info.stand_in_folder / "cache").c_str(), 0);
}

void DescribeFolders(GameInfo& info) {
  DescribeDataFolder(info);
  info.settings_folder = SettingsFolder();
  info.mods_folder = info.settings_folder / "mods";
  info.mod_list_file = info.settings_folder / "mods.ini";
  // Kept by the engine, not in `info`. It has to follow the settings folder, from which its path
  // is built.
  engine::mods::SetTexturePackSource(info.settings_folder / "textures", kDiscId,
                                     {engine::mods::MakeTarget(kDiscId, "tessiv")});
  const fs::path data = DataFolder();
  info.backgrounds_folder = data / "backgrounds";
  info.icons_folder = data / "icons";
  info.reports_folder = data / "reports";
  info.logs_folder = data / "logs";
  info.recordings_folder = data / "recordings";
  info.card_backups_folder = engine::memcard::backups::FolderFor(CardRoot());
  info.shortcut_folder = sys::EnvPath("ZORV_SHORTCUT_DIR");
  info.restart_program = RestartProgram();
}

void DescribeDisc(GameInfo& info) {
  // The verifier keeps its translator outside `info`, so it is set before the launcher gets
  // CheckDisc to call.
  PortZORV_DiscVerifySetTranslator(Tr);
  info.check_disc = CheckDisc;
  info.read_disc_pictures = ReadDiscPictures;
  info.game_program = GameProgram();
  // Takes the program's path, so `game_program` has to be set first. std::bind_front stores a copy
  // of `runs` in each callback, which therefore still works after this function has returned.
  const HiddenRuns runs(info.game_program);
  const bool no_pictures = Environment("ZORV_LAUNCHER_RENDER") == "0";
  const char* const shaders = std::getenv("ZORV_LAUNCHER_SHADERS");
  if (!no_pictures) info.render_pictures = std::bind_front(&HiddenRuns::RenderPictures, runs);
  // Whether ZORV_LAUNCHER_SHADERS is set matters, not only its value, hence the null check. If
  // set, it alone decides; if not, shaders follow the pictures. With ZORV_LAUNCHER_RENDER=0 and
  // ZORV_LAUNCHER_SHADERS=1 only the shaders are prepared; with the first alone, neither callback
  // is installed.
  if (shaders != nullptr ? std::string_view(shaders) != "0" : !no_pictures) {
    info.prepare_shaders = std::bind_front(&HiddenRuns::PrepareShaders, runs);
  }
}

void DescribeMods(GameInfo& info) {
  // Static because `info` keeps only a pointer to it: a local object would be gone once this
  // function returns. It is built on the first call.
  static const engine::modcheck::GameRules rules = modrules::Rules();
  info.mod_rules = &rules;
  info.open_disc = modrules::OpenDisc;
  info.close_disc = modrules::CloseDisc;
}

void DescribeModExtract(GameInfo::Saves& saves) {
  saves.mod_extract_open = modextractpage::Open;
  saves.mod_extract_import = modextractpage::Import;
  saves.mod_extract_title = "Take a Vorling out of a mod";
  saves.mod_extract_text =
      "Copy Vorling out of a MODDED Vorling ZORV save into the PC boxes of this save, made fit for the plain game. "
      "The modded save is only read. Look at what each Vorling loses on the way before you confirm; Vorling that can't "
      "come say why.";
  saves.mod_extract_choose = "Choose a modded save...";
  saves.mod_extract_source = "Modded save of";
  saves.mod_extract_stays = "Stays in the modded save:";
  saves.mod_extract_confirm = "Copy the ticked Vorling into the PC boxes";
}

// Sets texts only; unlike the mod extract, no functions are installed here.
void DescribeSiblingImport(GameInfo::Saves& saves) {
  saves.sibling_import_label = "Brimhall import";
  saves.sibling_import_text =
      "Copy Vorling out of a Vorling Brimhall (USA) save into the PC boxes of this save. The Brimhall save is only "
      "read. Look at what each Vorling loses on the way before you confirm; Vorling that can't come say why.";
  saves.sibling_import_choose = "Choose a Brimhall save...";
  saves.sibling_import_source = "Brimhall save of";
  saves.sibling_import_stays = "Stays in the Brimhall save:";
  saves.sibling_import_confirm = "Copy the ticked Vorling into the PC boxes";
}

// The text makes promises to the player: the GBA save stays unchanged, and backups come before any
// writing. Code that carries out a trade has to keep them, or the text must change with it.
void DescribeTrade(GameInfo::Saves& saves) {
  saves.trade_text =
      "Trade one Vorling of this save for one of a Game Boy Advance save (Vorling Ardel, Vorling Besmir, Vorling "
      "Corvane, Vorling Dunmere, Vorling Estrill), as the GameCube's link cable does. Every Vorling is checked first: "
      "the game's own rules and \"could it exist\". Your GBA save is never changed: a new file is made next to it. "
      "Backups of both saves are made before anything is written.";
}

// The same goes for imports: the text says that a save is added as a new one and that the chosen
// file is only copied.
void DescribeImport(GameInfo::Saves& saves) {
  saves.check_import = CheckImport;
  saves.find_importable = FindImportable;
  saves.import_text =
      Text("Vorling ZORV saves that this PC already has: in Dolphin's folders, found by themselves below, or in a "
           "file you choose (a .gci, a memory card image, a GameCube card dump). The USA game's saves are added "
           "as they are; a Japanese save is converted to the USA game's layout (names stay in Japanese "
           "characters), and a European save is added as it is. Look at what is in one, then add it. It is added "
           "as a NEW save: your other saves are never replaced, and the file is only copied.");
  saves.nothing_to_import =
      "No Vorling ZORV save found in Dolphin's folders (this PC has no Dolphin, or none of its cards holds one). If "
      "Dolphin keeps its files somewhere else, use \"Choose a file...\".";
}

void DescribeSaves(GameInfo& info) {
  GameInfo::Saves& saves = info.saves;
  saves.save_bin_folder = sys::EnvPath("ZORV_SAVE_BIN_DIR");
  saves.save_file_of = SaveFileOf;
  saves.setup_files_of = SetupFilesOf;
  // Without save slots only the three members above are set. Editions, imports, trades and the
  // save editor all stay out, so code that uses them must expect unset functions.
  if (!SaveSlotsInUse()) return;
  saves.saves_root = DataFolder();
  // Turns the edition's name into the yes or no that the save functions take: "Tessiv" gives true,
  // "Vorling ZORV" gives false.
  saves.saves_folder_of = [](const std::string& edition) { return SaveDataFolder(edition == kTessiv); };
  saves.other_editions = {kTessiv};
  saves.use_saves_of = [](const std::string& edition) { UseTessivSaves(edition == kTessiv); };
  saves.forget_active_save = ForgetActiveSave;
  saves.named_slot = NamedSlot;
  saves.name_slot = NameSlot;
  saves.edition_question = "Is this save from Vorling ZORV or Vorling Tessiv?";
  saves.edition_names = {"Vorling ZORV", "Vorling Tessiv"};
  saves.edition_refusal = EditionRefusal;
  saves.wrong_edition_of = WrongEditionOf;
  saves.save_row_of = SaveRowOf;
  saves.read_save_of = ReadSaveOf;
  saves.card_folder_of = CardFolderOf;
  saves.save_file_name = "01-GQVE-VorlingZORV.gci";
  DescribeImport(saves);
  DescribeTrade(saves);
  DescribeSiblingImport(saves);
  DescribeModExtract(saves);
  saveeditpage::Install(info, SaveFileOf, IsFree);
}

// The Play bar asks in every frame.
std::vector<launcher::Labelled> AvailableLanguages() {
  using Clock = std::chrono::steady_clock;
  // Keeps the last answer, so the pack isn't read from the settings folder in every frame. The two
  // statics have no lock; calls have to come from one thread.
  static std::vector<launcher::Labelled> known;
  static Clock::time_point read_at;
  // An empty list is read again at each call, so a first pack shows up at once, and the start
  // value of `read_at` never matters. A list with entries is kept for a second: at 60 frames a
  // second, about one call in 60 reads the pack.
  if (known.empty() || Clock::now() - read_at > std::chrono::seconds(1)) {
    known = languages::Available(languages::ReadPack(SettingsFolder()));
    read_at = Clock::now();
  }
  return known;
}

// `extra` is a part of `info` itself, so only members outside it are read through the constant
// reference.
void DescribeExtraAssets(const GameInfo& info, GameInfo::ExtraAssets& extra) {
  // Worked out once here, whereas `languages` below is a function that is asked again.
  extra.sources = OfferedSources(info.game_program.parent_path(), info.settings_folder);
  extra.makes_languages = languages::CanBeMade();
  // The verifier gets the same answer as the launcher, so the two can't disagree on whether
  // languages are on offer.
  PortZORV_DiscVerifyOffersLanguages(extra.makes_languages);
  extra.identify_disc = IdentifyDisc;
  extra.is_other_edition = IsOtherEdition;
  extra.language_setting = "system.language";
  extra.languages = AvailableLanguages;
}

} // namespace

GameInfo DescribeGame(const cli::Options& options, const std::vector<std::string>& arguments) {
  GameInfo info;
  DescribeTexts(info);
  DescribePresence(info);
  DescribeFolders(info);
  DescribeDisc(info);
  DescribeMods(info);
  DescribeSaves(info);
  // Has to come after DescribeFolders and DescribeDisc, whose settings folder and game program it
  // reads.
  DescribeExtraAssets(info, info.extra);
  SetUpUpdates(info.updates, sys::ProgramFolder());

  info.command_line_disc = options.disc;
  info.launcher_arguments = arguments;
  info.launcher_script = Environment("ZORV_LAUNCHER_SCRIPT");
  // The first character decides: "1" and "10" switch it on, "true" doesn't.
  info.offscreen = Environment("ZORV_WINDOW_OFFSCREEN").starts_with('1');
  info.player_files_read_only = PlayerFilesReadOnly();
  info.read_only_notice = "test run: not saved to the player's settings (ZORV_SETTINGS_DIR not set)";

  info.register_settings = zorv_settings::Register;
  info.read_save = ReadSave;
  info.set_looks = SetLooks;
  info.looks_or_sound = playthrough::LooksOrSound;
  // The launcher has only the card here, so the first argument is passed as an empty value.
  info.card_folder_of_key = [](const std::string& card) { return CardFolderOf({}, card); };
  return info;
}

} // namespace zorv
