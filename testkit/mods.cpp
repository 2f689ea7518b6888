/*
 * Makes the files of a player's mod folder in memory and adds them to the fixtures. Each mod is a
 * manifest followed by the files it brings, and the list in "mods.ini" switches mods on or off by
 * id. The mods refer to each other by id and version, so a change to one can alter what another is
 * an example of. AddMods writes these files first and then a second set under a folder of its own.
 */
#include "testkit/mods.h"

#include "testkit/fixtures.h"
#include "testkit/noise.h"
#include "testkit/picture.h"

namespace testkit {
namespace {

// The length comes from the view, so zero bytes within the text are kept, as the packed mod needs.
base::Bytes Text(std::string_view text) { return {text.begin(), text.end()}; }

// Makes a "mod.json" with the id, the name and the further `members`.
PlayerFile Manifest(const std::string& id, const std::string& name, std::string what, const std::string& members = "",
                    const std::string& folder = "") {
  // `members` is pasted in after the game's name, so it must start with a comma. Nothing is
  // escaped: a quote in the id or name would break the JSON.
  const std::string text = R"({"id": ")" + id + R"(", "name": ")" + name + R"(", "game": "zorv")" + members + "}\n";
  // The folder is named after the id unless one is given. The two mods called "twice" need that,
  // as they share an id but not a path.
  return {"mods/" + (folder.empty() ? id : folder) + "/mod.json", std::move(what), Text(text)};
}

constexpr std::string_view kScript = R"(on("battle.damage", function(event) return event.damage + 1 end)
)";

constexpr std::string_view kSpecies = R"({
  "add": {"species": {"Big Moss": {"copy": "#1", "text": {"name": "BIG MOSS"}}}},
  "text": {"#901": "Good day, dear{00}trainer!"}
}
)";

constexpr std::string_view kObjects = R"({
  "people": [{"name": "keeper", "model": 1, "x": 10, "z": -20}]
}
)";

// The line "scripted is on" has no equals sign and is the one that can't be read. "gone" names a
// mod that PlayerMods doesn't make, and "twice" is the id of two. The second profile keeps a mod
// on while turning its scripts off.
constexpr std::string_view kList = R"(profile = main

[profile main]
banner = on
by-number = on
by-name = on
needs-newer = on
needs-gone = on
rival = on
patch = on
for-brimhall = on
tables = on
species = on
people = on
scripted = on
scripted is on
twice = on
gone = on
unused = off

[profile calm]
banner = on
scripted = on, scripts off
)";

} // namespace

// The entries lean on each other: the banner is at version 1.5, so a mod that asks for 2 or more
// isn't satisfied, and "patch" depends on "unused", which the main profile turns off. Files after
// a manifest mostly have an empty description because the manifest's covers them. The packed mod
// is 22 bytes, the end record of a zip archive without entries.
std::vector<PlayerFile> PlayerMods() {
  return {
      {"mods.ini", "the mod list, with two profiles and a line that can't be read", Text(kList)},

      Manifest("banner", "New Banner", "replaces a disc file and adds one", R"(, "version": "1.5")"),
      {"mods/banner/files/Opening.bnr", "", Noise(300, 11)},
      {"mods/banner/files/extra/new.bin", "", Noise(100, 12)},

      Manifest("by-number", "By Number", "replaces the fourth entry of an archive"),
      {"mods/by-number/fsys/common.fsys/#3.bin", "", Noise(150, 13)},

      Manifest("by-name", "By Name", "replaces the same entry, a longer one, and one whose name is not enough"),
      {"mods/by-name/fsys/common.fsys/twin_two.bin", "", Noise(160, 14)},
      {"mods/by-name/fsys/common.fsys/empty", "", Noise(20, 15)},
      {"mods/by-name/fsys/common.fsys/twin", "", Noise(30, 16)},

      Manifest("needs-newer", "Needs Newer", "needs a newer version of the banner", R"(, "requires": "banner >= 2")"),
      Manifest("needs-gone", "Needs Gone", "needs a mod that isn't there", R"(, "requires": "gone")"),
      Manifest("rival", "Rival", "can't be used with the banner", R"(, "conflicts": ["banner"])"),
      Manifest("patch", "Patch", "is only of use with a mod that is off", R"(, "only_with": ["unused"])"),
      Manifest("for-brimhall", "For Brimhall", "is for another game", R"(, "game": "brimhall")"),

      Manifest("tables", "Tables", "changes moves, differently for GQVE01"),
      {"mods/tables/data/moves.json", "", Text(R"({"moves": {"#1": {"pp": 5}}})")},
      {"mods/tables/games/GQVE01/data/moves.json", "", Text(R"({"moves": {"#1": {"pp": 40}, "#2": {"pp": 41}}})")},

      Manifest("species", "Big Moss", "adds a species and changes a text", R"(, "label_namespace": "ann.moss")"),
      {"mods/species/data/moss.json", "", Text(kSpecies)},

      Manifest("people", "People", "puts a person into a room"),
      {"mods/people/objects/M1_town.json", "", Text(kObjects)},

      Manifest("scripted", "Scripted", "runs a script", R"(, "scripts": true)"),
      {"mods/scripted/scripts/main.luau", "", Text(kScript)},

      Manifest("unused", "Unused", "is off"),
      {"mods/unused/files/opening.bnr", "", Noise(300, 17)},

      {"mods/broken/mod.json", "isn't valid JSON", Text(R"({"id": "broken", "name": "Broken)")},
      Manifest("twice", "Twice", "has the id of the next", "", "twice-a"),
      {"mods/twice-a/files/empty.bin", "", Text("a")},
      Manifest("twice", "Twice Again", "has the id of the one before", "", "twice-b"),
      {"mods/twice-b/files/empty.bin", "", Text("b")},
      {"mods/packed.zip", "a mod that was never unpacked", Text(std::string("PK\5\6") + std::string(18, '\0'))},

      {"textures/GQVE01/tex1_8x8_0123456789abcdef_14.png", "an HD texture",
       MakePng(DrawFace(16, 16, {200, 40, 40, 255}))},
  };
}

void AddMods(FixtureFolder& out) {
  out.Group("Mods");
  for (const PlayerFile& file : PlayerMods()) out.Add(file.name, file.what, file.content);
  out.Group("Mods with content of their own");
  // The prefix keeps this set apart from the first, whose names start with "mods" or "textures".
  for (const PlayerFile& file : ContentMods()) out.Add("content/" + file.name, file.what, file.content);
}

} // namespace testkit
