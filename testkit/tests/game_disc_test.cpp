/*
 * Checks that the made-up discs match the digests that the build holds, and that the script and
 * tables on them can be read. For the tables, ReadModule parses the common module and maps the
 * addresses stored by its prolog to offsets in a data section. Place looks a name up in that map,
 * Rows reads the count kept beside a table, and Convert turns the rows into this computer's form.
 */
#include "engine/formats/fsys_entry.h"
#include "engine/formats/rel.h"
#include "engine/formats/rudo.h"
#include "games/zorv/data/common_tables.h"
#include "games/zorv/data/known_discs.h"
#include "platform/disc/sha1.h"
#include "testkit/common_module.h"
#include "testkit/game_disc.h"
#include "testkit/game_files.h"

#include <gmock/gmock.h>

namespace testkit {
namespace {

base::Bytes Member(const base::Bytes& archive_bytes, const char* name) {
  FsysArchive archive;
  EXPECT_TRUE(Fsys_Open(archive_bytes.data(), archive_bytes.size(), &archive));
  return engine::formats::ReadFsysEntry(archive, static_cast<std::uint32_t>(Fsys_Find(&archive, name))).value();
}

std::string Sha1(const base::Bytes& bytes) {
  // Room for 40 digits and the closing zero.
  char hex[41];
  PortSha1Hex(bytes.data(), bytes.size(), hex);
  return hex;
}

// When this fails because the made-up disc has changed, the digests in games/zorv/data/CMakeLists.txt must follow.
TEST(GameDisc, IsTheOneThatTheBuildKnows) {
  // The image and its main program are compared apart: when only the image differs, the change
  // lies outside the program.
  EXPECT_EQ(Sha1(MakeDiscImage(GameDisc()).ToBytes()), zorv::data::kOriginalDisc.disc);
  EXPECT_EQ(Sha1(MainProgram()), zorv::data::kOriginalDisc.main_program);
  EXPECT_EQ(Sha1(MakeDiscImage(TessivDisc()).ToBytes()), zorv::data::kTessivDisc.disc);
  EXPECT_EQ(Sha1(TessivDisc().main_dol), zorv::data::kTessivDisc.main_program);
}

TEST(GameDisc, HoldsAScriptThatTheGameCanRead) {
  const base::Bytes script = Member(CommonArchive(), "common");
  EXPECT_TRUE(Rudo_Validate(script.data(), script.size(), nullptr, 0));
}

// Finds the module's tables as the game does: through the addresses that the prolog stores.
class ReadModule {
public:
  explicit ReadModule(const CommonModule& made) : bytes_(made.Make()) {
    EXPECT_TRUE(Rel_Parse(bytes_.data(), bytes_.size(), &module_));
    std::vector<RelPrologStore> stores(kRelMostPrologStores);
    const int count = Rel_ReadPrologStores(&module_, stores.data(), kRelMostPrologStores);
    // A negative count is taken as no stores; `at(0)` below then throws instead of reading a store
    // that isn't there.
    stores.resize(static_cast<std::size_t>(std::max(count, 0)));
    for (const RelPrologStore& store : stores) places_[store.address] = store.offset;
    // The first store's section serves for all lookups, so the tables and their counts must lie in
    // that one section.
    data_ = module_.sections[stores.at(0).section];
  }
  ~ReadModule() { Rel_Free(&module_); }
  // A copy would hand the same module to Rel_Free twice.
  ReadModule(const ReadModule&) = delete;
  ReadModule& operator=(const ReadModule&) = delete;

  std::uint32_t Place(const std::string& name) const {
    for (const zorv::data::RelGlobal& global : zorv::data::RelGlobals()) {
      // An address that is listed but not stored by the prolog throws here, while an unlisted name
      // ends in 0 below.
      if (global.name == name) return places_.at(global.address);
    }
    return 0;
  }

  std::uint32_t Rows(const DataTableDesc& table) const {
    return base::BigEndian({data_.data, data_.size}).U32(Place(std::string(table.name) + "_number"));
  }

  // Converts the rows for this computer. Returns nothing when some of their fields can't be converted.
  base::Bytes Convert(const DataTableDesc& table, std::uint32_t rows) const {
    const std::uint32_t place = Place(table.name);
    base::Bytes converted(std::size_t{rows} * table.pc_size);
    DataTable_SetHighAddr32Ok(1);
    const std::uint32_t problems = DataTable_Convert(&table, data_.data + place, place, rows, converted.data(), Resolve,
                                                     const_cast<RelModule*>(&module_));
    // The rows must also survive the way back. An empty result means failure, but zero rows give
    // one too, so callers check the count first.
    if (problems != 0 || DataTable_VerifyRoundTrip(&table, data_.data + place, rows, converted.data()) != 0) return {};
    return converted;
  }

private:
  static long Resolve(void* context, std::uint32_t record, std::uint32_t field, void** pointer) {
    const auto* module = static_cast<const RelModule*>(context);
    const RelReloc* reloc = Rel_FindReloc(module, 1, record + field);
    // Without a relocation the pointer stays untouched. Otherwise it gets the addend, which is an
    // offset and no address to read from, and the result tells type 1 from the others.
    if (reloc == nullptr) return 0;
    *pointer = reinterpret_cast<void*>(std::uintptr_t{reloc->addend});
    return reloc->type == 1 ? 1 : -1;
  }

  // The parser is given a pointer to these bytes, so they are kept as long as the module.
  base::Bytes bytes_;
  RelModule module_;
  RelSection data_;
  std::map<std::uint32_t, std::uint32_t> places_;
};

TEST(GameDisc, EveryTableOfTheCommonModuleConverts) {
  // The braces matter: with round brackets this line would declare a function.
  const ReadModule module{CommonModule()};
  for (const DataTableDesc* table : zorv::data::DescribedTables()) {
    // Tables whose name ends in "_top" are read without a count, so three of their rows are tried.
    const bool counted = !std::string_view(table->name).ends_with("_top");
    const std::uint32_t rows = counted ? module.Rows(*table) : 3;
    EXPECT_GE(rows, 3U) << table->name;
    EXPECT_FALSE(module.Convert(*table, rows).empty()) << table->name;
  }
}

TEST(GameDisc, TestsCanSetFieldsOfTheCommonModule) {
  CommonModule made;
  made.Resize("waza_data", 5);
  made.Set("waza_data", 4, "iryoku", 1234);
  const ReadModule module(made);
  const DataTableDesc& moves = *zorv::data::FindDescribedTable("waza_data");
  ASSERT_EQ(module.Rows(moves), 5U);
  // Row 4 is the last of five. Its field lies 24 bytes into a row of 56, at 4 * 56 + 24 = 248, and
  // is little-endian after the conversion.
  EXPECT_EQ(base::LittleEndian(module.Convert(moves, 5)).U16(4 * 56 + 24), 1234);
  // The field's name is misspelt on purpose: an unknown name must throw, not be passed over.
  EXPECT_THROW(made.Set("waza_data", 0, "iriyoku", 1), std::invalid_argument);
}

} // namespace
} // namespace testkit
