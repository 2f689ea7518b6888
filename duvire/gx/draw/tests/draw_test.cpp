#include "duvire/gx/draw/draw.h"

#include <random>

#include "duvire/gx/draw/arrays.h"
#include "duvire/gx/fifo/tests/in_frame.h"
#include "duvire/gx/texture/cache.h"
#include "duvire/os/os.h"

namespace duvire::gx::fifo {
namespace {

using namespace testkit;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::uint32_t kUnsized = ArrayState::kUnsized;

TEST(Indices, MakeTrianglesOfEveryPrimitive) {
  const auto indices = [](GXPrimitive primitive, std::uint16_t count) {
    ByteBuffer buffer;
    std::vector<std::uint16_t> result(prepare_idx_buffer(buffer, primitive, 10, count));
    EXPECT_EQ(buffer.size(), 2 * result.size());
    std::ranges::copy(buffer.bytes(), reinterpret_cast<std::uint8_t*>(result.data()));
    return result;
  };
  EXPECT_THAT(indices(GX_TRIANGLESTRIP, 5), ElementsAre(10, 11, 12, 12, 11, 13, 12, 13, 14));
  EXPECT_THAT(indices(GX_TRIANGLEFAN, 4), ElementsAre(10, 11, 12, 10, 12, 13));
  EXPECT_THAT(indices(GX_TRIANGLEFAN, 2), ElementsAre(10, 11));
  EXPECT_THAT(indices(GX_QUADS, 8), ElementsAre(10, 11, 12, 12, 13, 10, 14, 15, 16, 16, 17, 14));
  EXPECT_THAT(indices(GX_LINES, 6), ElementsAre(0, 1, 3, 3, 2, 0));
  EXPECT_THAT(indices(GX_QUADS, 0), IsEmpty());
  EXPECT_EQ(indices(GX_TRIANGLESTRIP, 65535).size(), 3 * 65533);
}

class Drawing : public InFrame {
protected:
  Drawing() { UseColoredVertices(); }

  // Draws vertices of zeros.
  static void Draw(GXPrimitive primitive, std::uint16_t count, GXVtxFmt format = GX_VTXFMT0) {
    GXDrawDone();
    const base::Bytes vertices(count * calc_vtx_size(format));
    duvire_begin_draw(primitive, format, count);
    write_data_grow(vertices.data(), static_cast<std::uint32_t>(vertices.size()));
  }

  // Gives each position 12 bytes.
  static void UsePositions(const void* array, std::uint32_t size) {
    GXSetVtxDesc(GX_VA_POS, GX_INDEX16);
    GXSetArray(GX_VA_POS, array, size, 12, false);
  }
  static void DrawPositions(std::initializer_list<unsigned> indices) {
    duvire_begin_draw(GX_TRIANGLES, GX_VTXFMT0, static_cast<std::uint16_t>(indices.size()));
    for (const unsigned index : indices) {
      PutIndex16(index);
      duvire_put_color(kRed);
    }
    drain();
  }
  gfx::Range Uploaded() const { return state_.arrays[GX_VA_POS].uploadRange; }

  static base::ByteView Buffer(gfx::detail::Region region, gfx::Range range) {
    return gfx::detail::g_recorder.packet->buffers[region].bytes().subspan(range.offset, range.size);
  }

