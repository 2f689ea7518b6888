#include "testkit/game_disc.h"

#include "base/c_buffer.h"
#include "engine/formats/fsys.h"
#include "engine/formats/rel.h"
#include "engine/formats/rudo.h"
#include "games/zorv/data/common_tables.h"
#include "testkit/common_module.h"
#include "testkit/game_files.h"

#include <gmock/gmock.h>

namespace testkit {
namespace {

base::Bytes Member(const base::Bytes& archive_bytes, const char* name) {
  FsysArchive archive;
  EXPECT_TRUE(Fsys_Open(archive_bytes.data(), archive_bytes.size(), &archive));
  std::uint32_t size = 0;
  std::uint8_t* member = Fsys_Extract(&archive, static_cast<std::uint32_t>(Fsys_Find(&archive, name)), &size);
  return base::TakeBytes(member, size).value();
}

TEST(GameDisc, HoldsAScriptThatTheGameCanRead) {
  const base::Bytes script = Member(CommonArchive(), "common");
  EXPECT_TRUE(Rudo_Validate(script.data(), script.size(), nullptr, 0));
}

// As the suite finds the tables: through what the module's prolog stores.
TEST(GameDisc, CommonModuleAnnouncesAllItsTables) {
  CommonModule made;
  made.Resize("waza_data", 5);
  made.Set("waza_data", 4, "iryoku", 1234);
  const base::Bytes bytes = made.Make();
  RelModule module;
  ASSERT_TRUE(Rel_Parse(bytes.data(), bytes.size(), &module));
  std::vector<RelPrologStore> stores(kRelMostPrologStores);
  const int count = Rel_ReadPrologStores(&module, stores.data(), kRelMostPrologStores);
  const auto globals = zorv::data::RelGlobals();
  ASSERT_EQ(count, static_cast<int>(globals.size()));

  std::map<std::string_view, std::uint32_t> numbers;
  std::uint32_t power_of_last_move = 0;
  for (std::size_t i = 0; i < globals.size(); ++i) {
    EXPECT_EQ(stores[i].address, globals[i].address);
    const RelSection& section = module.sections[stores[i].section];
    const base::BigEndian data({section.data, section.size});
    numbers[globals[i].name] = data.U32(stores[i].offset);
    if (std::string_view(globals[i].name) == "waza_data") power_of_last_move = data.U16(stores[i].offset + 4 * 56 + 24);
  }
  Rel_Free(&module);
  EXPECT_EQ(numbers["waza_data_number"], 5U);
  EXPECT_EQ(numbers["vorling_data_number"], 3U);
  EXPECT_EQ(power_of_last_move, 1234U);
  EXPECT_THROW(made.Set("waza_data", 0, "iriyoku", 1), std::invalid_argument);
}

} // namespace
} // namespace testkit
