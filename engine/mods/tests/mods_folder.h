// A folder of mods for one test.
#pragma once

#include "engine/mods/finder.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <string>

namespace engine::mods {

class ModsFolder : public testing::Test {
protected:
  void SetUp() override {
    std::string name = testing::TempDir() + "mods_XXXXXX";
    root_ = mkdtemp(name.data());
  }
  void TearDown() override { std::filesystem::remove_all(root_); }

  std::filesystem::path Write(const std::string& name, const std::string& content = "x") {
    std::filesystem::create_directories((root_ / name).parent_path());
    std::ofstream(root_ / name, std::ios::binary) << content;
    return root_ / name;
  }

  // A folder named as the mod's id in `mods`, with further members for its `mod.json`.
  void WriteMod(const std::string& id, const std::string& members = "") {
    Write("mods/" + id + "/mod.json", R"({"id": ")" + id + R"(", "game": "zorv")" + members + "}");
  }

  std::vector<ModFolder> Find() {
    std::vector<Message> messages;
    return FindMods(root_ / "mods", messages);
  }

  std::filesystem::path root_;
};

} // namespace engine::mods
