// Two mods that bring all that a mod can bring, and want some of the same.
#include "engine/formats/rudo.h"
#include "testkit/mods.h"
#include "testkit/noise.h"
#include "testkit/picture.h"
#include "testkit/script.h"
#include "testkit/sound.h"

namespace testkit {
namespace {

// The names tie the mod together. The paths of face, model and cry start at the mod's folder and
// must match files in ContentMods, "hidden_grove" is also the name of the room's files, and
// "grove_chest" is the flag of the chest in kGroveObjects.
constexpr std::string_view kGroveData = R"({
  "add": {
    "floors": { "hidden_grove": { "copy": "M1_lab" } },
    "flags": { "grove_chest": { "copy": "#1" } },
    "species": {
      "Grovekin": {
        "copy": "Fernling", "text": { "name": "GROVEKIN" },
        "face": "textures/faces/grovekin.png", "model": "models/grovekin.pkx", "cry": "sounds/grovekin.wav", "dex": "own"
      }
    },
    "moves": {
      "Leaf Storm": {
        "copy": "Vine Slap", "text": { "name": "LEAF STORM" },
        "animation_attack": "Vine Slap", "animation_damage": "Rock Toss", "animation_status": "none"
      },
      "Root Grip": { "copy": "Tackle", "text": { "name": "ROOT GRIP" }, "animation": "Vine Slap" }
    }
  }
}
)";

// "keeper" and "keeper_talk" must match the names in GroveScript, and the music must be a name
// from kGroveSongs.
constexpr std::string_view kGroveObjects = R"({
  "people": [{ "name": "keeper", "model": 1, "x": 10, "z": -20, "talk": "keeper_talk" }],
  "zones": [{ "name": "pond", "area": { "x": 0, "y": 0, "z": 30, "radius": 5 } }],
  "chests": [{ "name": "gift", "x": 5, "z": 5, "item": "Town Map", "flag": "grove_chest" }],
  "doors": [{ "name": "gate", "like": 0 }],
  "music": { "bgm": "grove" }
}
)";

// Adds a person to a room whose people the other mod replaces, which sets the two mods against
// each other.
constexpr std::string_view kTownObjects = R"({ "people": [{ "name": "visitor", "model": 1 }] }
)";

constexpr std::string_view kGroveTexts = R"({ "texts": { "900000": "Welcome to the grove.{00}Mind the moss." } }
)";

// These file names count from the sounds folder, unlike the paths in kGroveData.
constexpr std::string_view kGroveEffects = R"({ "effects": [{ "fx": 11, "file": "blip.wav", "volume": 0.5 }] }
)";

constexpr std::string_view kGroveSongs = R"({ "songs": [{ "name": "grove", "file": "grove.ogg", "volume": 90 }] }
)";

// The moves are those that kGroveData adds, by the same names. The ability is named only here.
constexpr std::string_view kGroveBattle = R"({
  "moves": {
    "Leaf Storm": { "effects": [{ "stat": "spa", "stages": -2, "target": "user" }] },
    "Root Grip": { "effects": [{ "status": "trap" }] }
  },
  "abilities": {
    "Moss Coat": { "text": "Heals a little every turn.", "end_of_turn": [{ "heal": 6 }] }
  }
}
)";

// The cry is a file of the mod, but the face is given as "#1", so the mod brings no picture.
constexpr std::string_view kHarbourData = R"({
  "add": {
    "species": {
      "Harbourkin": { "copy": "Tidewisp", "text": { "name": "HARBOURKIN" }, "cry": "sounds/harbourkin.wav", "face": "#1" }
    }
  }
}
)";

// Asks for the whole list of people in M1_town, where kTownObjects only adds one.
constexpr std::string_view kHarbourObjects = R"({ "replace_people": true, "people": [{ "name": "sailor", "model": 1 }] }
)";

// Names its effect by sample and bank where kGroveEffects uses a number; the mod's description
// calls it the same effect.
constexpr std::string_view kHarbourEffects = R"({ "effects": [{ "sample": 7, "bank": "menu", "file": "horn.wav" }] }
)";

// The keys are the names of the mods' folders, and both are on, so that their wishes meet.
constexpr std::string_view kList = R"(profile = main

[profile main]
grove = on
harbour = on
)";