  static std::vector<std::string> Recorded() {
    drain();
    std::vector<std::string> lines = DescribeFrame();
    std::erase(lines, "pass: EFB");
    return lines;
  }
};

TEST_F(Drawing, TrianglesJoinAndGetIndicesOnlyWhenSomethingElseDoes) {
  Draw(GX_TRIANGLES, 3);
  Draw(GX_TRIANGLES, 3);
  EXPECT_THAT(Recorded(), ElementsAre("draw: 6 vertices in 96 bytes"));
  Draw(GX_TRIANGLEFAN, 4);
  Draw(GX_QUADS, 0);
  Draw(GX_TRIANGLES, 3);
  EXPECT_THAT(Recorded(), ElementsAre("draw: 13 vertices in 208 bytes, indices 0 1 2 3 4 5 6 7 8 6 8 9 10 11 12"));
}

TEST_F(Drawing, WhatComesBetweenTwoDrawsKeepsThemApart) {
  const std::function<void()> between[]{
      [] { GXSetTevColor(GX_TEVREG0, kRed); }, [] { GXSetScissor(1, 1, 9, 9); }, GXInvalidateVtxCache,
      [] { Draw(GX_TRIANGLES, 2); }, // joins, and leaves a triangle unfinished
      [] { Draw(GX_TRIANGLESTRIP, 65531); },
  };
  Draw(GX_TRIANGLES, 3);
  for (std::size_t draws = 1; const auto& step : between) {
    step();
    Draw(GX_TRIANGLES, 3);
    EXPECT_EQ(Draws().size(), ++draws);
  }
  Draw(GX_TRIANGLES, 3, GX_VTXFMT1);
  EXPECT_EQ(Draws().back().vtxCount, 3);
}

TEST_F(Drawing, CullingAllFacesLeavesLinesAndPoints) {
  GXSetCullMode(GX_CULL_ALL);
  Draw(GX_TRIANGLES, 3);
  Draw(GX_POINTS, 5);
  ASSERT_EQ(Draws().size(), 1);
  EXPECT_EQ(Draws()[0].instanceCount, 5);
}

TEST_F(Drawing, LinesAndPointsAreInstancesOfOneQuad) {
  Draw(GX_TRIANGLES, 3);
  for (const GXPrimitive primitive : {GX_LINES, GX_LINESTRIP, GX_POINTS}) Draw(primitive, 5);
  Draw(GX_LINESTRIP, 0);
  Draw(GX_LINES, 2);
  Draw(GX_TRIANGLES, 3);
  std::vector<std::uint32_t> instances;
  for (const DrawData& draw : Draws()) instances.push_back(draw.instanceCount);
  EXPECT_THAT(instances, ElementsAre(1, 2, 4, 5, 0, 1, 1));
  EXPECT_NE(Draws()[0].pipeline, Draws()[3].pipeline);
}

TEST_F(Drawing, SizedAndIndexedDrawsAreRecordedAndOneWithoutIndicesLeavesNoHole) {
  const auto write_vertices = [](std::uint32_t count) {
    for (std::uint32_t i = 0; i < 2 * count; ++i) write_u64(0);
  };
  GXFlush();
  write_extension(GX_DUVIRE_DRAW_SIZED, std::uint8_t{GX_TRIANGLES}, 48u);
  write_vertices(3);
  write_extension(GX_DUVIRE_DRAW_INDEXED, std::uint8_t{GX_TRIANGLES}, std::uint16_t{2}, 0u);
  write_vertices(2);
  Draw(GX_TRIANGLES, 3);
  write_extension(GX_DUVIRE_DRAW_INDEXED, std::uint8_t{GX_TRIANGLES}, std::uint16_t{2}, 3u, std::uint16_t{0x100},
                  std::uint16_t{0}, std::uint16_t{0x100});
  write_vertices(2);
  EXPECT_THAT(Recorded(), ElementsAre("draw: 6 vertices in 96 bytes", "draw: 2 vertices in 32 bytes, indices 1 0 1"));
  EXPECT_EQ(Draws()[1].vertRange.offset, 96);
}

TEST_F(Drawing, AbsentVerticesAreTakenOut) {
  UsePositions(MEM1Start, kUnsized);
  DrawPositions({0xFFFF, 0xFFFF});
  EXPECT_THAT(Draws(), IsEmpty());
  DrawPositions({1, 0xFFFF, 0xFF, 0xFFFF, 2});
  EXPECT_THAT(Buffer(gfx::detail::kVertexRegion, Draws().at(0).vertRange),
              ElementsAre(0, 1, 255, 0, 0, 255, 0, 255, 255, 0, 0, 255, 0, 2, 255, 0, 0, 255));
}

TEST_F(Drawing, AnArrayWithoutASizeIsUploadedAsFarAsItIsUsed) {
  UsePositions(MEM1Start, kUnsized);
  DrawPositions({0, 9, 2});
  EXPECT_EQ(Uploaded().size, 120);
  DrawPositions({0, 1, 9});
  EXPECT_EQ(Draws().size(), 1);
  DrawPositions({0, 1, 10});
  EXPECT_EQ(Uploaded().size, 132);
  EXPECT_EQ(Draws().at(1).drawInfo[DrawData::kFirstArray], Uploaded().offset);
  EXPECT_NE(Uploaded().offset, 0);
}

TEST_F(Drawing, NoArrayIsReadBeyondItsSizeOrMainMemory) {
  const base::Bytes small(24);
  const struct {
    const void* data;
    std::uint32_t size, uploaded;
  } cases[]{{small.data(), 24, 24},
            {MEM1End - 30, kUnsized, 30},
            {MEM1End - 30, 600, 30},
            {nullptr, 600, 0},
            {nullptr, kUnsized, 0}};
  for (const auto& [data, size, uploaded] : cases) {
    UsePositions(data, size);
    DrawPositions({0, 1, 0xFFFE});
    EXPECT_EQ(Uploaded().size, uploaded);
  }
}

TEST_F(Drawing, TheSameBytesAreStoredOnceAndChangedOnesAgain) {
  base::Bytes array(100);
  const gfx::Range first = push_array(array);
  EXPECT_EQ(push_array(array), first);
  array[99] = 1;
  EXPECT_NE(push_array(array), first);

  // Within a batch an array is known by its address; in the next one it may have changed.
  UsePositions(array.data(), 96);
  DrawPositions({0, 1, 2});
  array[0] = 7;
  for (int i = 0; i < 2; ++i) {
    GXInvalidateVtxCache();
    duvire_begin_draw(GX_TRIANGLES, GX_VTXFMT0, 0);
  }
  const std::vector<DrawData> draws = Draws();
  EXPECT_EQ(draws.at(1).drawInfo[DrawData::kFirstArray], draws.at(2).drawInfo[DrawData::kFirstArray]);
  EXPECT_EQ(Buffer(gfx::detail::kStorageRegion, Uploaded())[0], 7);

  NextFrame();
  DrawPositions({0, 1, 2});
  EXPECT_EQ(gfx::storage_used(), 96);
}

TEST_F(Drawing, BothScansFindTheLargestIndex) {
  std::mt19937 random(1);
  GXSetVtxAttrFmt(GX_VTXFMT0, GX_VA_NRM, GX_NRM_NBT3, GX_S8, 0);
  for (const GXAttrType type : {GX_INDEX8, GX_INDEX16}) {
    GXSetVtxDesc(GX_VA_POS, type);
    GXSetVtxDesc(GX_VA_NRM, type);
    GXDrawDone();
    const std::uint32_t width = type == GX_INDEX8 ? 1 : 2, all_ones = (1u << 8 * width) - 1;
    ASSERT_EQ(calc_vtx_size(GX_VTXFMT0), 4 * width + 4);

    base::BigEndianWriter bytes;
    std::uint32_t positions = 0, normals = 0;
    for (std::uint16_t count = 1; count < 40; ++count) {
      for (int i = 0; i < 4; ++i) {
        const std::uint32_t index =
            count % 30 == 0 ? all_ones : static_cast<std::uint32_t>(random() % (all_ones / 40 * count));
        width == 1 ? bytes.U8(static_cast<std::uint8_t>(index)) : bytes.U16(static_cast<std::uint16_t>(index));
        if (i != 0) normals = std::max(normals, index + 1);
        if (i == 0 && index != all_ones) positions = std::max(positions, index + 1);
      }
      const Vertices vertices{vertex_layout(GX_VTXFMT0), bytes.U32(~0u).bytes(), count};
      for (const Scan scan : {Scan::Plain, Scan::Unrolled}) {
        EXPECT_EQ(elements_used(vertices, GX_VA_POS, scan), positions);
        EXPECT_EQ(elements_used(vertices, GX_VA_NRM, scan), normals);
      }
    }
  }
}

TEST_F(Drawing, ADrawWithoutRoomIsLeftOutAndTheFrameStillEnds) {
  const std::pair<const char*, std::function<void(std::uint32_t)>> ways[]{
      {"vertex buffer is full", [](std::uint32_t) { Draw(GX_TRIANGLES, 3000); }},
      {"index buffer is full", [](std::uint32_t) { Draw(GX_TRIANGLESTRIP, 3000, GX_VTXFMT1); }},
      {"uniform buffer is full",
       [](std::uint32_t i) {
         GXSetTevColor(GX_TEVREG0, {static_cast<std::uint8_t>(i), 0, 0, 0});
         Draw(GX_TRIANGLES, 3);
       }},
      {"storage buffer is full (",
       [](std::uint32_t i) {
         UsePositions(MEM1Start + i, i < 15 ? 1 << 20 : 17 << 20);
         DrawPositions({0, 1, 2});
       }},
  };
  for (const auto& [warning, draw] : ways) {
    // Only every thousandth loss is told.
    for (std::uint32_t i = 0; i < 20000 && log_.Count(warning) == 0; ++i) draw(i);
    for (std::uint32_t i = 100; i < 600; ++i) draw(i);
    GXCopyDisp(nullptr, true);
    NextFrame();
    EXPECT_EQ(log_.Count(warning), 1) << warning;
  }
}

TEST_F(Drawing, OnlyWhatHasChangedIsMadeAnew) {
  GXTexObj texture = QuarteredTexture(), other;
  GXInitTexObj(&other, MEM1Start, 4, 4, GX_TF_I8, GX_CLAMP, GX_CLAMP, false);
  UseTexture(texture);
  Draw(GX_POINTS, 1);
  const auto renewed = [](const std::function<void()>& change) {
    const DrawData before = Draws().back();
    change();
    Draw(GX_POINTS, 1);
    const DrawData after = Draws().back();
    return std::string(after.pipeline != before.pipeline ? "P" : "") +
           (after.bindGroups != before.bindGroups ? "T" : "") + (after.uniformRange != before.uniformRange ? "U" : "");
  };
  EXPECT_EQ(renewed([] { GXSetCurrentMtx(6); }), "");
  EXPECT_EQ(Draws().back().drawInfo[DrawData::kCurrentMatrix], 2);
  EXPECT_EQ(renewed(texture::invalidate_bindings), "");
  EXPECT_EQ(renewed(UsePerspective), "U");
  EXPECT_EQ(renewed([&] { GXLoadTexObj(&other, GX_TEXMAP0); }), "TU");
  EXPECT_EQ(renewed([] { GXSetColorUpdate(false); }), "PU");
  EXPECT_EQ(renewed([] { GXSetTevOp(0, GX_PASSCLR); }), "PTU");

  NextFrame();
  Draw(GX_POINTS, 1);
  EXPECT_EQ(Draws().at(0).uniformRange.offset, 0);
}

TEST_F(Drawing, RangeFogGetsOneTableForEachSetting) {
  constexpr std::uint16_t kTable[10]{64, 64, 64, 64, 64, 64, 64, 64, 128, 192};
  for (const std::uint16_t center : std::array<std::uint16_t, 3>{320, 320, 0}) {
    GXSetFogRangeAdj(true, center, kTable);
    Draw(GX_POINTS, 1);
  }
  const std::vector<DrawData> draws = Draws();
  EXPECT_EQ(draws.at(1).drawInfo[DrawData::kFogTableWord], 0);
  EXPECT_EQ(draws.at(2).drawInfo[DrawData::kFogTableWord], 640);

  std::array<float, 640> factors;
  std::ranges::copy(Buffer(gfx::detail::kStorageRegion, {0, sizeof factors}),
                    reinterpret_cast<std::uint8_t*>(factors.data()));
  EXPECT_NEAR(factors[320], 1, 1e-5);
  EXPECT_NEAR(factors[0], std::sqrt(2), 2e-3);
  EXPECT_NEAR(factors[373], std::hypot(1, 0.16719 / 1.4953), 1e-4); // between two entries of the table
}

TEST_F(Drawing, ClearsTakeTheAlphaOnlyWhereThereIsOne) {
  const auto last_clear = [] {
    write_extension(GX_DUVIRE_CLEAR_RECT, std::uint8_t{GX_DUVIRE_CLEAR_ALPHA}, 1u, 2u, 3u, 4u, 0x000000FFu, 0u);
    return Recorded();
  };
  EXPECT_THAT(last_clear(), IsEmpty());
  GXSetPixelFmt(GX_PF_RGBA6_Z24, GX_ZC_LINEAR);
  EXPECT_THAT(last_clear(), ElementsAre("clear: 1 2 3 4"));
  ClearScreen(kRed);
  EXPECT_EQ(Recorded().back(), "clear: 0 0 640 528"); // the lines below the picture too
}

} // namespace
} // namespace duvire::gx::fifo
