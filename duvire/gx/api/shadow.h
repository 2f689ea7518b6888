// What the graphics calls remember of the registers. The command processor never sees it.
#pragma once

#include <array>
#include <cstdint>

// Registers are kept as they are sent: those of the BP with their number in the top byte.
struct GXData {
  // The bits of `dirtyState`: what `__GXSetDirtyState` has to send.
  static constexpr std::uint32_t kDirtyScales = 0x01, kDirtyBpMask = 0x02, kDirtyGenMode = 0x04, kDirtyVcd = 0x08,
                                 kDirtyVat = 0x10;

  std::uint16_t lastWriteBp;
  std::uint32_t vcdLo, vcdHi;
  std::array<std::uint32_t, 8> vatA, vatB, vatC;
  std::uint32_t linePointSize;
  std::uint32_t mtxIndexA, mtxIndexB;
  std::array<std::uint32_t, 2> chanColorAmb, chanColorMat;
  std::array<std::uint32_t, 8> suScaleS, suScaleT;
  std::uint8_t manualScaleMask;
  std::uint32_t scissor0, scissor1;
  std::array<std::uint32_t, 8> tref;
  std::uint32_t indRef;
  std::uint32_t bpMask;
  std::array<std::uint32_t, 2> indScale;
  std::array<std::uint32_t, 16> tevColor, tevAlpha;
  std::array<std::uint32_t, 8> ksel;
  std::uint32_t cmode0, cmode1, zMode, peCtrl;
  std::uint32_t copyControl;
  std::uint32_t alphaReadMode;
  std::uint32_t genMode;
  std::array<std::uint32_t, 8> texImage0, texMode0;
  std::array<std::uint32_t, 16> tevTexMap;
  std::uint32_t nrmType;
  std::uint8_t hasNrms, hasBiNrms;
  std::uint32_t projType;
  std::array<float, 6> projMtx;
  float vpLeft, vpTop, vpWd, vpHt, vpNearz, vpFarz;
  float zScale, zOffset;
  std::uint8_t dirtyVat; // a bit for each vertex format
  std::uint32_t dirtyState;
  std::uint16_t drawSync; // the latest token
};

extern "C" GXData* __gx;
