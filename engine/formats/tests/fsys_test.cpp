/*
 * Checks reading, replacing and adding members of FSYS archives, with and without a footer, and
 * then feeds damaged archives to the same functions. SampleArchive gives most tests a packed, a
 * plain and an empty member. The helpers wrap the C interface: Open and Entry expect success,
 * Members reads everything back, and the rebuilding helpers turn a returned buffer into Bytes, or
 * nullopt when the call was refused. Results are mostly judged by reading the new archive again
 * instead of comparing its bytes.
 */
#include "engine/formats/fsys.h"

#include "engine/formats/fsys_entry.h"
#include "engine/formats/fsys_write.h"

#include <gmock/gmock.h>

#include <cstring>

namespace {

using base::Bytes;
using engine::formats::ReadFsysEntry;
using testing::ElementsAre;

// A long run of one value shrinks when packed, which the size comparison in the reading test
// depends on.
const Bytes kRun(500, 7);
const Bytes kShort = {1, 2, 3};

// The usual footer is 28 zeros and "FSYS".
Bytes SampleArchive() {
  using engine::formats::FsysMember;
  using engine::formats::Packed;
  // The id proper is the upper half of the 32-bit number: 0x00110C00 is read back as id 0x11.
  const std::vector<FsysMember> members = {
      Packed({.id = 0x00110C00, .type = 6, .name = "run", .stored = kRun}),
      {.id = 0x00120000, .type = 7, .name = "short", .full_name = "short.bin", .stored = kShort},
      {.id = 0x00130000, .type = 1, .name = "empty"},
  };
  return engine::formats::MakeFsys(0x155, members);
}

Bytes WithoutFooter(Bytes archive) {
  archive.resize(archive.size() - 32);
  // The size field has to follow the cut, or the archive would no longer state its own length.
  base::PutNumber<std::endian::big>(std::span(archive), 0x20, static_cast<std::uint32_t>(archive.size()));
  return archive;
}

FsysArchive Open(const Bytes& bytes) {
  // The archive refers to the caller's bytes, so these have to outlive it. If opening fails, the
  // zeroed struct has no members to loop over.
  FsysArchive archive{};
  EXPECT_TRUE(Fsys_Open(bytes.data(), bytes.size(), &archive));
  return archive;
}

FsysEntryInfo Entry(const Bytes& bytes, std::uint32_t index) {
  const FsysArchive archive = Open(bytes);
  FsysEntryInfo entry{};
  EXPECT_TRUE(Fsys_Entry(&archive, index, &entry));
  return entry;
}

std::vector<std::optional<Bytes>> Members(const Bytes& bytes) {
  const FsysArchive archive = Open(bytes);
  std::vector<std::optional<Bytes>> members;
  // A member that can't be read becomes nullopt, which keeps it apart from one that is empty.
  for (std::uint32_t i = 0; i < archive.count; ++i) members.push_back(ReadFsysEntry(archive, i));
  return members;
}

std::optional<Bytes> Rebuild(const Bytes& bytes, const std::vector<FsysReplacement>& replacements) {
  std::size_t size = 0;
  std::uint8_t* archive = Fsys_Rebuild(bytes.data(), bytes.size(), replacements.data(), replacements.size(), &size);
  // TakeBytes takes over the buffer that the library returned, so no test has to free it.
  return base::TakeBytes(archive, size);
}

std::optional<Bytes> RebuildAdded(const Bytes& bytes, const std::vector<FsysAddition>& additions) {
  std::size_t size = 0;
  std::uint8_t* archive = Fsys_RebuildAdded(bytes.data(), bytes.size(), additions.data(), additions.size(), &size);
  return base::TakeBytes(archive, size);
}

std::optional<Bytes> AddEntry(const Bytes& bytes, std::uint16_t id, const Bytes& content, bool packed) {
  std::size_t size = 0;
  std::uint8_t* archive = Fsys_AddEntry(bytes.data(), bytes.size(), id, 5, "modtext", content.data(),
                                        static_cast<std::uint32_t>(content.size()), packed, &size);
  return base::TakeBytes(archive, size);
}

bool EndsWithFooter(const Bytes& bytes) {
  const base::BigEndian in(bytes);
  // A footer only counts if the size field includes it, so both are checked.
  return in.U32(0x20) == bytes.size() && in.Text(bytes.size() - 4) == "FSYS";
}

TEST(Fsys, ReadsPackedPlainAndEmptyMembers) {
  const Bytes bytes = SampleArchive();
  const FsysArchive archive = Open(bytes);
  EXPECT_THAT(Members(bytes), ElementsAre(kRun, kShort, Bytes()));
  EXPECT_EQ(Fsys_Find(&archive, "short"), 1);
  EXPECT_EQ(Fsys_Find(&archive, "Short"), -1);

  const FsysEntryInfo run = Entry(bytes, 0);
  EXPECT_EQ(run.id, 0x11);
  EXPECT_EQ(run.type, 6U);
  EXPECT_EQ(run.packed, 1);
  EXPECT_LT(run.stored_size, run.size);
  EXPECT_STREQ(run.full_name, "");
  EXPECT_STREQ(Entry(bytes, 1).full_name, "short.bin");
}

TEST(Fsys, ANameThatTheArchiveDoesNotHoldWholeIsEmpty) {
  Bytes bytes = SampleArchive();
  // 0x60 holds the place of the first member's record, and the place of its name is at 0x24 in
  // there.
  const auto name_of_first = base::BigEndian(bytes).U32(0x60) + 0x24;
  // The first place is inside the archive, but the footer's last two letters follow without a NUL.
  // The others are right at the end and far outside.
  for (const std::size_t place : {bytes.size() - 2, bytes.size(), std::size_t{0xFFFFFFFF}}) {
    base::PutNumber<std::endian::big>(std::span(bytes), name_of_first, static_cast<std::uint32_t>(place));
    EXPECT_STREQ(Entry(bytes, 0).name, "") << place;
    const FsysArchive archive = Open(bytes);
    EXPECT_EQ(Fsys_Find(&archive, ""), 0);
  }
}

TEST(Fsys, RebuildAppendsNewContentAndKeepsTheRest) {
  const Bytes new_run(900, 9);
  for (const bool footer : {true, false}) {
    const Bytes old = footer ? SampleArchive() : WithoutFooter(SampleArchive());
    // Member 2 is named first on purpose: new content is laid down in the order of the
    // replacements, so it is member 2 that starts where the old content ended. With a footer that
    // is 32 bytes before the old end, and the footer moves behind the new content.
    const Bytes changed = Rebuild(old, {{2, kShort.data(), 3}, {0, new_run.data(), 900}}).value();
    EXPECT_THAT(Members(changed), ElementsAre(new_run, kShort, kShort));
    // The replaced member stays packed because the old one was.
    EXPECT_EQ(Entry(changed, 0).packed, 1);
    EXPECT_EQ(Entry(changed, 2).offset, footer ? old.size() - 32 : old.size());
    EXPECT_EQ(EndsWithFooter(changed), footer);
    EXPECT_EQ(Rebuild(old, {}), old);
  }

  const Bytes old = SampleArchive();
  // Refused are a member that is replaced twice, content that is null despite its size, and index
  // 3 in an archive of three.
  EXPECT_EQ(Rebuild(old, {{1, kShort.data(), 3}, {1, kShort.data(), 3}}), std::nullopt);
  EXPECT_EQ(Rebuild(old, {{1, nullptr, 3}}), std::nullopt);
  EXPECT_EQ(Rebuild(old, {{3, kShort.data(), 3}}), std::nullopt);
}

TEST(Fsys, AMemberThatEndsInFsysIsNoFooter) {
  const Bytes text = {'F', 'S', 'Y', 'S'};
  const Bytes content = [&] {
    // These 32 bytes end like a footer but start with letters instead of zeros.
    Bytes bytes(28, 'x');
    bytes.insert(bytes.end(), text.begin(), text.end());
    return bytes;
  }();
  const std::vector<engine::formats::FsysMember> members = {{.id = 0x10000, .name = "a", .stored = content}};
  Bytes old = WithoutFooter(engine::formats::MakeFsys(1, members));
  ASSERT_EQ(Members(old).front(), content);

  EXPECT_THAT(Members(AddEntry(old, 2, kRun, true).value()), ElementsAre(content, kRun));
  EXPECT_THAT(Members(Rebuild(old, {{0, kShort.data(), 3}}).value()), ElementsAre(kShort));

  const std::vector<FsysAddition> addition = {{2, "b", kRun.data(), 500, 0}};
  // RebuildAdded gives up while the size field matches the length and the file ends in "FSYS".
  // Once the field is wrong, it takes the same bytes as content and adds the member.
  EXPECT_EQ(RebuildAdded(old, addition), std::nullopt);
  base::PutNumber<std::endian::big>(std::span(old), 0x20, std::uint32_t{1}); // no footer without the size
  EXPECT_THAT(Members(RebuildAdded(old, addition).value()), ElementsAre(content, kRun));
}

TEST(Fsys, AddsSeveralMembersLikeOldOnes) {
  const Bytes old = SampleArchive();
  // The last number of an addition is the index of the old member that serves as its template.
  // Null content is accepted here because its size is 0.
  const Bytes more = RebuildAdded(old, {{0x20, "first", kShort.data(), 3, 0}, {0x21, "second", nullptr, 0, 1}}).value();
  EXPECT_THAT(Members(more), ElementsAre(kRun, kShort, Bytes(), kShort, Bytes()));
  EXPECT_TRUE(EndsWithFooter(more));
  EXPECT_STREQ(Entry(more, 1).name, "short");
  EXPECT_STREQ(Entry(more, 1).full_name, "short.bin");
  EXPECT_STREQ(Entry(more, 4).name, "second");
  // The full name is not taken from the template, although member 1 has one.
  EXPECT_STREQ(Entry(more, 4).full_name, "");
  EXPECT_EQ(Entry(more, 3).id, 0x20);
  EXPECT_EQ(Entry(more, 3).type, 6U);
  // The lower half, 0x0C00, comes from template 0 and only the id above it is new.
  EXPECT_EQ(base::BigEndian(more).U32(base::BigEndian(more).U32(0x60 + 4 * 3)), 0x00200C00U);

  // The result of one addition must be fit for another.
  const Bytes even_more = RebuildAdded(more, {{0x22, "third", kRun.data(), 500, 0}}).value();
  EXPECT_THAT(Members(even_more), ElementsAre(kRun, kShort, Bytes(), kShort, Bytes(), kRun));

  EXPECT_EQ(RebuildAdded(old, {{0x11, "taken id", kShort.data(), 3, 0}}), std::nullopt);
  EXPECT_EQ(RebuildAdded(old, {{0x20, "a", kShort.data(), 3, 0}, {0x20, "b", kShort.data(), 3, 0}}), std::nullopt);
  EXPECT_EQ(RebuildAdded(old, {{0x20, "no template", kShort.data(), 3, 3}}), std::nullopt);
  // Nothing to add is refused, while Rebuild without replacements returns an equal archive.
  EXPECT_EQ(RebuildAdded(old, {}), std::nullopt);
}

TEST(Fsys, AddsSingleMembersOneAfterAnother) {
  const Bytes old = SampleArchive();
  const Bytes one = AddEntry(old, 0x20, kRun, true).value();
  const Bytes two = AddEntry(one, 0x21, kShort, false).value();
  EXPECT_THAT(Members(two), ElementsAre(kRun, kShort, Bytes(), kRun, kShort));
  EXPECT_TRUE(EndsWithFooter(two));
  const FsysArchive archive = Open(two);
  EXPECT_EQ(Fsys_Find(&archive, "modtext"), 3);
  EXPECT_EQ(Fsys_Find(&archive, "short"), 1);
  EXPECT_EQ(Entry(two, 4).type, 5U);

  EXPECT_EQ(AddEntry(old, 0x11, kRun, true), std::nullopt) << "the id is taken";
  // RebuildAdded needs the member records side by side. AddEntry doesn't keep them so, and only
  // further calls of AddEntry work on its result.
  EXPECT_EQ(RebuildAdded(one, {{0x30, "a", kRun.data(), 500, 0}}), std::nullopt) << "its records lie apart now";
}

// This is for the sanitizers: whatever a damaged archive says, nothing outside it is touched.
TEST(Fsys, SurvivesDamagedArchives) {
  const Bytes good = SampleArchive();
  const auto use = [](const Bytes& bytes) {
    FsysArchive archive;
    if (!Fsys_Open(bytes.data(), bytes.size(), &archive)) return;
    // A damaged count can be huge, so the loop is capped to keep the test quick.
    for (std::uint32_t i = 0; i < std::min(archive.count, 10U); ++i) ReadFsysEntry(archive, i);
    Fsys_Find(&archive, "nothing");
    Rebuild(bytes, {{0, kRun.data(), 500}});
    RebuildAdded(bytes, {{0x20, "new", kRun.data(), 500, 0}});
    AddEntry(bytes, 0x20, kRun, true);
  };
  // Steps of 3 cut the archive at every alignment within a word.
  for (std::size_t size = 0; size < good.size(); size += 3) {
    use(Bytes(good.begin(), good.begin() + static_cast<std::ptrdiff_t>(size)));
  }
  const auto length = static_cast<std::uint32_t>(good.size());
  for (std::size_t at = 4; at + 4 <= good.size(); at += 4) {
    // The values aim at the edges: the start, the last word, the exact end, the largest signed
    // number, and numbers that wrap around when something small is added, as 0xFFFFFFE0 does with
    // 0x20.
    for (const std::uint32_t value : {0U, 1U, 0x41U, length - 4, length, 0x7FFFFFFFU, 0xFFFFFFE0U, 0xFFFFFFFFU}) {
      Bytes bad = good;
      base::PutNumber<std::endian::big>(std::span(bad), at, value);
      use(bad);
    }
  }
}

} // namespace
