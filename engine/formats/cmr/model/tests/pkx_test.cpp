/*
 * Checks that a model file survives parsing and building, and that edits reach the built bytes.
 * Changed files are parsed afresh, so the comparison doesn't rest on the edited object. Damaged
 * files must fail with the exact message, and failed edits must change nothing.
 */
#include "engine/formats/cmr/model/pkx.h"

#include "engine/formats/cmr/tests/failure.h"
#include "testkit/models/models.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

// Callers pass temporary buffers and use the result afterwards, so a Pkx must not refer back to
// the file.
Pkx parsed(base::ByteView file) {
  Pkx pkx;
  pkx.parse(file);
  return pkx;
}

TEST(Pkx, BuildsWhatItParsedWithItsChanges) {
  const base::Bytes file = testkit::GameModel{}.Make();
  Pkx pkx = parsed(file);
  EXPECT_EQ(pkx.build(), file);
  EXPECT_EQ(pkx.section_motions(10).at(0), std::pair(1U, 4U));

  std::vector<int> joints = pkx.section_joints(16);
  EXPECT_THAT(std::span(joints).first(4), testing::ElementsAre(2, 3, 4, -1));
  joints.back() = 77;
  pkx.set_section_joints(16, joints);
  pkx.set_head_joint(300);
  pkx.extra = {1, 2, 3};
  const Pkx again = parsed(pkx.build());
  EXPECT_EQ(again.section_joints(16), joints);
  EXPECT_EQ(again.head_joint(), 300);
  EXPECT_EQ(again.extra, pkx.extra);
  EXPECT_EQ(again.archive, pkx.archive);
}

TEST(Pkx, SaysWhatIsMissing) {
  base::Bytes file = testkit::GameModel{}.Make();
  EXPECT_EQ(failure_of([&] { parsed(base::ByteView(file).first(13)); }),
            "unpack_from requires a buffer of at least 20 bytes");

  // Leaves 82 bytes after the first 0x84, two fewer than the 84 a section's joints need. Parsing
  // still succeeds; only access to the section fails.
  Pkx cut = parsed(base::ByteView(file).first(0x84 + 0x52));
  const Pkx before = cut;
  EXPECT_EQ(failure_of([&] { cut.section_joints(0); }), "unpack_from requires a buffer of at least 84 bytes");
  EXPECT_EQ(failure_of([&] { cut.set_section_joints(0, std::vector(16, 9)); }),
            "pack_into requires a buffer of at least 84 bytes");
  EXPECT_EQ(failure_of([&] { cut.set_section_joints(0, {1}); }), "pack_into expected 16 items");
  EXPECT_EQ(cut, before);

  file[0x10] = 0xFF;
  EXPECT_THAT(failure_of([&] { parsed(file); }), testing::HasSubstr("more memory or work"));
  // The 0xFF at 0x10 is still there, so the changed message shows that this byte is checked before
  // the size.
  file[0x1B] = 13;
  EXPECT_THAT(failure_of([&] { parsed(file); }), testing::StartsWith("not an ZORV PKX"));
}

} // namespace
} // namespace cmr