// A tone that rises and fades.
base::Bytes Tone(double seconds, std::uint32_t rate) {
  base::LittleEndianWriter samples;
  // The number of samples: 5 seconds at 22050 Hz make 110250.
  const auto count = static_cast<std::uint32_t>(seconds * rate);
  for (std::uint32_t i = 0; i < count; ++i) {
    const std::uint32_t step = i * (200 + 400 * i / count) / rate * 2 + i * 900 / rate;
    // Falls in a straight line from 12000, with 6000 half-way. As i stays below count, the
    // difference doesn't drop below 1.
    const auto height = static_cast<std::uint16_t>(12000 - 12000ULL * i / count);
    // The parity of the step picks the sign, which gives a square wave. A negative sample is
    // stored in two's complement: -12000 becomes 53536.
    samples.U16(step % 2 == 0 ? height : static_cast<std::uint16_t>(-height));
  }
  return WavFile{.rate = rate, .data = samples.Take()}.Make();
}

// A model that has a model's header, and noise behind it.
base::Bytes Model() {
  base::Bytes model = Noise(2000, 31);
  // The first word repeats the size of the buffer, so the two have to change together.
  base::PutNumber<std::endian::big>(std::span(model), 0, std::uint32_t{2000});
  base::PutNumber<std::endian::big>(std::span(model), 26, std::uint16_t{12});
  return model;
}

// Starts the mod's song and lets its keeper talk.
base::Bytes GroveScript() {
  constexpr std::uint32_t kOwnRoom = 0x7C000000;
  Script script = SmallScript();
  // The song is loaded by a placeholder made from its name, which must be the one in kGroveSongs.
  // The load takes two words of code.
  const auto [load, song] = LoadInteger(Rudo_SongPlaceholder("grove"));
  script.code = {load, song, 0x08000000, 0x08000000};
  // The numbers are places in the code: main starts at the load, and keeper_talk at the last of
  // the four words. A change to the code above moves them.
  script.functions = {{"main", 0}, {"keeper_talk", 3}};
  // Ties the person to the room by the same name that kGroveObjects gives the keeper.
  script.people = {{kOwnRoom, Rudo_PersonPlaceholder("keeper")}};
  return MakeScript(script);
}

base::Bytes Text(std::string_view text) { return {text.begin(), text.end()}; }

} // namespace

// Gives each file its path, a description and its bytes. The list and the two mod.json files carry
// the descriptions; the other files leave theirs empty. A path has to agree with the names inside
// the JSON texts above.
std::vector<PlayerFile> ContentMods() {
  return {
      {"mods.ini", "the mod list", Text(kList)},
      {"mods/grove/mod.json",
       "brings a room with a keeper, a chest, a door, texts and a song, a species, two moves, and a sound effect",
       Text(R"({"id": "grove", "name": "The Hidden Grove", "game": "zorv", "label_namespace": "ann.grove"})")},
      {"mods/grove/data/grove.json", "", Text(kGroveData)},
      {"mods/grove/rooms/hidden_grove/#0.scd", "", GroveScript()},
      {"mods/grove/objects/hidden_grove.json", "", Text(kGroveObjects)},
      {"mods/grove/objects/M1_town.json", "", Text(kTownObjects)},
      {"mods/grove/texts/hidden_grove.json", "", Text(kGroveTexts)},
      {"mods/grove/sounds/effects.json", "", Text(kGroveEffects)},
      {"mods/grove/sounds/songs.json", "", Text(kGroveSongs)},
      {"mods/grove/sounds/blip.wav", "", Tone(0.02, 32000)},
      {"mods/grove/sounds/grove.ogg", "", SmallOgg()},
      {"mods/grove/sounds/grovekin.wav", "", Tone(5, 22050)},
      {"mods/grove/textures/faces/grovekin.png", "", MakePng(DrawFace(64, 64, {60, 160, 60, 255}))},
      {"mods/grove/models/grovekin.pkx", "", Model()},
      {"mods/grove/battle/grove.json", "", Text(kGroveBattle)},

      {"mods/harbour/mod.json", "wants the same sound effect and the people of the same room, and has a cry of its own",
       Text(R"({"id": "harbour", "name": "Harbour", "game": "zorv", "label_namespace": "ben.harbour"})")},
      {"mods/harbour/data/harbour.json", "", Text(kHarbourData)},
      {"mods/harbour/objects/M1_town.json", "", Text(kHarbourObjects)},
      {"mods/harbour/sounds/effects.json", "", Text(kHarbourEffects)},
      {"mods/harbour/sounds/horn.wav", "", Tone(0.03, 32000)},
      {"mods/harbour/sounds/harbourkin.wav", "", Tone(1, 32000)},
  };
}

} // namespace testkit
