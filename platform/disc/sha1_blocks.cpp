#include "platform/disc/sha1_blocks.h"

#include "base/bytes.h"

#include <array>
#include <bit>

#if defined(__x86_64__)
#include <cpuid.h>
#include <immintrin.h>
#endif

namespace port_sha1 {

void AddBlocksAnywhere(std::uint32_t* state, const std::uint8_t* data, std::size_t blocks) {
  for (; blocks > 0; --blocks, data += kBlock) {
    const base::BigEndian in({data, kBlock});
    std::array<std::uint32_t, 80> words;
    for (std::size_t i = 0; i < 16; ++i) words[i] = in.U32(4 * i);
    for (std::size_t i = 16; i < 80; ++i) {
      words[i] = std::rotl(words[i - 3] ^ words[i - 8] ^ words[i - 14] ^ words[i - 16], 1);
    }
    auto [a, b, c, d, e] = std::to_array({state[0], state[1], state[2], state[3], state[4]});
    const auto round = [&](std::uint32_t mixed, std::uint32_t constant, std::uint32_t word) {
      const std::uint32_t next = std::rotl(a, 5) + mixed + e + constant + word;
      e = d;
      d = c;
      c = std::rotl(b, 30);
      b = a;
      a = next;
    };
    for (std::size_t i = 0; i < 20; ++i) round((b & c) | (~b & d), 0x5A827999, words[i]);
    for (std::size_t i = 20; i < 40; ++i) round(b ^ c ^ d, 0x6ED9EBA1, words[i]);
    for (std::size_t i = 40; i < 60; ++i) round((b & c) | (b & d) | (c & d), 0x8F1BBCDC, words[i]);
    for (std::size_t i = 60; i < 80; ++i) round(b ^ c ^ d, 0xCA62C1D6, words[i]);
    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
    state[4] += e;
  }
}

#if defined(__x86_64__)
namespace {

// Does twenty rounds, four at a time, with one of the algorithm's four functions. `words` is a ring with the last
// sixteen words of the message schedule.
template <int kFunction>
[[gnu::target("sha,sse4.1"), gnu::always_inline]] inline void TwentyRounds(__m128i& abcd, __m128i& e, __m128i* words) {
#pragma GCC unroll 5
  for (int i = kFunction * 5; i < kFunction * 5 + 5; ++i) {
    __m128i& next = words[i % 4];
    if (i >= 4) {
      next = _mm_xor_si128(_mm_sha1msg1_epu32(next, words[(i + 1) % 4]), words[(i + 2) % 4]);
      next = _mm_sha1msg2_epu32(next, words[(i + 3) % 4]);
    }
    const __m128i with_e = i == 0 ? _mm_add_epi32(e, next) : _mm_sha1nexte_epu32(e, next);
    e = abcd;
    abcd = _mm_sha1rnds4_epu32(abcd, with_e, kFunction);
  }
}

[[gnu::target("sha,sse4.1")]] void AddBlocksInHardware(std::uint32_t* state, const std::uint8_t* data,
                                                       std::size_t blocks) {
  constexpr int kReverse = 0x1B;
  const __m128i big_endian = _mm_set_epi64x(0x0001020304050607, 0x08090A0B0C0D0E0F);
  __m128i abcd = _mm_shuffle_epi32(_mm_loadu_si128(reinterpret_cast<const __m128i*>(state)), kReverse);
  __m128i e = _mm_set_epi32(static_cast<int>(state[4]), 0, 0, 0);
  for (; blocks > 0; --blocks, data += kBlock) {
    const __m128i abcd_before = abcd;
    const __m128i e_before = e;
    __m128i words[4];
    for (int i = 0; i < 4; ++i) {
      words[i] = _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i*>(data) + i), big_endian);
    }
    TwentyRounds<0>(abcd, e, words);
    TwentyRounds<1>(abcd, e, words);
    TwentyRounds<2>(abcd, e, words);
    TwentyRounds<3>(abcd, e, words);
    e = _mm_sha1nexte_epu32(e, e_before);
    abcd = _mm_add_epi32(abcd, abcd_before);
  }
  _mm_storeu_si128(reinterpret_cast<__m128i*>(state), _mm_shuffle_epi32(abcd, kReverse));
  state[4] = static_cast<std::uint32_t>(_mm_extract_epi32(e, 3));
}

bool HasShaInstructions() {
  constexpr unsigned kSse41 = 1U << 19; // a bit of leaf 1, ecx
  constexpr unsigned kSha = 1U << 29;   // a bit of leaf 7, ebx
  unsigned eax = 0, ebx = 0, ecx = 0, edx = 0;
  if (__get_cpuid(1, &eax, &ebx, &ecx, &edx) == 0 || (ecx & kSse41) == 0) return false;
  return __get_cpuid_count(7, 0, &eax, &ebx, &ecx, &edx) != 0 && (ebx & kSha) != 0;
}

} // namespace

AddBlocks AddBlocksByInstruction() { return HasShaInstructions() ? AddBlocksInHardware : nullptr; }
#else
AddBlocks AddBlocksByInstruction() { return nullptr; }
#endif

} // namespace port_sha1
