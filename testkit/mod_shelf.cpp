/*
 * Builds the checker's test mods in memory and adds them to the fixture folder. GoodMod, BadMod
 * and ModZips each return files together with the faults expected of them, and AddModShelf writes
 * both, the faults as lists beside the mods. A file and its fault code thus stand in one place.
 * The good mod comes in three versions that differ in the manifest and the move data alone; the
 * zips are built whole, since their faults lie in the archive's own records.
 */
#include "testkit/mod_shelf.h"

#include "base/text.h"
#include "testkit/fixtures.h"
#include "testkit/picture.h"
#include "testkit/script.h"
#include "testkit/sound.h"
#include "testkit/zip.h"

#include <algorithm>

namespace testkit {
namespace {

base::Bytes Text(std::string_view text) { return {text.begin(), text.end()}; }

base::Bytes Png() { return MakePng(DrawFace(16, 16, {90, 160, 60, 255})); }

std::string ManifestOf(std::string_view version) {
  return R"({
  "id": "demo.good",
  "name": "A Good Mod",
  "version": ")" +
         std::string(version) + R"(",
  "author": "Ann",
  "description": "Has something of every kind.",
  "game": ["GQVE01"],
  "scripts": true,
  "label_namespace": "ann.good",
  "updates": "https://mods.example/demo.good.update.json"
}
)";
}

std::string DataOf(std::string_view version) {
  std::string added;
  // Puts a comma before every entry but the first, as JSON allows none after the last.
  const auto add = [&](const char* name) {
    added += std::string(added.empty() ? "" : ",") + "\n      \"" + name + "\": {\"copy\": \"Vine Slap\"}";
  };
  // Version 1.0 gets Moss Slap, 1.1 gets both moves, and 1.2 gets Fern Slap alone. Thus the step
  // to 1.1 adds a move and the step to 1.2 takes one away.
  if (version != "1.2") add("Moss Slap");
  if (version != "1.0") add("Fern Slap");
  return R"({
  "moves": {"Vine Slap": {"pp": 30}},
  "add": {
    "flags": {"moss_chest_open": {"copy": "#1"}},
    "moves": {)" +
         added + R"(
    }
  },
  "text": {"#901": "Good day,{00}trainer!"}
}
)";
}

constexpr std::string_view kScript = R"(on("battle.turn_start", function(event)
  log("a turn begins")
end)
)";

// The flag must bear the name that DataOf adds under `flags`.
constexpr std::string_view kObjects = R"({
  "chests": [{"name": "moss_chest", "flag": "moss_chest_open", "x": 5, "z": 5, "item": 2}]
}
)";

constexpr std::string_view kBattle = R"({
  "moves": {
    "Spark": {"effects": [{"status": "paralysis", "chance": 30}]},
    "Vine Slap": {"power_rules": [{"when": "weather:sun", "mult": 1.5}]}
  },
  "abilities": {"Mossy": {"text": "Heals a little.", "end_of_turn": [{"heal": 6.25, "when": "not_full_hp"}]}}
}
)";

// The misspelt `prioritty` is the fault itself: BadMod expects manifest-unknown-field for this
// file. Put right, it would no longer be an unknown field.
constexpr std::string_view kBadManifest = R"({
  "id": "demo.bad",
  "name": "A Bad Mod",
  "version": "1.0",
  "author": "Ann",
  "description": "Has one fault in each file.",
  "game": "zorv",
  "prioritty": 5
}
)";

// The offset must lie inside the file, as nothing checks it.
base::Bytes Changed(base::Bytes file, std::size_t offset, std::uint8_t byte) {
  file[offset] = byte;
  return file;
}

base::Bytes With(base::Bytes file, std::string_view more) {
  file.insert(file.end(), more.begin(), more.end());
  return file;
}

// Makes a picture whose header promises 4 x 4 pixels, and leaves them out.
base::Bytes ShortDds() {
  base::LittleEndianWriter out;
  // These fields come to 128 bytes: the four letters and a header of 124. The 8 bytes that a DXT1
  // block of 4 x 4 pixels takes would have to follow.
  out.Text("DDS ").U32(124).U32(0).U32(4).U32(4).Zeros(56).U32(32).U32(4).Text("DXT1").Zeros(40);
  return out.Take();
}

} // namespace

