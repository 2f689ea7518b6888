#include "duvire/gx/state/interpolation.h"

#include "duvire/gx/fifo/tests/in_frame.h"

namespace duvire::gx {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;

struct Thing {
  std::uint64_t id;
  float x; // where it stands
  std::uint64_t loose = 0;
  bool direct = false;
};
using Picture = std::vector<Thing>;
constexpr float kPlain = -1;

// Stands in for the draws, which only announce themselves and ask for their matrices.
class Interpolation : public testing::Test {
protected:
  Interpolation() { g_gxState.proj[0] = 10; }
  ~Interpolation() override {
    interp_set_mode(DUVIRE_INTERP_OFF, 0);
    g_gxState = {};
  }

  // Returns for each thing where it is blended from.
  static std::vector<float> Draw(const Picture& picture, DuvireInterpMode mode, float blend = 0.5f) {
    interp_set_mode(mode, blend);
    std::vector<float> earlier;
    for (const Thing& thing : picture) {
      g_gxState.pnMtx[0].pos = {1, 0, 0, thing.x, 0, 1, 0, 0, 0, 0, 1, -10};
      interp_set_draw(thing.id, thing.loose, thing.direct);
      const InterpMatrices* const matrices = interp_for_uniform(&blend);
      earlier.push_back(matrices ? matrices->mtx[0].pos[3] : kPlain);
      interp_draw_done(1);
    }
    interp_end_picture();
    return earlier;
  }

  static std::vector<float> Blend(std::initializer_list<Picture> pictures) {
    interp_set_mode(DUVIRE_INTERP_OFF, 0);
    for (const Picture& picture : pictures) Draw(picture, DUVIRE_INTERP_RECORD);
    return Draw(*std::rbegin(pictures), DUVIRE_INTERP_BLEND);
  }

  static DuvireInterpInfo Info() {
    DuvireInterpInfo info;
    interp_info(&info);
    return info;
  }
};

TEST_F(Interpolation, BlendsWhatMovedAndNotWhatStoodJumpedOrIsNew) {
  EXPECT_THAT(Blend({{{1, 1}, {2, 2}, {3, 3}}, {{3, 30}, {4, 4}, {2, 2}, {1, 2}, {0, 0}}}),
              ElementsAre(kPlain, kPlain, kPlain, 1, kPlain));
  EXPECT_THAT(Info(), FieldsAre(2, 5, 5, 3, 1, 1, 0, 2, 0, 0, 0, 0, 1));

  EXPECT_THAT(Draw({{1, 2}}, DUVIRE_INTERP_BLEND, 1), ElementsAre(kPlain));
  std::uint32_t blended, plain;
  interp_replay_counts(&blended, &plain);
  EXPECT_THAT(std::pair(blended, plain), FieldsAre(1, 3));

  EXPECT_THAT(Draw({{1, 2.5f}}, DUVIRE_INTERP_BLEND), ElementsAre(kPlain));
  EXPECT_EQ(Info().slipped, 1);
}

TEST_F(Interpolation, IsNotReadyAfterACut) {
  Blend({{{1, 1}, {2, 2}, {3, 3}}, {{1, 2}, {2, 20}, {3, 30}}});
  EXPECT_EQ(Info().ready, 0);
  for (const auto& [scale, jumps] : {std::pair{12.f, 0u}, {17.f, 1u}}) {
    g_gxState.proj[0] = scale;
    Draw({{1, 2}}, DUVIRE_INTERP_RECORD);
    EXPECT_THAT(std::pair(Info().jumped, Info().ready), FieldsAre(jumps, !jumps));
  }
}

TEST_F(Interpolation, MatchesTwinsOnlyWhereTheirOrderIsCertain) {
  EXPECT_THAT(Blend({{{1, 1}, {1, 3}}, {{1, 2}, {1, 4}}}), ElementsAre(1, 3));
  EXPECT_THAT(Blend({{{1, 1}, {1, 3}}, {{1, 2}}}), ElementsAre(kPlain));
  EXPECT_THAT(Blend({{{1, 1}, {1, 1}}, {{1, 2}}}), ElementsAre(1));
}

TEST_F(Interpolation, MatchesAShapeWhoseArraysHaveMoved) {
  EXPECT_THAT(Blend({{{1, 1, 9}}, {{2, 2, 9}, {3, 2, 9}}}), ElementsAre(1, 1));
  EXPECT_THAT(Blend({{{1, 1, 9}, {2, 3, 9}}, {{3, 2, 9}, {4, 4, 9}}}), ElementsAre(1, 3));
  // The first one's partner by order is still drawn, so it is another thing.
  EXPECT_THAT(Blend({{{1, 1, 9}, {2, 3, 9}}, {{3, 2, 9}, {1, 4, 9}}}), ElementsAre(kPlain, 1));
}

TEST_F(Interpolation, BlendsADirectDrawOnlyInATinyOrSteadyMotion) {
  const auto at = [](float x) { return Picture{{1, x, 9, true}}; };
  EXPECT_THAT(Blend({at(1), at(1.05f)}), ElementsAre(1));
  EXPECT_THAT(Blend({at(1), at(2)}), ElementsAre(kPlain));
  EXPECT_THAT(Blend({at(1), at(2), at(3.2f)}), ElementsAre(2));
  EXPECT_THAT(Blend({at(1), at(2), at(1)}), ElementsAre(kPlain));
  EXPECT_THAT(std::pair(Info().motion_rejected, Info().ready), FieldsAre(1, 0));
}

class InterpolatedDraws : public InFrame {
protected:
  ~InterpolatedDraws() override { interp_set_mode(DUVIRE_INTERP_OFF, 0); }
};

TEST_F(InterpolatedDraws, AreKnownAgainWhileTheyFadeAndAfterTheyHaveJoined) {
  const auto picture = [](DuvireInterpMode mode, float x, std::uint8_t shade) {
    interp_set_mode(mode, 0.5f);
    const float place[3][4]{{1, 0, 0, x}, {0, 1, 0, 0}, {0, 0, 1, -10}};
    GXLoadPosMtxImm(place, GX_PNMTX0);
    testkit::UsePerspective();
    testkit::UseColoredVertices();
    testkit::DrawRect({0, 0, 1, 1}, {shade, 0, 0, 0});
    GXSetTevOp(GX_TEVSTAGE0, GX_REPLACE);
    testkit::DrawCube();
    GXCopyDisp(nullptr, false);
    NextFrame();
  };
  picture(DUVIRE_INTERP_RECORD, 0, 1);
  picture(DUVIRE_INTERP_RECORD, 0.05f, 2);
  picture(DUVIRE_INTERP_BLEND, 0.05f, 2);
  interp_set_mode(DUVIRE_INTERP_RECORD, 0);

  std::uint32_t blended, plain;
  interp_replay_counts(&blended, &plain);
  EXPECT_THAT(std::pair(blended, plain), FieldsAre(2, 0));
}

} // namespace
} // namespace duvire::gx
