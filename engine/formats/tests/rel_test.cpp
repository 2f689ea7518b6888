/*
 * Checks the reader of relocatable PowerPC modules: parsing, looking up relocations, and working
 * out what the prolog stores into variables. Modules are described with the testkit or assembled
 * from instruction words by WithCode, then parsed by Module, which owns both the bytes and the
 * result. The last test changes single header fields of a good module and expects the parser to
 * refuse each one.
 */
#include "engine/formats/rel.h"

#include "testkit/rel.h"

#include <gmock/gmock.h>

#include <array>

namespace {

using base::Bytes;

// A module that lives as long as the test needs it.
class Module {
public:
  explicit Module(const testkit::Rel& rel) : Module(testkit::MakeRel(rel)) {}
  explicit Module(Bytes bytes) : bytes_(std::move(bytes)), parsed_(Rel_Parse(bytes_.data(), bytes_.size(), &module_)) {}
  // This also runs after a failed parse, so Rel_Parse has to leave something that Rel_Free can
  // take.
  ~Module() { Rel_Free(&module_); }
  // A copy would free the same module twice.
  Module(const Module&) = delete;
  Module& operator=(const Module&) = delete;

  bool parsed() const { return parsed_; }
  const Bytes& bytes() const { return bytes_; }
  const RelModule* operator->() const { return &module_; }
  const RelModule* get() const { return &module_; }