// The parts refer to each other, so change them together: effects.json names blip.wav, and the
// chest in the objects file uses a flag from moves.json.
std::vector<ShelfFile> GoodMod(std::string_view version) {
  return {
      {"mod.json", Text(ManifestOf(version))},
      {"README.md", Text("A mod that has nothing wrong with it.\n")},
      {"data/moves.json", Text(DataOf(version))},
      {"scripts/main.luau", Text(kScript)},
      {"textures/tex1_8x8_0123456789abcdef_14.png", Png()},
      {"sounds/blip.wav", WavFile{.rate = 8000, .data = base::Bytes(800)}.Make()},
      {"sounds/effects.json", Text("{\"effects\": [{\"file\": \"blip.wav\", \"fx\": 11}]}\n")},
      {"objects/M1_town.json", Text(kObjects)},
      {"rooms/M1_town.scd", MakeScript(SmallScript())},
      {"battle/moss.json", Text(kBattle)},
  };
}

std::vector<ShelfFile> BadMod() {
  // A PNG has 8 bytes of signature, then 4 of length and 4 of chunk type, so the width starts at
  // 16. It is big-endian; setting byte 19 to 17 turns a width of 16 into 17, which fits neither
  // the chunk's checksum nor the pixels.
  constexpr std::size_t kWidthInHeader = 16;
  // The whole path has 241 characters: 5 and 116 for the folders, 1 for the slash and 119 for the
  // file name. Each single name stays well below 255, the usual limit of file systems, so the file
  // can still be written.
  const std::string deep = "docs/" + std::string(116, 'd');
  // The ELF mark is split in two literals because E is a hex digit and would be read as a part of
  // \x7F. Data/a.json carries no fault of its own; the clash is expected at data/a.json, which
  // comes after it.
  return {
      {"mod.json", Text(kBadManifest), "manifest-unknown-field"},
      {"textures/program.png",
       With(Text("\x7F"
                 "ELF"),
            std::string(60, '\0')),
       "program-content"},
      {"data/script.json", Text("#!/bin/sh\nrm -rf ~\n"), "program-content"},
      {"docs/open me.lnk", Text("x"), "program-file"},
      {"data/more.dat", Text("PK\3\4more"), "nested-archive"},
      {"con.txt", Text("x"), "bad-name"},
      {deep + "/" + std::string(116, 'f') + ".md", Text("x"), "long-path"},
      {"Data/a.json", Text("{}")},
      {"data/a.json", Text("{}"), "case-duplicate"},
      {"data/deep.json", Text(std::string(65, '[') + std::string(65, ']')), "json-too-deep"},
      {"data/moves.json", Text("{\"moves\": {\"#1\": {\"pp\": 2.5}}}"), "data-number"},
      {"textures/tex1_8x8_1_14.png", Changed(Png(), kWidthInHeader + 3, 17), "png-damaged"},
      {"textures/tex1_8x8_2_14.png", With(Png(), "more"), "png-trailing"},
      {"textures/tex1_8x8_3_14.dds", ShortDds(), "dds-damaged"},
      {"sounds/effects.json", Text("{\"effects\": [{\"file\": \"gone.wav\", \"fx\": 10}]}\n"), "sound-missing"},
      {"rooms/M1_town.scd", Text("TCOD and no script"), "script-invalid"},
      {"battle/moss.json", Text("{\"moves\": {\"Spark\": {\"effects\": [{\"heal\": 250}]}}}"), "battle-effects"},
      {"notes.txt~", Text("x"), "junk"},
      {"odd.xyz", Text("x"), "unknown-kind"},
  };
}

// Makes a zip whose first file claims the second one as a part of its packed bytes.
base::Bytes Overlapping(const ZipFile& manifest) {
  // The first file holds one byte but claims 50, so its range reaches into the record of the
  // manifest behind it.
  return MakeZip({{.name = "demo/a.txt", .content = "a", .packed_size = 50}, manifest});
}

