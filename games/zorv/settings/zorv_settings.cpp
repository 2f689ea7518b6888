/*
 * Defines the settings that belong to this game and puts them into a registry together with the
 * shared ones. Register is the way in: it lets the engine add the standard settings and the
 * controls, then adds the game's own and the cheats, each limited to this game. The definitions
 * are plain data built anew at each call, so nothing is shared between registries here.
 * LanguageChoices feeds the language setting and is open to other code, and DocsIntro supplies the
 * text that stands before a generated list of the settings.
 */
#include "games/zorv/settings/zorv_settings.h"

#include "engine/controls/controls_settings.h"
#include "engine/settings/standard_settings.h"

namespace zorv_settings {
namespace {

using engine::settings::Category;
using engine::settings::Definition;
using engine::settings::Registry;

// The name that ForGames ties the game's own settings and cheats to. The standard settings and the
// controls are registered without it.
constexpr char kThisGame[] = "zorv";

// The game's own settings, in the order in which they are registered. An id is the key by which
// other code and ZORV_SETTINGS reach a setting, so renaming one breaks those that use the old
// name; in a choice, the first text is the key and the second the label. Preference() marks what
// leaves the preset alone when it changes; the purification speed, the reloading of mods and the
// developer menu go without it. Implemented(false) keeps a planned setting in the list although
// changing it does nothing yet.
std::vector<Definition> GameSettings() {
  return {
      Definition::Int("gameplay.purification_speed", Category::kGameplay, "Purification speed",
                      "How many times faster the heart of a Shadow Vorling opens while you walk, battle or use the "
                      "purification chamber. 1 is the pace of the GameCube game.",
                      1, 10, 1, 1)
          .Implemented(false),
      Definition::Enum(
          "system.language", Category::kSystem, "Language",
          "The language of the game's texts, menus and pictures. English (US) is the USA game unchanged. The others "
          "need a language pack; texts that the pack lacks stay English. Applies at the next start of the game.",
          LanguageChoices(), "us", "us")
          .Preference(),
      Definition::Enum("playthrough.new_rule_set", Category::kSystem, "New playthroughs: rule set",
                       "The battle rules that the New Game screen starts with: those of the GameCube game or those of "
                       "Gen 4, which need the Gen 4 pack. Each playthrough keeps its own.",
                       {{"zorv", "ZORV original (Gen 3)"}, {"gen4", "Gen 4"}}, "zorv", "zorv")
          .Preference(),
      Definition::Enum("playthrough.new_vorling", Category::kSystem, "New playthroughs: Vorling",
                       "The generations of Vorling that the New Game screen starts with: Gen 1-3 as in the GameCube "
                       "game, or Gen 1-4, which needs the Gen 4 pack. Each playthrough keeps its own.",
                       {{"3", "Gen 1-3"}, {"4", "Gen 1-4"}}, "3", "3")
          .Preference(),
      Definition::Enum("playthrough.new_looks", Category::kSystem, "New playthroughs: looks",
                       "Whose models the New Game screen starts with: the game's own, the most modern that are there, "
                       "or those of Clash Meridian first. Only the pictures change. Each playthrough keeps its own.",
                       {{"original_zorv", "Original ZORV look"},
                        {"most_modern", "Most modern"},
                        {"cm_first", "Clash Meridian first"}},
                       "original_zorv", "original_zorv")
          .Preference(),
      Definition::Text("system.extra_disc.languages", Category::kSystem, "European disc image (for languages)",
                       "The European disc image of the game, from which the launcher's Extra assets page makes the "
                       "language pack. Empty: none chosen yet.",
                       "", "")
          .Preference(),
      Definition::Text("system.extra_disc.languages_jp", Category::kSystem, "Japanese disc image (for Japanese)",
                       "The Japanese disc image of the game, from which the launcher's Extra assets page makes the "
                       "Japanese pack. Empty: none chosen yet.",
                       "", "")
          .Preference(),
      Definition::Text("system.extra_disc.nuvo", Category::kSystem,
                       "Nuvo Solenne / Nuvo Lunette dump file (for models)",
                       "The decrypted dump of either edition (.3ds, .cci or .cia), from which the launcher's Extra "
                       "assets page makes the handheld models. Empty: none chosen yet.",
                       "", "")
          .Preference(),
      Definition::Bool(
          "system.mods_hot_reload", Category::kSystem, "Reload mods while playing (developers)",
          "For makers of mods: a changed script mod or texture pack is taken up while the game runs, with F6, with "
          "Reload mods on the game's MODS page, or by itself a moment after a file has changed. Changed data values, "
          "texts and replaced files still need a restart. It waits for a quiet moment outside battles and loading, and "
          "never works with the Original preset, in replays or in test runs. The recording of such a run is marked.",
          false, false),
      Definition::Bool("gameplay.replay_bar", Category::kGameplay, "Replay bar",
                       "While you watch a battle replay, shows a bar with the turns, the speed and the pause in the "
                       "place of the battle menu. The replay bar button (H, or Y on a controller, at first) hides it "
                       "and shows it again. Off leaves a small tab with the number of the turn at the top.",
                       true, true)
          .Preference(),
      Definition::Bool(
          "system.dev_menu", Category::kSystem, "Developer menu (cheats)",
          "F9 opens the game's own debug menu: go to any place or point of the story, set story flags, start battles, "
          "get items and Vorling. Recordings and problem reports of runs that used it are marked.",
          false, false),
  };
}

// Builds a cheat that is simply on or off, and off at first. It isn't marked as a preference, so
// switching one on turns the player's preset into a custom one. The texts are taken by value and
// moved on into the definition.
Definition Cheat(std::string id, std::string name, std::string help) {
  return Definition::Bool(std::move(id), Category::kSystem, std::move(name), std::move(help), false, false);
}

// The main switch comes first, then the single cheats. Each id has to begin with "cheats.",
// because ZORV_CHEATS names a cheat without that part: "exp=x5" there becomes cheats.exp=x5. The
// experience and the shiny odds have several steps, so they are choices with "off" as the key for
// no change. For these two the variable must name a step, since a bare name asks for "on", which
// isn't among their keys.
std::vector<Definition> Cheats() {
  return {
      Cheat("cheats.enabled", "Enable cheats",
            "A key opens a menu of cheats over the game: F5, or L + R + Start on a controller, unless you change it on "
            "the Controls page. Off: no cheat does anything. A playthrough that has used a cheat stays marked for "
            "good: it can't enter competitive online rooms, and its speedrun doesn't count. Cheats never work with the "
            "Original preset."),
      Cheat("cheats.catch_always", "Cheat: every Zibb Ball catches",
            "A ball thrown at a wild Vorling always catches it. Shadow Vorling still have to be snagged."),
      Cheat("cheats.catch_trainers", "Cheat: catch other trainers' Vorling",
            "You can throw balls at the Vorling of other trainers. When the ball works, the Vorling is yours and "
            "leaves the battle as a snagged Shadow Vorling does. Shadow Vorling themselves are snagged as always."),
      Cheat("cheats.balls_infinite", "Cheat: Zibb Balls are never used up",
            "A ball thrown in battle stays in the bag."),
      Definition::Enum("cheats.exp", Category::kSystem, "Cheat: experience multiplier",
                       "Multiplies the experience earned in battle.",
                       {{"off", "Off"}, {"x2", "x2"}, {"x5", "x5"}, {"x10", "x10"}}, "off", "off"),
      Cheat("cheats.level_cap_off", "Cheat: ignore the level cap",
            "The level cap of the challenge rules holds no Vorling back: they grow up to level 100, as in the plain "
            "game."),
      Cheat("cheats.money_infinite", "Cheat: infinite money",
            "Your money is filled up, and buying or paying never takes any."),
      Cheat("cheats.coupons_infinite", "Cheat: infinite Zibb Coupons",
            "Your coupons are filled up, and spending them never takes any."),
      Definition::Enum("cheats.shiny", Category::kSystem, "Cheat: shiny odds",
                       "How often a Vorling that you receive from now on is shiny, whether you catch it, get it as a "
                       "gift, snag it or meet it at a wild spot.",
                       {{"off", "Off"},
                        {"1_in_512", "1 in 512"},
                        {"1_in_64", "1 in 64"},
                        {"1_in_8", "1 in 8"},
                        {"always", "Always"}},
                       "off", "off"),
      Cheat("cheats.perfect_ivs", "Cheat: perfect IVs", "Vorling that you receive from now on have all IVs at 31."),
      Cheat("cheats.max_evs", "Cheat: maxed EVs",
            "Vorling that you receive from now on have every effort value at the game's maximum of 100."),
      Cheat("cheats.no_damage", "Cheat: no damage taken", "Your Vorling take no damage in battle."),
      Cheat("cheats.win_battles", "Cheat: win every battle",
            "The first hit makes a foe's Vorling faint; a Shadow Vorling keeps 1 HP, so that you can still snag it. "
            "The battle goes on and counts as won."),
  };
}

void RegisterCheats(Registry& registry) {
  // The temporary list lives until the loop ends, so the references into it stay valid throughout.
  for (Definition& cheat : Cheats()) registry.Add(cheat.ForGames({kThisGame}));
}

} // namespace

// The first entry, "us", is also the default of system.language, so that key must stay in the
// list. The keys are not the codes of ISO 639-1: German is "ge" and Spanish "sp", where the
// standard has "de" and "es". Code that compares languages has to use the keys as they stand here.
std::vector<engine::settings::Choice> LanguageChoices() {
  return {{"us", "English (US)"}, {"ge", "German"},  {"fr", "French"},
          {"it", "Italian"},      {"sp", "Spanish"}, {"jp", "Japanese"}};
}

// The order of the calls is the order of the entries, and the tests check it by index: standard
// settings, controls, the game's own, cheats. Call this before ApplyEnvironment, which can only
// override what is registered; ZORV_TURBO, for one, is passed over when system.game_speed isn't
// found. A warn handler has to be set earlier still to hear complaints about the definitions.
void Register(Registry& registry) {
  engine::settings::RegisterStandardSettings(registry);
  engine::controls::RegisterSettings(registry);
  // ForGames limits the setting to this game, so that AppliesTo answers no for another name.
  for (Definition& definition : GameSettings()) registry.Add(definition.ForGames({kThisGame}));
  RegisterCheats(registry);
}

// Returns fixed text and reads nothing from a registry, so what it says about the code must be
// kept in step by hand. The range of ZORV_TURBO, 1 to 16, is the clamp in ApplyTurbo, and the
// sample ids and values have to exist as settings. The effect of each variable named at the end is
// likewise decided elsewhere.
std::string DocsIntro() {
  // A raw string: line breaks, backticks and quotes go out just as they stand, with no escapes.
  // The heading follows the opening bracket directly, so that the text doesn't begin with an empty
  // line. A closing bracket right before a quotation mark would end the string early.
  return R"(# Settings

Every setting of ZORV. This list is made from those in the code (`engine/settings/standard_settings`, `engine/controls`, `games/zorv/settings`) by the settings tool (`docs docs/SETTINGS.md`), so please don't edit it by hand.

- **Original** is exactly the GameCube game, with every improvement off.
- **Enhanced** is the set we recommend: better pictures and less waiting. The game's own rules (bugs, battle speed, purification) stay as they were.
- **Custom** is whatever you changed, starting from one of the two.
- **Preferences** ("same" under Enhanced: volumes, window, controls) don't change the game. They are yours in every preset and never make a run "not Original". Discord presence is one too: on for everyone, and nothing but a line in the Discord app on the same computer.
- **Works yet**: a setting with "not yet" is planned and listed, but changing it does nothing so far.

Your settings are kept in `settings.ini`, in the folder "Vorling ZORV" of your application data; any text editor can change it. The settings tool's `show` prints what such a file means and its `check` looks for mistakes. Problem reports include the player's file.

To change something for one run only, start the game with one of these environment variables: `ZORV_PRESET=original` (the pure GameCube game, whatever `settings.ini` says), `ZORV_DISC_TIMING=fast`, `ZORV_TURBO=4` (a speed from 1 to 16) or `ZORV_SETTINGS="video.widescreen=on;gameplay.text_speed=2x"`. With `ZORV_REQUIRE_ORIGINAL=1` the game refuses to start unless the run is pure Original, which comparisons with an emulator need.
)";
}

} // namespace zorv_settings
