// Plays a few moments of a made-up game with the scripts of the player's mods, and prints what came back.
#include "engine/mods/load.h"
#include "engine/script/host.h"

#include <cstdio>

using engine::script::Host;
using engine::script::Source;
using engine::script::Value;

namespace {

constexpr int kFrames = 3;

// Returns the files of the mods that were found, after printing what the loader had to say about
// them.
std::vector<engine::mods::ScriptFile> LoadScripts(const char* mods_folder, const char* list_file) {
  engine::mods::LoadOptions options;
  options.mods_folder = mods_folder;
  options.list_file = list_file;
  options.disc.game = "GQVE01";
  engine::mods::LoadResult result = engine::mods::Load(options);
  for (const engine::mods::Message& message : result.messages) std::printf("%s\n", message.text.c_str());
  // A member of a local isn't moved out by a plain return; without the move all the script texts
  // would be copied.
  return std::move(result.scripts);
}

// Adds the mods. The files of one mod stand together in `scripts`.
void AddMods(Host& host, const std::vector<engine::mods::ScriptFile>& scripts) {
  // The inner loop moves `script` on, so each turn here takes a whole run of files with the same
  // mod. Files of the mods a, a, b make two calls of `AddMod`, the first with two sources.
  for (auto script = scripts.begin(); script != scripts.end();) {
    const std::string& mod = script->mod;
    std::vector<Source> sources;
    for (; script != scripts.end() && script->mod == mod; ++script) sources.push_back({script->name, script->text});
    std::string error;
    host.AddMod(mod, sources, error);
  }
}

void SetUpGame(Host& host, const unsigned long long& frame) {
  Value types{.kind = Value::Kind::Record};
  types.Set("FIRE", {.kind = Value::Kind::Integer, .integer = 10});
  types.Set("WATER", {.kind = Value::Kind::Integer, .integer = 11});
  host.SetConstants("TYPE", types);
  host.SetPrelude("function half(n) return n // 2 end");
  host.SetApi("party_size", [](const std::string&, const std::vector<Value>&, std::string&) {
    return Value{.kind = Value::Kind::Integer, .integer = 3};
  });
  // The clock reads the caller's variable through a reference, so the loop in `main` moves the
  // time on just by counting.
  host.SetFrameClock([&frame] { return frame; });
}

void PlayFrame(Host& host) {
  // The type 10 is the number that `SetUpGame` gives to scripts as TYPE.FIRE.
  Value hit{.kind = Value::Kind::Record};
  hit.Set("type", {.kind = Value::Kind::Integer, .integer = 10});
  std::printf("battle.damage 40 -> %lld\n", host.CallInt("battle.damage", hit, "damage", 40));

  long long given = 0;
  std::string error;
  const bool called = host.CallFunction("gift", {{.kind = Value::Kind::Text, .text = "berry"}}, given, error);
  std::printf("gift -> %s\n", called ? std::to_string(given).c_str() : error.c_str());
}

} // namespace

int main(int argc, char** argv) {
  if (argc != 3) {
    std::fprintf(stderr, "Usage: play_scripts MODS LIST\n");
    return 2;
  }
  Host host({"battle.damage", "map.enter"}, {}, [](const std::string& line) { std::printf("%s\n", line.c_str()); });
  unsigned long long frame = 0;
  // `Setup` in sandbox.cpp copies the constants and API functions into a mod's globals when it
  // fills the state, so the game is described before a mod is added.
  SetUpGame(host, frame);
  AddMods(host, LoadScripts(argv[1], argv[2]));
  // The clock stands at 0 while the mods are added; play then runs through the frames 1, 2 and 3.
  for (frame = 1; frame <= kFrames; ++frame) {
    std::printf("frame %llu\n", frame);
    PlayFrame(host);
  }
  for (const std::string& mod : host.LiveModIds()) std::printf("still on: %s\n", mod.c_str());
  for (const auto& [mod, why] : host.TakeFailures()) std::printf("off: %s: %s\n", mod.c_str(), why.c_str());
}
