// Loads mods over the made-up disc, as the game and the launcher do, and looks at what came of them.
#pragma once

#include "base/text.h"
#include "engine/formats/fsys_entry.h"
#include "engine/formats/rudo.h"
#include "games/zorv/content/load_options.h"
#include "platform/disc/disc.h"
#include "testkit/game_data.h"
#include "testkit/game_disc.h"
#include "testkit/mods.h"
#include "testkit/scratch.h"
#include "testkit/sound.h"

#include <gmock/gmock.h>

namespace zorv::content {

using engine::mods::AddedRow;

class LoadedMods : public testing::Test {
protected:
  static void SetUpTestSuite() {
    folder_ = new testkit::ScratchFolder;
    ASSERT_FALSE(testkit::MakeDiscImage(testkit::GameDisc()).Write(*folder_ / "game.iso"));
  }
  static void TearDownTestSuite() { delete std::exchange(folder_, nullptr); }

  void SetUp() override { ASSERT_TRUE(PortDisc_Open((*folder_ / "game.iso").c_str(), nullptr, 0)); }
  void TearDown() override { PortDisc_Close(); }

  // A file of a mod: "one/objects/lab.json". ' stands for the quotes of JSON.
  void Write(const std::string& name, std::string text) {
    std::ranges::replace(text, '\'', '"');
    home_.Write("mods/" + name, std::string_view(text));
  }
  void Write(const std::string& name, const base::Bytes& content) {
    home_.Write("mods/" + name, base::ByteView(content));
  }

  void Load(std::initializer_list<std::string> ids) {
    std::string list = "profile = main\n[profile main]\n";
    for (const std::string& id : ids) {
      list += id + " = on\n";
      Write(id + "/mod.json", "{'id': '" + id + "', 'name': 'Mod " + id + "', 'game': 'zorv'}");
    }
    home_.Write("mods.ini", std::string_view(list));
    Load();
  }

  void Load() {
    engine::mods::LoadOptions options = GameLoadOptions();
    options.mods_folder = home_ / "mods";
    options.list_file = home_ / "mods.ini";
    options.cache_folder = [&] { return home_ / "cache"; };
    result_ = engine::mods::Load(options);
  }

  // Warnings and problems, and the notes that begin with `note`.
  std::vector<std::string> Told(std::string_view note = "\n") const {
    std::vector<std::string> told;
    for (const auto& message : result_.messages) {
      if (message.level != engine::mods::Message::Note || message.text.starts_with(note)) told.push_back(message.text);
    }
    return told;
  }

  std::vector<const AddedRow*> Rows(std::string_view table) const {
    std::vector<const AddedRow*> rows;
    for (const AddedRow& row : result_.added_rows) {
      if (row.table == table) rows.push_back(&row);
    }
    return rows;
  }

  // Lists the rows as "number name".
  std::vector<std::string> RowNames(std::string_view table) const {
    std::vector<std::string> names;
    for (const AddedRow* const row : Rows(table)) names.push_back(std::to_string(row->id) + " " + row->name);
    return names;
  }

  const engine::mods::Replacement* File(std::string_view name) const {
    for (const engine::mods::Replacement& file : result_.replacements) {
      if (file.name == name) return &file;
    }
    return nullptr;
  }

  // An entry of a changed archive by its name.
  base::Bytes Entry(std::string_view archive_name, const char* name) const {
    const engine::mods::Replacement* const file = File(archive_name);
    FsysArchive archive;
    if (file == nullptr || !Fsys_Open(file->bytes.data(), file->bytes.size(), &archive)) return {};
    const int index = Fsys_Find(&archive, name);
    if (index < 0) return {};
    return engine::formats::ReadFsysEntry(archive, static_cast<std::uint32_t>(index)).value_or(base::Bytes());
  }

  testkit::ScratchFolder home_;
  engine::mods::LoadResult result_;

private:
  static inline testkit::ScratchFolder* folder_ = nullptr;
};

inline std::uint32_t U16(const AddedRow* row, std::size_t offset) { return base::BigEndian(row->bytes).U16(offset); }
inline std::uint32_t U32(const AddedRow* row, std::size_t offset) { return base::BigEndian(row->bytes).U32(offset); }

} // namespace zorv::content