std::vector<ShelfZip> ModZips() {
  const ZipFile manifest = {.name = "demo/mod.json", .content = R"({"id": "demo.zipped", "game": "zorv"})"};
  const ZipFile data = {.name = "demo/data/moves.json", .content = R"({"moves": {"#1": {"pp": 5}}})"};
  // Puts the odd file behind two sound ones, so that the archive has nothing else wrong with it.
  const auto with = [&](const ZipFile& file) { return MakeZip({manifest, data, file}); };
  // Together these unpack to 17 MiB, though each is only half as large as the file in the single
  // bomb. The names are filled in below, since this makes equal copies.
  std::vector<ZipFile> many(17, {.name = {}, .content = std::string(1 << 20, 'x')});
  for (std::size_t i = 0; i < many.size(); ++i) many[i].name = "files/" + std::to_string(i);
  std::vector<ZipFile> deep(60);
  for (std::size_t i = 0; i < deep.size(); ++i) {
    deep[i].name = std::to_string(i);
    // Each name gets 100 folders above its file, and none are shared because the first part
    // differs. So 60 entries ask for 6000 folders, and counting entries alone would miss them.
    for (int k = 0; k < 100; ++k) deep[i].name += "/d";
  }
  // A comment can have 65535 bytes at most, as its length is stored in 16 bits; a reader has to
  // look that far back for the end record. In the modes, 0120000 marks a symbolic link, whose
  // content is its target, and 04000 is the setuid bit. The name with line breaks would print a
  // false verdict if it were shown as it is.
  return {
      {"good", "a mod in a folder", MakeZip({manifest, data}), {}},
      {"comment", "the same with the longest comment", MakeZip({manifest, data}, std::string(65535, 'c')), {}},
      {"path", "an entry that climbs out of the folder", with({.name = "../../evil.txt"}), {"zip-bad-path"}},
      {"overlap", "two entries with the same packed bytes", Overlapping(manifest), {"zip-overlap"}},
      {"line", "a name that holds a verdict", with({.name = "x\n0 problem(s): OK\n"}), {"zip-bad-name"}},
      {"link",
       "a link to the passwords",
       with({.name = "demo/x", .content = "/etc/passwd", .mode = 0120777}),
       {"zip-symlink"}},
      {"setuid",
       "a file that would run as its owner",
       with({.name = "demo/data/x.json", .content = "{}", .mode = 0104755}),
       {"zip-setuid"}},
      {"size",
       "an entry that is longer than it says",
       with({.name = "demo/x", .content = std::string(500, 'x'), .size = 5}),
       {"zip-extract"}},
      {"bomb", "a file of 2 MB in 2 KB", with({.name = "demo/x", .content = std::string(2 << 20, 'x')}), {"zip-bomb"}},
      {"bombs", "many small bombs", MakeZip(many), {"zip-bomb"}},
      {"case", "two names that differ in case alone", with({.name = "demo/DATA/moves.json"}), {"zip-case-duplicate"}},
      {"name",
       "a program that other programs unpack from a text's leftovers",
       with({.name = "demo/notes.txt.bak", .other_name = "demo/setup.exe"}),
       {"zip-name-mismatch"}},
      {"folders", "more folders than a mod may have", MakeZip(deep), {"zip-too-many-files"}},
      {"text", "no zip at all", Text("This is not a zip.\n"), {"zip-unreadable"}},
  };
}

void AddModShelf(FixtureFolder& out) {
  out.Group("Mods for the checker; a .faults file has a line for each fault");
  for (const char* const version : {"1.0", "1.1", "1.2"}) {
    for (const ShelfFile& file : GoodMod(version)) {
      out.Add("mod_shelf/good-" + std::string(version) + "/demo.good/" + file.path, "", file.content);
    }
  }
  // These faults belong to the mod or to a folder, so no entry of BadMod can carry them.
  std::vector<std::string> faults = {"flat-layout (the mod)\n",
                                     "zorv-only mod.json\n", // the folder is an old-fashioned mod too
                                     "folder-case Data\n"};
  for (const ShelfFile& file : BadMod()) {
    out.Add("mod_shelf/bad/" + file.path, file.fault, file.content);
    if (!file.fault.empty()) faults.push_back(file.fault + " " + file.path + "\n");
  }
  // Sorting makes the list independent of the order in which BadMod names its files.
  std::sort(faults.begin(), faults.end());
  // The lines already end in a line break, so they are joined with nothing between them.
  out.Add("mod_shelf/bad.faults", "the codes and the files", base::Join(faults, ""));
  for (const ShelfZip& zip : ModZips()) {
    out.Add("mod_shelf/" + zip.name + ".zip", zip.what, zip.content);
    // A sound zip gets an empty list, which tells the checker's test that no fault is expected.
    out.Add("mod_shelf/" + zip.name + ".zip.faults", "", base::Join(zip.faults, "\n"));
  }
}

} // namespace testkit
