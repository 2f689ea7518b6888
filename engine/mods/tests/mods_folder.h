// Makes a folder of mods for one test.
#pragma once

#include "engine/mods/finder.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <string>

namespace engine::mods {

class ModsFolder : public testing::Test {
protected:
  std::filesystem::path Write(const std::string& name, const std::string& content = "x") {
    return root_.Write(name, content);
  }

  // Makes a folder named as the mod's id in `mods`, with further members for its `mod.json`.
  void WriteMod(const std::string& id, const std::string& members = "") {
    Write("mods/" + id + "/mod.json", R"({"id": ")" + id + R"(", "game": "zorv")" + members + "}");
  }

  std::vector<ModFolder> Find() {
    std::vector<Message> messages;
    return FindMods(root_ / "mods", messages);
  }

  testkit::ScratchFolder root_;
};

} // namespace engine::mods