  int ReadStores(std::span<RelPrologStore> out) const {
    return Rel_ReadPrologStores(&module_, out.data(), static_cast<int>(out.size()));
  }

private:
  // The order of these members matters: the bytes must be in place and module_ must exist before
  // parsed_ is initialized, since that calls Rel_Parse with both.
  Bytes bytes_;
  RelModule module_;
  bool parsed_;
};

// A module whose prolog is made by hand.
testkit::Rel WithCode(std::initializer_list<std::uint32_t> instructions) {
  base::BigEndianWriter code;
  for (const std::uint32_t instruction : instructions) code.U32(instruction);
  testkit::Rel rel;
  rel.prolog_section = rel.AddSection(code.Take(), true);
  return rel;
}

TEST(Rel, FindsTheRelocationOfAPlace) {
  testkit::Rel rel = WithCode({0x4E800020});
  const std::uint8_t data = rel.AddSection(Bytes(0x20000, 5));
  // The far place comes first although the near one has a lower offset. Offset 0x1FFF0 is also
  // more than one 16-bit step of a relocation list can cover.
  rel.relocs = {{0, data, 1, 0, 0x1FFF0, 0x80003100}, {1, data, 1, data, 0x10, 0x40}, {1, 1, 1, data, 0, 0x44}};
  const Module module(rel);
  ASSERT_TRUE(module.parsed());
  EXPECT_EQ(module->reloc_count, 3U);
  EXPECT_EQ(module->sections[0].data, nullptr);
  EXPECT_EQ(module->sections[data].data[0], 5);
  EXPECT_EQ(module->sections[1].executable, 1);
  EXPECT_EQ(Rel_FindReloc(module.get(), data, 0x10)->addend, 0x40U);
  EXPECT_EQ(Rel_FindReloc(module.get(), data, 0x1FFF0)->addend, 0x80003100U);
  EXPECT_EQ(Rel_FindReloc(module.get(), data, 0x11), nullptr);
  // Section 0x101 cut to a byte would be section 1, which does have a relocation at 0.
  EXPECT_EQ(Rel_FindReloc(module.get(), 0x101, 0), nullptr);
  EXPECT_EQ(Rel_FileExtent([&] {
              // Static, because some 64 MiB would not fit on the stack.
              static Bytes in_memory(0x4020000); // the reader may look this far
              std::copy(module.bytes().begin(), module.bytes().end(), in_memory.begin());
              return in_memory.data();
            }()),
            module.bytes().size());
}

TEST(Rel, ReadsWhatThePrologStores) {
  testkit::Rel rel;
  const std::uint8_t data = rel.AddSection(Bytes(64));
  // 0x8000 is the smallest offset whose lower half is negative as a signed 16-bit immediate, so
  // the upper half has to make up for it.
  const std::array<RelPrologStore, 3> stores = {
      {{0x804E7F80, 1, data, 0x20, 0}, {0x804E7F84, 0, 0, 0, 0x12345}, {0x804E7F88, 1, data, 0x8000, 0}}};
  testkit::AddProlog(rel, stores);
  const Module module(rel);

  std::array<RelPrologStore, 3> read{};
  ASSERT_EQ(module.ReadStores(read), 3);
  for (std::size_t i = 0; i < stores.size(); ++i) {
    EXPECT_EQ(read[i].address, stores[i].address);
    EXPECT_EQ(read[i].is_address, stores[i].is_address);
    EXPECT_EQ(read[i].section, stores[i].section);
    EXPECT_EQ(read[i].offset, stores[i].offset);
    EXPECT_EQ(read[i].value, stores[i].value);
  }
  std::array<RelPrologStore, 1> little_room{};
  // The full number is returned even if there is room for just one, so a caller can notice that
  // stores were left out.
  EXPECT_EQ(module.ReadStores(little_room), 3);
}

TEST(Rel, RefusesAStoreOfSomethingUnknown) {
  constexpr std::uint32_t kVariable = 0x80400000;
  const auto stores = [](std::initializer_list<std::uint32_t> code, std::uint32_t store_at) {
    testkit::Rel rel = WithCode(code);
    // The relocation belongs to the lower half of the store instruction, 2 bytes in, where the
    // address offset is.
    rel.relocs = {{0, 1, 4, 0, store_at + 2, kVariable}};
    std::array<RelPrologStore, 4> out{};
    return Module(rel).ReadStores(out);
  };
  EXPECT_EQ(stores({0x38000005, 0x90040000}, 4), 1) << "li r0, 5";
  EXPECT_EQ(stores({0x38000005, 0x7C030378, 0x90640000}, 8), 1) << "moved to r3";
  EXPECT_EQ(stores({0x80640000, 0x90640000}, 4), -1) << "lwz r3";
  // The relocation lands at 10, behind both instructions, so neither store has a known variable as
  // its target. Such stores are passed over, although the value in r3 is unknown.
  EXPECT_EQ(stores({0x90640000, 0x90640000}, 8), 0) << "into something else than a variable";
}

TEST(Rel, RefusesModulesThatLieAboutTheirTables) {
  testkit::Rel rel = WithCode({0x4E800020});
  rel.relocs = {{0, 1, 1, 0, 0, 0x80003100}};
  const Bytes good = testkit::MakeRel(rel);
  const auto parses_with = [&](std::size_t at, std::uint32_t value) {
    Bytes bytes = good;
    base::PutNumber<std::endian::big>(std::span(bytes), at, value);
    return Module(bytes).parsed();
  };
  ASSERT_TRUE(Module(good).parsed());
  EXPECT_FALSE(parses_with(0x0C, 0)) << "no sections";
  EXPECT_FALSE(parses_with(0x0C, 65)) << "too many sections";
  // So close to the top, adding the table's length in 32 bits would wrap around to a small number.
  EXPECT_FALSE(parses_with(0x10, 0xFFFFFFF8)) << "section table outside";
  EXPECT_FALSE(parses_with(0x2C, 0x10000)) << "import table outside";

  base::BigEndianWriter overlapping; // imports that share one endless list
  overlapping.Add(good);
  overlapping.Put(0x28, static_cast<std::uint32_t>(good.size()));
  overlapping.Put(0x2C, std::uint32_t{8 * 1000});
  // Every import points to the end of the good file, where this very table starts, so the parser
  // would go through the same bytes a thousand times.
  for (int i = 0; i < 1000; ++i) overlapping.U32(0).U32(static_cast<std::uint32_t>(good.size()));
  EXPECT_FALSE(Module(overlapping.Take()).parsed());
}

} // namespace
