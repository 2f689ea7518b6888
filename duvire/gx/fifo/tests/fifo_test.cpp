#include <thread>

#include "duvire/gx/fifo/tests/in_frame.h"

namespace duvire::gx::fifo {
namespace {

using testing::HasSubstr;

base::Bytes g_tapped;
std::atomic<int> g_drawsDone;

// Runs without the rest of the layer, which these commands don't reach.
class Fifo : public testing::Test {
protected:
  Fifo() {
    g_tapped.clear();
    g_drawsDone = 0;
    set_command_tap([](const void* bytes, std::uint32_t length, bool) {
      std::copy_n(static_cast<const std::uint8_t*>(bytes), length, std::back_inserter(g_tapped));
    });
    set_draw_done_callback([] { ++g_drawsDone; });
  }
  ~Fifo() override {
    shutdown();
    set_command_tap(nullptr);
    set_draw_done_callback(nullptr);
    g_gxState = {};
  }

  static void Restart(ProcessingMode mode) {
    shutdown();
    init(mode);
  }
};

TEST_F(Fifo, EveryModeProcessesEachByteOnceAndInOrder) {
  for (const auto mode : {ProcessingMode::Deferred, ProcessingMode::Inline, ProcessingMode::Threaded}) {
    Restart(mode);
    g_tapped.clear();
    g_drawsDone = 0;
    base::BigEndianWriter expected;
    for (std::uint32_t frame = 0; frame < 20; ++frame) {
      begin_frame();
      for (std::uint32_t i = 0; i < frame * 1000; ++i) { // the later frames outgrow the buffer while it is read
        const std::uint32_t command = i % 1000 == 0 ? 0x45000002 : 0x51000000 + i;
        write_bp(command);
        expected.U8(GX_CMD_LOAD_BP).U32(command);
        if (i % 7 == 0) finish_draw();
      }
      drain();
      end_frame();
      ASSERT_EQ(g_tapped.size(), expected.size());
      ASSERT_EQ(get_buffer_size(), 0);
    }
    EXPECT_TRUE(g_tapped == expected.bytes());
    EXPECT_EQ(g_drawsDone, 190);
    EXPECT_EQ(g_gxState.clearDepth, 18999);
  }
}

TEST_F(Fifo, PublishesOnlyInAFrameOutsideAListAndNotWhenDeferred) {
  const auto processed = [] {
    write_u8(GX_CMD_NOP);
    publish();
    return g_tapped.size();
  };
  Restart(ProcessingMode::Deferred);
  begin_frame();
  EXPECT_EQ(processed(), 0);

  Restart(ProcessingMode::Inline);
  EXPECT_EQ(processed(), 0);
  begin_frame();
  std::array<std::uint8_t, 32> list;
  begin_display_list(list.data(), list.size());
  EXPECT_EQ(processed(), 0);
  end_display_list();
  EXPECT_EQ(processed(), 2);
}

TEST_F(Fifo, TheWorkerReportsADrawDoneWithoutADrainAndFinishesBeforeItStops) {
  Restart(ProcessingMode::Threaded);
  begin_frame();
  GXSetDrawDone();
  while (g_drawsDone == 0) std::this_thread::yield();
  GXSetDrawDone();
  shutdown();
  EXPECT_EQ(g_drawsDone, 2);
  GXDrawDone();
  EXPECT_EQ(g_drawsDone, 3);
}

TEST_F(Fifo, ADrawSyncTokenIsReadOnceAllBeforeItIsDone) {
  Restart(ProcessingMode::Threaded);
  begin_frame();
  GXSetDrawDone();
  GXSetDrawSync(7);
  EXPECT_EQ(GXReadDrawSync(), 7);
  EXPECT_EQ(g_drawsDone, 1);
}

TEST_F(Fifo, PatchesAndDiscardsOnlyWhatIsNotPublished) {
  Restart(ProcessingMode::Inline);
  begin_frame();
  write_bp(0x51, 1);
  EXPECT_EQ(FatalOf([] { patch_u32(2, 0); }), "fifo::patch_u32: invalid patch offset 2 (buffer size 5)");
  EXPECT_THAT(FatalOf([] { patch_u32(0xFFFFFFFE, 0); }), HasSubstr("invalid patch offset"));
  patch_u32(1, 0x51000203);
  publish();
  EXPECT_EQ(FatalOf([] { patch_u32(1, 0); }), "fifo::patch_u32: offset 1 is below the published watermark");

  write_bp(0x51, 4);
  clear_buffer();
  write_u8(GX_CMD_NOP);
  drain();
  EXPECT_THAT(g_tapped, testing::ElementsAre(0x61, 0x51, 0, 2, 3, 0));
}

TEST_F(Fifo, AListIsPaddedOrIfAnythingIsLostEmpty) {
  Restart(ProcessingMode::Deferred);
  const auto record = [](base::Bytes& memory) {
    begin_display_list(memory.data(), static_cast<std::uint32_t>(memory.size()));
    for (int i = 0; i < 4; ++i) write_u64(~std::uint64_t{0});
    write_u32(0x01010101);
    write_u8(2);
    return end_display_list();
  };
  for (const std::size_t size : {37u, 40u, 64u}) {
    base::Bytes memory(size, 9);
    EXPECT_EQ(record(memory), 64);
    EXPECT_EQ(std::ranges::count(memory, 0), size - 37);
  }

  base::Bytes small(35, 9);
  EXPECT_EQ(record(small), 0);
  EXPECT_EQ(small[32], 9) << "a write has landed behind the one that was lost";
  EXPECT_EQ(get_buffer_size(), 0);
}

} // namespace
} // namespace duvire::gx::fifo
