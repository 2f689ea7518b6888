#include "platform/disc_image/wia_groups.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace disc_image {
namespace {

// A lagged Fibonacci generator.
class Noise {
public:
  static constexpr std::size_t kWords = 521;
  static constexpr std::size_t kLag = 32;
  using Output = std::array<std::uint32_t, kWords>;

  explicit Noise(base::ByteView seed) {
    constexpr std::size_t kSeedWords = kNoiseSeed / 4;
    for (std::size_t i = 0; i < kSeedWords; ++i) words_[i] = base::BigEndian(seed).U32(4 * i);
    for (std::size_t i = kSeedWords; i < kWords; ++i) {
      words_[i] = words_[i - 17] << 23 ^ words_[i - 16] >> 9 ^ words_[i - 1];
    }
    for (int i = 0; i < 4; ++i) Advance();
  }

  void Advance() {
    for (std::size_t i = 0; i < kLag; ++i) words_[i] ^= words_[i + kWords - kLag];
    for (std::size_t i = kLag; i < kWords; ++i) words_[i] ^= words_[i - kLag];
  }

  // Writes the state in the disc's way: the second byte of a word is shifted by 18 bits, not by 16.
  void Write(Output& out) const {
    for (std::size_t i = 0; i < kWords; ++i) {
      const std::uint32_t word = (words_[i] & 0xFF00FFFF) | (words_[i] >> 2 & 0x00FF0000);
      out[i] = std::endian::native == std::endian::little ? __builtin_bswap32(word) : word;
    }
  }

private:
  std::array<std::uint32_t, kWords> words_{};
};

} // namespace

void MakeNoise(base::ByteView seed, std::uint64_t start, std::span<std::uint8_t> out) {
  Noise noise(seed);
  Noise::Output words;
  std::size_t skip = start % kClusterSize;
  for (; skip >= sizeof(words); skip -= sizeof(words)) noise.Advance();
  while (!out.empty()) {
    noise.Write(words);
    const std::size_t count = std::min(out.size(), sizeof(words) - skip);
    std::memcpy(out.data(), reinterpret_cast<const std::uint8_t*>(words.data()) + skip, count);
    out = out.subspan(count);
    skip = 0;
    noise.Advance();
  }
}

} // namespace disc_image
