/*
 * Builds the settings of the game and its launcher as plain data and hands them to a registry. Six
 * builder functions each return a list of Definition objects grouped by subject, and
 * RegisterStandardSettings adds those lists in a fixed order. An entry carries an id, a category,
 * the texts a player reads, its limits or choices and two built-in values; calls chained behind it
 * add notes and marks. Where the two values differ, the first is the one closer to the GameCube
 * game. No state is kept here, and an entry that depends on another says so only in its text.
 */
#include "engine/settings/standard_settings.h"

namespace engine::settings {
namespace {

// Inclusive limit on the length of a key name, counted in char units as string_view::size does, so
// a letter that takes two bytes in UTF-8 counts twice. The names that the setting's own text
// offers are far below it: "Home" has 4. Lowering the limit makes names that used to pass fail the
// check.
constexpr std::size_t kLongestKeyName = 24;

// Checks the length of the text and nothing else: "F8" (2) passes, a name of exactly 24 passes,
// one of 25 fails, and so does an empty one. A made-up name such as "Banana" passes too, so code
// that turns the name into a key must still cope with one that it doesn't know. The photo mode key
// passes this function along as its last argument; the other text settings pass none, because for
// them an empty text is a valid value. The view is only read during the call and not kept.
bool IsKeyName(std::string_view text) { return !text.empty() && text.size() <= kLongestKeyName; }

// Lists the settings for the picture, the window and what is drawn over the game. Each call builds
// the list afresh from constants. What the speedrun timer looks like (its corner, size, split list
// and checklist) is set here, while when and how it counts comes from SpeedrunSettings, so a
// change to the timer often touches both. Some entries override others: performance mode switches
// off the effect of resolution and frame rate, and borderless window matters only while full
// screen is off. The entries don't enforce this, so the code that reads them has to.
std::vector<Definition> PictureSettings() {
  // Every entry of this list takes its category from this constant, and every id here starts with
  // "video." to match. The two are written separately and nothing here compares them, so an entry
  // that moves to another category needs its id looked at as well. Changing an id makes it a
  // different setting for whoever looks it up by that string.
  constexpr Category kPage = Category::kVideo;
  // The resolution value is a factor on 640x480: 3 gives 1920x1440 and 8 gives 5120x3840. 0 isn't
  // a factor but stands for the window's size, which is why the range starts at 0 and the name for
  // it comes last. The built-in values are 1 (Native) and 0 (the window). In an Enum the first
  // string of a pair is the id and the second the label; the built-in values must repeat the id,
  // so it is "16_9" there and never "16:9". Rates such as "120" are ids too, strings and not
  // numbers.
  return {
      Definition::Int("video.resolution_scale", kPage, "Resolution",
                      "How large the picture is drawn. Native is the GameCube's own size, scaled up to fill the window "
                      "and therefore softer; the others are sharper and need a faster PC. Only the sharpness changes.",
                      0, 8, 1, 0)
          .IntNames({{1, "Native (640x480)"},
                     {2, "2x (1280x960)"},
                     {3, "3x (1920x1440)"},
                     {4, "4x (2560x1920)"},
                     {5, "5x (3200x2400)"},
                     {6, "6x (3840x2880)"},
                     {8, "8x (5120x3840)"},
                     {0, "Match the window"}})
          .OriginalNote("the GameCube draws 640x480 (Native)."),
      Definition::Bool(
          "video.performance", kPage, "Performance mode",
          "For slow PCs: draws the picture at three quarters of 640x480 and leaves out the pictures that higher frame "
          "rates add. While it is on, Resolution and Frame rate have no effect. Applies at once.",
          false, false)
          .OriginalNote("the GameCube's own picture, drawn at its own size."),
      Definition::Enum("video.anti_aliasing", kPage, "Anti-aliasing",
                       "Smooths jagged edges. FXAA goes over the finished picture; MSAA draws the 3D scene with four "
                       "samples per pixel and takes effect at the next start of the game.",
                       {{"off", "Off"}, {"fxaa", "FXAA"}, {"msaa4", "MSAA 4x"}, {"msaa4_fxaa", "MSAA 4x + FXAA"}},
                       "off", "off")
          .OriginalNote("no smoothing, as on the console."),
      Definition::Enum("video.texture_filtering", kPage, "Texture filtering",
                       "Keeps floors and walls sharp where they run away from the camera; higher is sharper. Original "
                       "is the filtering that the game asks for. Applies at once.",
                       {{"original", "Original"}, {"2x", "2x"}, {"4x", "4x"}, {"8x", "8x"}, {"16x", "16x"}}, "original",
                       "original")
          .OriginalNote("the filtering the game itself asks for, as on the console."),
      Definition::Bool("video.clash_meridian_models", kPage, "Clash Meridian models",
                       "In battle, shows the Vorling models of Vorling Clash Meridian in place of the game's own "
                       "wherever there is one. Make them first on the launcher's Extra assets page. Takes effect at "
                       "the next start or soft reset of the game.",
                       false, false)
          .OriginalNote("ZORV's own models."),
      Definition::Bool("video.widescreen", kPage, "Widescreen",
                       "A wider picture in the shape that Widescreen shape sets: 3D scenes show more at the sides, "
                       "while menus, texts and displays keep their shape. Off is 4:3, as on the console.",
                       false, true),
      Definition::Enum(
          "video.widescreen_shape", kPage, "Widescreen shape",
          "The shape of the wide picture. With the window's shape, the picture fills the window however you resize it.",
          {{"16_9", "16:9"}, {"16_10", "16:10"}, {"21_9", "21:9"}, {"window", "The window's shape"}}, "16_9", "16_9")
          .Preference(),
      Definition::Bool(
          "video.widescreen_edge_menus", kPage, "Menus at the screen edges",
          "With Widescreen on, menus and battle displays at the left or right edge of the 4:3 picture move out to the "
          "edges of the wide one; those in the middle stay. Has no effect while Widescreen is off.",
          true, true)
          .Preference(),
      Definition::Enum(
          "video.frame_pacing", kPage, "Frame pacing",
          "How finished pictures reach the monitor; the game itself always runs at 59.94 pictures a second. Original "
          "waits for each refresh of the monitor (vsync). Matched to the monitor keeps an even rhythm of 59.94 Hz and, "
          "on slower monitors, skips the pictures that can't be shown in time. Lowest delay never waits: each refresh "
          "shows the newest picture. With Frame rate above 30, Original works like Matched to the monitor.",
          {{"original", "Original"}, {"auto", "Matched to the monitor"}, {"low_latency", "Lowest delay"}}, "original",
          "auto")
          .OriginalNote(
              "vsync on every picture, as the port always did; on a 60 Hz TV that is the console's own rhythm."),
      Definition::Enum(
          "video.frame_rate", kPage, "Frame rate",
          "30 shows the game's own pictures. Higher rates add pictures in between, with the camera and 3D objects part "
          "of the way; the game itself runs unchanged, so a faithful playthrough may use them too. Above 30 every "
          "picture appears 1/60 of a second later and is matched to the monitor. Applies at once.",
          {{"original", "30 (original)"},
           {"60", "60"},
           {"120", "120"},
           {"144", "144"},
           {"165", "165"},
           {"180", "180"},
           {"240", "240"},
           {"monitor", "Match the monitor"}},
          "original", "original")
          .OriginalNote("the game's own pictures only."),
      Definition::Bool("video.original_fog_bloom", kPage, "Original fog and glow",
                       "Keeps the game's fog and bloom (glow) effects as on the GameCube.", true, true)
          .Implemented(false),
      Definition::Bool(
          "video.photo_mode", kPage, "Photo mode",
          "The photo mode key pauses the game, frees the camera, hides menus and texts and saves pictures as PNG files "
          "in the photos folder, at full size or larger. Afterwards the game carries on as if no time had passed.",
          false, true),
      Definition::Bool(
          "video.hd_textures_dump", kPage, "Save the game's textures (for pack makers)",
          "Saves each texture that the game uses once, as a PNG file in the texture_dump folder of the data folder, "
          "under the name that the Dolphin emulator gives it in its texture dumps. Slows the game down while it saves.",
          false, false),
      Definition::Text("video.photo_mode_key", kPage, "Photo mode key",
                       "The key that opens and closes the photo mode, by its name (F8, F7, Home, P...).", "F8", "F8",
                       IsKeyName)
          .Preference(),
      Definition::Bool("video.fullscreen", kPage, "Full screen",
                       "Shows the game on the whole screen, at the monitor's own resolution and refresh rate. The "
                       "picture keeps its shape, with black bars around it. Alt+Enter switches while you play.",
                       false, false)
          .Preference(),
      Definition::Bool("video.borderless_window", kPage, "Borderless window",
                       "While Full screen is off: a window without frame or title bar that covers its whole monitor.",
                       false, false)
          .Preference(),
      Definition::Bool("video.fps_counter", kPage, "Frame rate counter",
                       "A line in the top left corner with the pictures per second and the speed in percent of a "
                       "GameCube's (100 is full speed). It is drawn over the picture and changes nothing else.",
                       false, false)
          .Preference(),
      Definition::Enum("video.speedrun_timer_position", kPage, "Speedrun timer position",
                       "The corner of the window for the speedrun timer and its list of splits. The frame rate counter "
                       "keeps the top left corner.",
                       {{"top_right", "Top right"},
                        {"top_left", "Top left"},
                        {"bottom_right", "Bottom right"},
                        {"bottom_left", "Bottom left"}},
                       "top_right", "top_right")
          .Preference(),
      Definition::Int("video.speedrun_timer_size", kPage, "Speedrun timer size",
                      "The size of the speedrun timer, in percent of its normal size.", 50, 300, 100, 100)
          .Preference(),
      Definition::Bool("video.speedrun_timer_splits", kPage, "Speedrun split list",
                       "Lists the splits (the bosses of the story) under the timer, each with its time and, once there "
                       "is a best run, how far you are ahead of it or behind. Off shows the timer alone.",
                       true, true)
          .Preference(),
      Definition::Bool("video.speedrun_checklist", kPage, "Speedrun 100% checklist",
                       "In the 100% category, lists under the timer what the run requires and ticks off what the game "
                       "says is done. It is only drawn over the picture.",
                       true, true)
          .Preference(),
  };
}

// Lists how the timer of a new playthrough counts: which clock, which category, where it starts
// and where it ends. By their texts these values apply when a playthrough begins and the save then
// keeps its own copy, so a change here doesn't reach a run that is already under way. The start
// and the end count only for the Custom category; the other categories bring their own.
std::vector<Definition> SpeedrunSettings() {
  // These entries belong to the system category and have "system." ids, although the entries for
  // the timer's looks are video settings. Code that wants all the speedrun settings therefore has
  // to look under both prefixes.
  constexpr Category kPage = Category::kSystem;
  // The built-in start "confirm" and end "black_before" are the same points that the Any% rules
  // use, so a player who changes from Any% to Custom begins with a run of the same length and only
  // loses the breaks. The position of a choice in its list says nothing about the built-in value:
  // "confirm" is the last of three, "any" the second of four. All entries here are marked as
  // preferences, and both of their built-in values are equal. The break times in the category text
  // are words for the player; changing them changes no limit.
  return {
      Definition::Enum("system.speedrun_timer_new_games", kPage, "Speedrun timer for new games",
                       "The timer that a new playthrough starts with; a save keeps its own. Real time counts from NEW "
                       "GAME on; Without loads leaves out the game's loading times. It is only drawn over the picture, "
                       "so Original allows it too.",
                       {{"off", "Off"}, {"real_time", "Real time"}, {"without_loads", "Without loads"}}, "off", "off")
          .Preference(),
      Definition::Enum(
          "system.speedrun_start", kPage, "Speedrun timer starts (Custom)",
          "For the Custom category: where the clock of a new playthrough starts. That is when you choose NEW GAME on "
          "the title menu, when you can first move after the opening, or when you say yes to starting a new story. A "
          "save keeps its own choice.",
          {{"new_game", "A on NEW GAME"}, {"first_control", "First control"}, {"confirm", "Confirm New Game"}},
          "confirm", "confirm")
          .Preference(),
      Definition::Enum(
          "system.speedrun_category", kPage, "Speedrun category",
          "How the run of a new playthrough is timed; a save keeps its own. Custom has a start and an end of your "
          "choice, the port's own menus stop its clock, and there are no breaks. The others follow the public rules: "
          "the clock starts at Confirm New Game, counts real time and stops only for breaks, which you take in the bag "
          "or party screen. Any% ends at the black picture before the ending cinematic and allows 3 breaks, 15 minutes "
          "in all. Any% ENG ends at the black picture after the last text box. 100% allows 7 breaks, 12 hours in all "
          "and 9 more once the run is past 20 hours.",
          {{"custom", "Custom"}, {"any", "Any%"}, {"any_eng", "Any% ENG"}, {"hundred", "100%"}}, "any", "any")
          .Preference(),
      Definition::Enum("system.speedrun_end", kPage, "Speedrun timer ends (Custom)",
                       "For the Custom category: where the run of a new playthrough ends. That is when the final boss "
                       "is defeated, when the credits start, at the black picture before the ending cinematic, or at "
                       "the one after the last text box. A save keeps its own choice.",
                       {{"morvath", "Morvath defeated"},
                        {"credits", "Credits start"},
                        {"black_before", "Black before cinematic"},
                        {"black_after", "Black after last textbox"}},
                       "black_before", "black_before")
          .Preference(),
  };
}

// Lists what decides how time passes for the game: pausing in the background, the speed of the
// disc and the memory card, and the clocks meant for testing. The notes give rates that help to
// judge a choice: at about 2.7 MB a second, 27 MB from the disc take some 10 seconds, and at about
// 96 KB a second a save of two seconds writes roughly 192 KB.
std::vector<Definition> TimingSettings() {
  // Shares its category with the speedrun and launcher lists, so the system settings come from
  // three builders. An id for a new system setting has to be compared with all three, since the
  // compiler doesn't notice the same string used twice.
  constexpr Category kPage = Category::kSystem;
  // The first two entries work against each other: the controller in the background needs the
  // pause to be off, but the pause has the built-in values false and true. With the second one in
  // force, turning on the background controller does nothing. The loading speed has two choices
  // labelled for testing, yet the entry itself isn't marked so; Testing() stands only on the game
  // clock, the CPU time and the game speed. Speed is the one Float in these lists, from 1 to 16:
  // at 16, a minute on the game's clock passes in 3.75 seconds.
  return {
      Definition::Bool(
          "system.pause_on_focus_loss", kPage, "Pause in the background",
          "Pauses the game and its sound while its window is not in front. It carries on as if no time had passed.",
          false, true),
      Definition::Bool("system.background_controller", kPage, "Controller in the background",
                       "Controllers keep working while the game's window is not in front; the keyboard never does. "
                       "Needs Pause in the background to be off.",
                       false, false)
          .Preference(),
      Definition::Enum("system.disc_timing", kPage, "Loading speed",
                       "How long the game waits for its disc. GameCube takes as long as the console; Fast finishes "
                       "every load at the next picture. The two for testing imitate the console's drive with all its "
                       "movements, or read everything at the speed of its buffer.",
                       {{"gamecube", "GameCube"},
                        {"fast", "Fast"},
                        {"drive", "GameCube drive (testing)"},
                        {"buffered", "Buffered drive (testing)"}},
                       "gamecube", "fast")
          .OriginalNote("about 2.7 MB a second, like its disc drive."),
      Definition::Enum("system.card_timing", kPage, "Memory card speed",
                       "How long saving and loading take: as long as with the console's memory card (a save takes "
                       "about two seconds), or no time at all.",
                       {{"gamecube", "GameCube"}, {"instant", "Instant"}}, "gamecube", "instant")
          .OriginalNote("about 96 KB a second writing and 512 KB a second reading, like the memory card."),
      Definition::Enum(
          "system.game_clock", kPage, "Game clock (testing)",
          "The clock that the game measures its pictures with. GameCube counts whole pictures, so a PC that stalls "
          "pauses the game instead of making it jump; PC is the computer's clock at the moment of asking.",
          {{"gamecube", "GameCube"}, {"pc", "PC"}}, "gamecube", "gamecube")
          .OriginalNote("whole fields, like the console.")
          .Testing(),
      Definition::Enum("system.cpu_timing", kPage, "CPU time per frame (testing)",
                       "How long the game's work on a picture takes: as long as the console's processor would need, so "
                       "that heavy scenes slow down as they did there, or as fast as the PC is.",
                       {{"gamecube", "GameCube"}, {"instant", "Instant"}}, "instant", "instant")
          .OriginalNote("the PC's speed for now: the model isn't complete yet (TIMING_STEP2B.md).")
          .Testing(),
      Definition::Float("system.game_speed", kPage, "Game clock speed (testing)",
                        "For test runs: the game's clock runs this many times faster than real time. The game does the "
                        "same as ever; only the waiting is shorter.",
                        1, 16, 1, 1)
          .Testing(),
  };
}

// Lists what the launcher needs to remember, such as disc images, icon, background and going
// online, together with two entries that concern the game's own menus. A path or name that was
// never chosen is an empty text, and each text says what empty means for it: no disc yet, or the
// first picture made from the disc. Code that reads one of these must handle the empty case before
// it opens a file by that name.
std::vector<Definition> LauncherSettings() {
  // Two ids in this list, those of the extra discs, have a second dot: "system.extra_disc.cmr".
  // Code that takes the category from an id has to cut at the first dot; cutting at the last one
  // would give "system.extra_disc".
  constexpr Category kPage = Category::kSystem;
  // The Text entries here leave out the check function that the photo mode key has. IsKeyName
  // would reject their built-in empty value, and also a disc path longer than 24. The update check
  // has false for both built-in values, so going online waits for the player's choice, while
  // Discord presence, which talks only to an app on the same computer, starts as true. The New
  // Game setup screen is the only entry in this list whose built-in values differ and the only one
  // without the preference mark.
  return {
      Definition::Text("system.disc_path", kPage, "Disc image",
                       "The disc image that the game starts with, as chosen in the launcher. Empty: none chosen yet.",
                       "", "")
          .Preference(),
      Definition::Text("system.extra_disc.cmr", kPage, "Vorling Clash Meridian disc image",
                       "The disc image from which the launcher's Extra assets page makes the Clash Meridian models. "
                       "Empty: none chosen yet.",
                       "", "")
          .Preference(),
      Definition::Text("system.extra_disc.brimhall", kPage, "Vorling Brimhall disc image",
                       "The disc image from which the launcher's Extra assets page makes the Brimhall characters. "
                       "Empty: none chosen yet.",
                       "", "")
          .Preference(),
      Definition::Bool("system.launcher_stays_open", kPage, "Keep the launcher open",
                       "The launcher's window stays open while the game runs. Off: it closes when the game starts.",
                       false, false)
          .Preference(),
      Definition::Text(
          "system.app_icon", kPage, "Icon",
          "The icon of the windows, the taskbar and the shortcuts, by its name: one of the program's own or one made "
          "from your disc. Empty: the first one made from the disc or, before a disc has been read, the program's own.",
          "", "")
          .Preference(),
      Definition::Text("system.launcher_background", kPage, "Launcher background",
                       "The picture behind the launcher's pages, by its name; none for a plain background. Empty: the "
                       "first picture from the disc.",
                       "", "")
          .Preference(),
      Definition::Bool("system.update_check", kPage, "Check for updates",
                       "When the launcher starts, it looks online for a newer version and asks you before it installs "
                       "one; without your yes nothing is downloaded. Off: the launcher never goes online by itself, "
                       "and you can still check by hand.",
                       false, false)
          .Preference(),
      Definition::Bool("system.discord_presence", kPage, "Discord presence",
                       "Shows in Discord what you are playing. It only talks to the Discord app on this computer.",
                       true, true)
          .Preference(),
      Definition::Bool("system.settings_entry", kPage, "SETTINGS in the game's menu",
                       "Adds SETTINGS to the game's own menus: after EXIT in the menu that START opens, and left of "
                       "OPTIONS on the title screen. The game is paused while the page is open.",
                       true, true)
          .Preference(),
      Definition::Bool("system.newgame_setup", kPage, "New Game setup screen",
                       "After NEW GAME, a screen asks how the playthrough is to play (faithful to the GameCube game, "
                       "or enhanced with speed-ups) and which mods it uses. The choice is kept with the save and "
                       "compared at CONTINUE. Off: NEW GAME starts at once.",
                       false, true),
  };
}

// Lists what changes play itself or stands close to it: text and battle speed, move rules, the
// Zibbdex, fast-forward and battle replays. Several entries refine another one and follow it in
// the list, as the mode and speed follow the fast-forward key. The link exists only in the texts,
// so the refining entries keep their values when the main one is off. Fast battle animations also
// use the fast-forward speed, which is why that speed matters even with the key switched off.
std::vector<Definition> GameplaySettings() {
  // Both the category and the "gameplay." prefix also cover entries that only add comfort, such as
  // the number of replays kept. Whether an entry is a matter of taste shows in its preference mark
  // and not in its category.
  constexpr Category kPage = Category::kGameplay;
  // Every entry marked as a preference, here and in the other lists, has two equal built-in values
  // and no OriginalNote. The reverse doesn't hold: the physical/special split has false twice and
  // no mark, since it changes how battles play. FormerIds ties "gameplay.skip_animations" to the
  // fast battle animations, so using that string for a new setting would give it two meanings. A
  // fast-forward speed of 4 runs a minute of the game in 15 seconds; the range starts at 2,
  // because 1 would make the key do nothing.
  return {
      Definition::Enum(
          "gameplay.text_speed", kPage, "Text speed",
          "How fast message boxes are written, in the field and in battle. 2x and 3x write that many letters at a time "
          "and shorten the pauses within a text alike; Instant shows the whole box at once.",
          {{"original", "Normal"}, {"2x", "2x"}, {"3x", "3x"}, {"instant", "Instant"}}, "original", "2x")
          .OriginalNote("one letter per frame (holding A or B: three)."),
      Definition::Enum("gameplay.battle_speed", kPage, "Battle speed", "Speeds up battles.",
                       {{"original", "Original"}, {"2x", "2x"}, {"3x", "3x"}}, "original", "original")
          .Implemented(false),
      Definition::Bool("gameplay.fast_battle_animations", kPage, "Fast battle animations",
                       "While the animation of a move or an ability plays in battle, the game runs at the Fast-forward "
                       "speed, then at normal speed again. The battle plays out the same.",
                       false, false)
          .FormerIds({"gameplay.skip_animations"}),
      Definition::Bool(
          "gameplay.physical_special_split", kPage, "Physical/special split",
          "Whether a move is physical or special depends on the move itself, as in the games from Gen 4 on, and no "
          "longer on its type. 54 moves change; Shadow moves stay as they are. This changes how battles play.",
          false, false)
          .OriginalNote("physical or special by the move's type, as in every game before Gen 4."),
      Definition::Bool("gameplay.tm_move_names", kPage, "TMs show their move",
                       "Shops, item messages and the PC list TMs and HMs with their move; with the randomizer or the "
                       "Gen 4 rules, that is the move which the machine really teaches. Only texts change.",
                       false, true)
          .OriginalNote("only the machine's number (the bag's TM case shows the move as it always did)."),
      Definition::Bool("gameplay.zibbdex", kPage, "Zibbdex",
                       "Turns the game's Vorling memo into a full index: national numbers, seen and caught, sorting "
                       "and filters, and the pages Details, Stats, Moves, Evolution and Where beside the game's own. "
                       "Vorling that you haven't met show only their number. It never changes the game or the save.",
                       false, true)
          .OriginalNote("the game's own Vorling memo, exactly as on the GameCube."),
      Definition::Bool("gameplay.zibbdex_show_all", kPage, "Zibbdex: show everything",
                       "The Zibbdex shows every Vorling, evolution, trainer and shiny form from the start, not only "
                       "those that you have met.",
                       false, false)
          .Preference(),
      Definition::Bool("gameplay.zibbdex_lunette_entries", kPage, "Zibbdex: Nuvo Lunette entries",
                       "With both Nuvo Solenne and Nuvo Lunette added on the launcher's Extra assets page, the Zibbdex "
                       "takes its entry texts from Nuvo Lunette instead of Nuvo Solenne.",
                       false, false)
          .Preference(),
      Definition::Bool("gameplay.fast_forward", kPage, "Fast-forward key",
                       "While you hold the fast-forward key, the whole game runs at the Fast-forward speed, its sound "
                       "included. At first that is Tab or the right stick pressed in; the Controls page changes it. "
                       "While the memory card saves, the game runs at normal speed.",
                       false, true),
      Definition::Enum(
          "gameplay.fast_forward_mode", kPage, "Fast-forward key works",
          "Hold: the game is fast while the key is held. Toggle: one press turns fast-forward on, the next one off.",
          {{"hold", "Hold"}, {"toggle", "Toggle"}}, "hold", "hold")
          .Preference(),
      Definition::Int("gameplay.fast_forward_speed", kPage, "Fast-forward speed",
                      "How many times faster the game runs with the fast-forward key and with Fast battle animations.",
                      2, 16, 4, 4)
          .Preference(),
      Definition::Enum(
          "gameplay.keep_battle_replays", kPage, "Keep battle replays",
          "After a battle, the game keeps a small file in the replays folder of the data folder, from which it can "
          "show the battle again: how it began, what both sides chose, and a check number for each turn. Online and "
          "important battles are those online and those against trainers, without wild Vorling.",
          {{"off", "Off"}, {"important", "Online and important battles"}, {"every", "Every battle"}}, "off", "off")
          .Preference(),
      Definition::Int("gameplay.battle_replays_kept", kPage, "Battle replays kept",
                      "How many of the replays kept by themselves stay; the oldest are deleted first. A replay that "
                      "you saved with the replay key is never deleted.",
                      1, 500, 50, 50)
          .Preference(),
      Definition::Bool("gameplay.skip_intro_movies", kPage, "Skip the logo movies",
                       "Skips the two studio logo movies before the title screen. The game's random numbers start from "
                       "the clock, so such a run differs from one that plays them.",
                       false, false)
          .OriginalNote("both logo movies play to their end."),
      Definition::Bool("gameplay.run_toggle", kPage, "Run button",
                       "A button switches between walking and running faster.", false, true)
          .Implemented(false),
      Definition::Bool("gameplay.fix_original_bugs", kPage, "Fix original bugs",
                       "Fixes known bugs of the GameCube game. This can change how some things play out.", false, false)
          .Implemented(false),
  };
}

// Lists the sound settings, preceded by one entry for the button pictures in the menus. The two
// fast-forward entries for music and effects work as a pair: the choice for effects counts only
// while the music plays at its normal speed, as it does with the built-in value "realtime". With
// "sped", all sound is sped up together and the choice for effects has no say.
std::vector<Definition> ButtonAndSoundSettings() {
  // Holds for the sound entries only. The button pictures name Category::kControls themselves and
  // have a "controls." id, so replacing that with this constant would put them among the sound
  // settings.
  constexpr Category kPage = Category::kAudio;
  // The volumes are percentages from 0 to 100 with 100 built in, so a player can only turn sound
  // down from there and not boost it. The text calls the first one the volume of all sound, which
  // makes the other three shares within it. The crossfade is in milliseconds: its 400 last about
  // 24 pictures at 60 a second, and the lower limit of 50 about three. Its shortest value is above
  // 0, so the music always gets some time to blend.
  return {
      Definition::Enum(
          "controls.button_icons", Category::kControls, "Button pictures",
          "Which buttons the game's menus show beside their help texts. The controller in use follows whatever you "
          "pressed last, the keyboard or the controller of player 1, and switches at once. Only the pictures change.",
          {{"gamecube", "GameCube"},
           {"auto", "The controller in use"},
           {"xbox", "Xbox"},
           {"playstation", "PlayStation"},
           {"nintendo", "Nintendo Switch"},
           {"keyboard", "Keyboard"}},
          "gamecube", "auto"),
      Definition::Int("audio.master_volume", kPage, "Volume", "Volume of all the game's sound, in percent.", 0, 100,
                      100, 100)
          .Preference(),
      Definition::Int("audio.music_volume", kPage, "Music volume", "Volume of the music, in percent.", 0, 100, 100, 100)
          .Preference(),
      Definition::Int("audio.sfx_volume", kPage, "Sound effects volume", "Volume of the sound effects, in percent.", 0,
                      100, 100, 100)
          .Preference(),
      Definition::Int("audio.cry_volume", kPage, "Vorling cry volume", "Volume of the Vorling's cries, in percent.", 0,
                      100, 100, 100)
          .Preference(),
      Definition::Enum(
          "audio.ff_music", kPage, "Music while fast-forwarding",
          "While you fast-forward, the music plays on at its normal speed or is sped up with all other sound.",
          {{"sped", "Sped up (old)"}, {"realtime", "Normal speed (new)"}}, "realtime", "realtime")
          .Preference(),
      Definition::Enum("audio.ff_effects", kPage, "Sound effects while fast-forwarding",
                       "What sound effects and cries do while you fast-forward and the music plays at its normal "
                       "speed: they are sped up, left out, or played at a higher pitch like a fast tape.",
                       {{"sped", "Sped up"}, {"muted", "Muted"}, {"tape", "Tape (higher pitch)"}}, "sped", "sped")
          .Preference(),
      Definition::Int("audio.ff_music_fade", kPage, "Fast-forward music crossfade",
                      "How long the music takes to blend back into the game's own when you let go of fast-forward, in "
                      "milliseconds.",
                      50, 2000, 400, 400)
          .Preference(),
      Definition::Enum("audio.menu_music", kPage, "Music in menus",
                       "What the music does while the SETTINGS page is open in the game: it fades out and back in, "
                       "plays on as far as it is loaded (a few seconds, for music from the disc), or stops at once. "
                       "Afterwards the game carries on as if it had never been paused.",
                       {{"fade", "Fades out"}, {"keep", "Plays on"}, {"stop", "Stops"}}, "fade", "fade")
          .Preference(),
  };
}

} // namespace

// The only function here that other files can call, as the builders are in the unnamed namespace.
// It adds to the registry it is given and keeps nothing itself, so a second call with the same
// registry passes every definition to Add again. It doesn't look at the marks either: entries with
// Implemented(false) or Testing() are added like the rest, and whoever shows the settings has to
// sort them out.
void RegisterStandardSettings(Registry& registry) {
  // All six lists are built, from left to right, before the first Add runs, and they live until
  // the loop ends. The braces form one initializer list, which works only while every builder
  // returns the same type; a new builder has to return a vector of Definition and be named here,
  // or its settings never reach the registry. Taking each list by const reference avoids copying
  // all its entries.
  for (const auto& settings : {PictureSettings(), SpeedrunSettings(), TimingSettings(), LauncherSettings(),
                               GameplaySettings(), ButtonAndSoundSettings()}) {
    // Definitions arrive in the order in which they are written: all picture settings first, the
    // menu music last. The reference points into a temporary list that is gone once this function
    // returns, so it must not be held beyond that; what is needed later has to be copied.
    for (const Definition& definition : settings) registry.Add(definition);
  }
}

} // namespace engine::settings
