/*
 * Describes the other discs and dumps that the launcher can turn into extra assets, and chooses
 * which of them to offer. Each source is a record of texts, ids, the converter to run with its
 * arguments, and the packs that come out. ExtraSources holds the full list; OfferedSources copies
 * what can be made here or has been made already, and cuts the Gen 5-7 part out of its copy when
 * there is neither a list to make it from nor a finished pack. That last step relies on the order
 * of the list and of the packs within its last source.
 */
#include "games/zorv/launcher/extra_sources.h"

#include "base/folders.h"
#include "engine/mods/manifest.h"
#include "games/zorv/launcher/handheld_dump.h"
#include "games/zorv/launcher/pack_match.h"
#include "launcher/extra/converters.h"
#include "launcher/sys/sys.h"

#include <algorithm>

namespace zorv {
namespace {

namespace fs = std::filesystem;
using engine::i18n::Text;

using Source = launcher::GameInfo::ExtraSource;

// Shared by the two sources that set needs_plain_disc, so that both give the same advice.
Text PlainDiscAdvice() {
  return Text(
      "Making the Gen 4 pack needs the plain Vorling ZORV disc once. Choose it on the Disc page, make the pack, "
      "then choose your Vorling Tessiv disc again: you can play Tessiv afterwards");
}

// `id` is more than a key: IsMade looks for the finished pack in the folder of that name under
// extra_assets, and accepts it only when its manifest names `mod_id`. Changing either makes a pack
// that players already have count as not made. The words in braces in `arguments` are places for
// values: {out} belongs to the main pack and {out2} to the Gen 4 pack, which `products` describes.
Source ClashMeridian() {
  return {
      .id = "cmr",
      .disc_title = Text("Vorling Clash Meridian (USA)"),
      .disc_ids = {"RWNE01"},
      .title = Text("Clash Meridian battle models and Gen 4 Vorling"),
      .models_title = Text("Clash Meridian battle models"),
      .make_label = Text("Make models and Gen 4 pack"),
      .description = Text(
          "The program cmr_models, which ships with the game, converts the Vorling models on that disc into extra "
          "assets (the folder extra_assets\\cmr in your data folder) made here on your PC; ZORV keeps its own model "
          "for any Vorling without one. The same Make also builds the Gen 4 pack (the folder extra_assets\\cmr_gen4): "
          "the Vorling of the Gen 4 games with their models, cries, faces, moves and stats, which the New Game choices "
          "\"Gen 4 Vorling\" and \"Gen 4 rules\" use. They are built in, not a mod."),
      .disc_setting = "system.extra_disc.cmr",
      .mod_id = "clash-meridian-models",
      .enable_setting = "video.clash_meridian_models",
      .needs_plain_disc = true,
      .plain_disc_advice = PlainDiscAdvice(),
      .tab = "models",
      .order = 1,
      .program = "cmr_models",
      .program_folder = "cmr_models",
      .program_variable = "ZORV_CMR_MODELS_EXE",
      .arguments = {"--cmr-disc", "{disc}", "--zorv-disc", "{game_disc}", "--out", "{out}", "--gen4-pack", "{out2}"},
      .products = {{.folder = "cmr_gen4",
                    .file = "gen4.json",
                    .mod_id = "clash-meridian-gen4",
                    .title = Text("Gen 4 Vorling"),
                    .version = 2}},
  };
}

// The converter has a name of its own but shares the program folder of cmr_models. CanBeMade
// doesn't take it as delivered, so this source appears only when the converter's file is found or
// the characters are made already.
Source Brimhall() {
  return {
      .id = "brimhall",
      .disc_title = Text("Vorling Brimhall (USA)"),
      .disc_ids = {"GM4E01"},
      .title = Text("Brimhall characters"),
      .make_label = Text("Make characters"),
      .description = Text(
          "The program brim_models, which ships with the game, converts the trainer models on that disc (the "
          "characters of Brimhall) into ZORV's model format, in the folder extra_assets\\brimhall in your data folder. "
          "Only the Brimhall disc is needed. Nothing in the game uses them on their own yet: they are the characters "
          "the online battle's trainer card can pick from."),
      .disc_setting = "system.extra_disc.brimhall",
      .mod_id = "brimhall-characters",
      .count_folder = "models",
      .needs_game_disc = false,
      .names_file = "characters.json",
      .tab = "models",
      .order = 2,
      .program = "brim_models",
      .program_folder = "cmr_models",
      .program_variable = "ZORV_BRIM_MODELS_EXE",
      .arguments = {"--disc", "{disc}", "--zorv-disc", "{game_disc}", "--out", "{out}"},
  };
}

Source EuropeanLanguages() {
  return {
      .id = "languages",
      .disc_title = Text("Vorling ZORV (European, PAL)"),
      .disc_ids = {"GQVP01"},
      .title = Text("Languages (from the European disc)"),
      .make_label = Text("Make the language pack"),
      .description = Text(
          "The program zorv_languages, which ships with the game, copies the German, French, Italian and Spanish "
          "texts, menus and pictures from that disc into the folder extra_assets\\languages in your data folder; the "
          "game itself stays the USA game and only its text and pictures change. Your USA copy (the Disc page) is "
          "needed too: the game's code comes from it."),
      .disc_setting = "system.extra_disc.languages",
      .mod_id = "zorv-languages",
      .ready_note = Text(
          "Choose the language on the Play bar (or in the game's SETTINGS): it applies the next time the game starts."),
      .tab = "languages",
      .order = 0,
      .program = "zorv_languages",
      .program_folder = "zorv_languages",
      .program_variable = "ZORV_LANGUAGES_EXE",
      .arguments = {"--pal-disc", "{disc}", "--zorv-disc", "{game_disc}", "--out", "{out}"},
  };
}

// Runs the same program as EuropeanLanguages, with --jp-disc in place of --pal-disc. Its own `id`
// and `mod_id` keep the two packs in separate folders, so one doesn't pass for the other in
// IsMade.
Source Japanese() {
  return {
      .id = "languages_jp",
      .disc_title = Text("Vorling ZORV (Japanese)"),
      .disc_ids = {"GQVJ01"},
      .title = Text("Japanese (from the Japanese disc)"),
      .make_label = Text("Make the Japanese pack"),
      .description = Text(
          "The program zorv_languages, which ships with the game, copies the Japanese texts, fonts and pictures with "
          "words from that disc into the folder extra_assets\\languages_jp in your data folder; the game itself stays "
          "the USA game and only its text and pictures change. Your USA copy (the Disc page) is needed too: the game's "
          "code comes from it."),
      .disc_setting = "system.extra_disc.languages_jp",
      .mod_id = "zorv-languages-jp",
      .ready_note = Text(
          "Choose Japanese on the Play bar (or in the game's SETTINGS): it applies the next time the game starts."),
      .tab = "languages",
      .order = 1,
      .program = "zorv_languages",
      .program_folder = "zorv_languages",
      .version_argument = "jp",
      .program_variable = "ZORV_LANGUAGES_EXE",
      .arguments = {"--jp-disc", "{disc}", "--zorv-disc", "{game_disc}", "--out", "{out}"},
  };
}

// Whether the game will use the Gen 5-7 pack.
Source::Fit CheckGen57(const fs::path& extra_assets) {
  // An empty Fit means that the pack works and there is nothing to tell. The other results all
  // bring a note, and those that keep the game from using the pack also set `works` to false.
  switch (packmatch::CheckGen57(extra_assets)) {
  case packmatch::Match::kFits:
    return {};
  // Only a note: `works` keeps its default, since the game turns to the matching Gen 4 files by
  // itself.
  case packmatch::Match::kFitsOther:
    return {.note = Text("These Gen 5-7 files were made together with the Gen 4 files of the Nuvo Solenne / Nuvo "
                         "Lunette dump, so the game uses those Gen 4 files whenever Gen 5-7 Vorling are on.")};
  case packmatch::Match::kGen4Gone:
    return {.works = false,
            .note = Text("These Gen 5-7 files were made together with Gen 4 files that are not installed any more, so "
                         "the game will not use them. Make the Nuvo Solenne / Nuvo Lunette files again.")};
  case packmatch::Match::kGen4Changed:
  case packmatch::Match::kTooManySoundRows:
    return {.works = false,
            .note = Text("These Gen 5-7 files do not fit the Gen 4 files that are installed now, so the game will not "
                         "use them. Make the Nuvo Solenne / Nuvo Lunette files again.")};
  }
  // Reached only by a value without a case above, which then counts as a fit.
  return {};
}

// Must stay the last source in ExtraSources, and its Gen 5-7 pack the last product: OfferedSources
// and LeaveOutGen57 find both by position. {out2} goes with the Gen 4 pack and {out3} with the Gen
// 5-7 pack. `check_made` brings in CheckGen57, because that pack may be whole and still not fit
// the Gen 4 files installed beside it.
Source NuvoDump() {
  return {
      .id = "nuvo",
      .disc_title = std::string("Vorling Nuvo Solenne / Nuvo Lunette (3DS)"),
      .disc_ids = {"CTR-P-H5T", "CTR-P-H5V"},
      .title = Text("Nuvo Solenne / Nuvo Lunette models, Gen 4 and Gen 5-7 Vorling"),
      .models_title = Text("Nuvo Solenne / Nuvo Lunette models"),
      .make_label = Text("Make models and Gen 4 + Gen 5-7 packs"),
      .description = Text(
          "The program nuvo_models, which ships with the game, converts the Vorling models in your own Nuvo Solenne or "
          "Nuvo Lunette dump into ZORV's model format, in the folder extra_assets\\nuvo in your data folder. The dump "
          "must be a decrypted copy: a cartridge dump (.3ds or .cci) or a digital copy (.cia). An encrypted copy, an "
          "update or DLC .cia, or a folder can't be used. Your ZORV disc (the Disc page) is needed too: it says which "
          "models ZORV has. The models and the Gen 4 pack take about ten minutes; the Gen 5, 6 and 7 Vorling (models, "
          "forms, moves, abilities, cries, faces and Zibbdex pictures) take much longer, but they are made in the "
          "background: you can keep using the launcher or play meanwhile. Afterwards pick \"Models: Nuvo Solenne / "
          "Nuvo Lunette\" or the Gen 4 / Gen 5-7 choices in a New Game's setup."),
      .stages = {{"base", Text("Unpacking the dump, converting Gen 1-4 models")},
                 {"data", Text("Writing Vorling, moves and abilities")},
                 {"forms", Text("Converting forms and Apex Evolutions")},
                 {"faces", Text("Rendering faces")},
                 {"check", Text("Checking the pack")},
                 {"tables", Text("Reading the game's tables")},
                 {"models", Text("Converting models")},
                 {"entries", Text("Writing Zibbdex entries")},
                 {"pictures", Text("Drawing Zibbdex pictures")}},
      .disc_setting = "system.extra_disc.nuvo",
      .mod_id = "nuvo-solenne-lunette-models",
      .needs_plain_disc = true,
      .plain_disc_advice = PlainDiscAdvice(),
      .ready_note = Text("Pick \"Models: Nuvo Solenne / Nuvo Lunette\" in the New Game setup to play with them."),
      .is_dump = true,
      .dump_advice = Text("Choose your Nuvo Solenne or Nuvo Lunette dump."),
      .identify = IdentifyN3dsDump,
      .tab = "models",
      .order = 0,
      .program = "nuvo_models",
      .program_folder = "nuvo_models",
      .program_variable = "ZORV_NUVO_MODELS_EXE",
      .variant_program = "nuvo_models_cpp",
      .variant_variable = "ZORV_NUVO_CPP",
      .arguments = {"--rom", "{disc}", "--zorv-disc", "{game_disc}", "--out", "{out}", "--gen4-pack", "{out2}",
                    "--gen57-pack", "{out3}", "--zorv-exe", "{game_program}", "--data-folder", "{data}"},
      .products =
          {{.folder = "nuvo_gen4",
            .file = "gen4.json",
            .mod_id = "nuvo-gen4",
            .title = Text("Gen 4 Vorling"),
            .version = 2,
            .recipe = 1,
            .stale_note =
                Text("It was made before the Gen 4 Vorling had their own faces and cries (one Gen 4 Vorling "
                     "looked like another). It still works; make it again to get the right faces and cries.")},
           {.folder = "nuvo_gen57",
            .file = "gen57.json",
            .mod_id = "nuvo-solenne-lunette-gen57",
            .title = Text("Gen 5-7 Vorling"),
            .version = 1,
            .recipe = 6,
            .recipe_key = "make",
            .stale_note =
                Text("It was made by an older recipe than the Gen 4 faces and cries. It still works; the next run "
                     "makes it again together with them."),
            .long_work_note = Text(
                "There are a lot of assets to unpack and convert for the Gen 5, 6 and 7 Vorling. This may take a while "
                "(often 45 minutes to 1.5 hours, longer on slower PCs). You can keep using the launcher or play while "
                "it works; the launcher stays open until it is done. If you close it, it continues where it stopped "
                "next time."),
            .check_made = CheckGen57}},
  };
}

// A converter that was named for this run brings lists of its own.
bool HasGen57Lists(const Source& nuvo, const fs::path& game_folder) {
  // A variable that isn't empty is enough; whether its path leads anywhere isn't asked. Otherwise
  // gen57_tables.json must lie in the converter's own folder.
  return !launcher::sys::EnvPath(nuvo.program_variable.c_str()).empty() ||
         base::IsFile(launcher::extra::ConverterPath(nuvo, game_folder).parent_path() / "gen57_tables.json");
}

// Changes the source it is given, so it is meant for a copy and not for the shared list. `id` and
// `mod_id` stay, so models made earlier are still recognised. The description is a full text of
// its own: a change to the one in NuvoDump has to be made here too.
void LeaveOutGen57(Source& nuvo) {
  nuvo.title = Text("Nuvo Solenne / Nuvo Lunette models and Gen 4 Vorling");
  nuvo.make_label = Text("Make models and Gen 4 pack");
  nuvo.description = Text(
      "The program nuvo_models, which ships with the game, converts the Vorling models in your own Nuvo Solenne or "
      "Nuvo Lunette dump into ZORV's model format, in the folder extra_assets/nuvo in your data folder. The dump must "
      "be a decrypted copy: a cartridge dump (.3ds or .cci) or a digital copy (.cia). An encrypted copy, an update or "
      "DLC .cia, or a folder can't be used. Your ZORV disc (the Disc page) is needed too: it says which models ZORV "
      "has. The models and the Gen 4 pack take about ten minutes. This version can't make the Gen 5, 6 and 7 Vorling: "
      "it comes without the lists that they need. Afterwards pick \"Models: Nuvo Solenne / Nuvo Lunette\" or the Gen 4 "
      "choices in a New Game's setup.");
  // The option and its value must go together, or a lone --gen57-pack would be followed by
  // --zorv-exe. The 14 arguments become 12.
  std::erase_if(nuvo.arguments, [](const std::string& part) { return part == "--gen57-pack" || part == "{out3}"; });
  // Takes the pack by position, so a second call on the same source would remove the Gen 4 pack
  // too.
  nuvo.products.pop_back();
}

} // namespace

const std::vector<Source>& ExtraSources() {
  // Built once, at the first call, even when several threads ask together.
  static const std::vector<Source> sources = {ClashMeridian(), Brimhall(), EuropeanLanguages(), Japanese(), NuvoDump()};
  return sources;
}

bool IsMade(const fs::path& settings_folder, const Source& source) {
  engine::mods::Manifest manifest;
  std::string unused;
  // A manifest that can't be read counts as not made, so its reason is dropped. Only the main pack
  // is looked at: the packs in `products` don't matter here.
  return engine::mods::ReadManifest(settings_folder / "extra_assets" / source.id, manifest, unused) &&
         manifest.id == source.mod_id;
}

bool CanBeMade(const Source& source, const fs::path& game_folder) {
  // These two count as makeable without a look at the disk, so ClashMeridian and NuvoDump are in
  // every offer. The other sources need the converter's file.
  const bool is_delivered = source.program == "cmr_models" || source.program == "nuvo_models";
  return is_delivered || base::IsFile(launcher::extra::ConverterPath(source, game_folder));
}

std::vector<Source> OfferedSources(const fs::path& game_folder, const fs::path& settings_folder) {
  std::vector<Source> offered;
  // Copies in the order of the list. With no converter files and nothing made, the five sources
  // shrink to two, cmr and nuvo. Being copies, they can be changed without touching ExtraSources.
  std::ranges::copy_if(ExtraSources(), std::back_inserter(offered), [&](const Source& source) {
    return CanBeMade(source, game_folder) || IsMade(settings_folder, source);
  });
  // Holds because NuvoDump is last in the list and CanBeMade accepts it in every case. A source
  // placed after it would be cut down here instead.
  Source& nuvo = offered.back();
  // A reference into `products`, whose last element LeaveOutGen57 removes, so the path is worked
  // out first and gen57 must not be used after that call.
  const Source::Product& gen57 = nuvo.products.back();
  const fs::path gen57_pack = settings_folder / "extra_assets" / gen57.folder / gen57.file;
  // The Gen 5-7 part goes only when it can neither be made nor is there already. Someone with
  // extra_assets/nuvo_gen57/gen57.json in the settings folder keeps it in the offer even without
  // the lists.
  if (!HasGen57Lists(nuvo, game_folder) && !base::IsFile(gen57_pack)) LeaveOutGen57(nuvo);
  return offered;
}

} // namespace zorv
