/*
 * Makes sound files field by field, and the four parts of a sound bank that refer to each other.
 * Effects in the project name macros of the pool, these start samples by id, and the directory
 * says where each sample lies in the sample file. Offsets are worked out from the sizes of the
 * fields written, so a new field must change the matching constant too.
 */
#include "testkit/sound.h"

#include "base/files.h"
#include "testkit/noise.h"

#include <stdexcept>

namespace testkit {
namespace {

constexpr std::size_t kSampleFileSize = 80 + 96 + 160 + 80;

struct BankSample {
  std::uint16_t id;
  std::uint32_t offset, count, loop_start, loop_length;
};
// 140 samples take 80 bytes and 280 take 160. So sample 6 starts at 80 + 96 = 176, sample 7 at 176
// + 160 = 336, and the file ends at 416.
constexpr BankSample kSamples[] = {{5, 0, 140, 0, 0}, {6, 176, 280, 28, 252}, {7, 336, 140, 0, 0}};

base::Bytes BankDirectory() {
  constexpr std::uint32_t kEntrySize = 32, kBlockSize = 40, kNote = 60;
  constexpr std::uint32_t kFirstBlock = std::size(kSamples) * kEntrySize + 4;
  base::BigEndianWriter out;
  for (const BankSample& sample : kSamples) {
    // The blocks stand behind the end mark, at 100, 140 and 180. The ids must rise by one, or an
    // entry points at the wrong block.
    const std::uint32_t block = kFirstBlock + (sample.id - kSamples[0].id) * kBlockSize;
    out.U16(sample.id).U16(0).U32(sample.offset).U32(0).U32(kNote << 24 | 32000).U32(sample.count);
    out.U32(sample.loop_start).U32(sample.loop_length).U32(block);
  }
  out.U32(0xFFFFFFFF);
  for ([[maybe_unused]] const BankSample& sample : kSamples) {
    out.U16(8).U8(0).U8(0).U16(0).U16(0);
    for (int pair = 0; pair < 8; ++pair) out.U16(1024).U16(0);
  }
  return out.Take();
}

// Makes two groups. The tables of their effects stand behind both.
base::Bytes BankProject() {
  // A table has 4 bytes and 10 for each effect, so the first ends at 80 + 24 = 104.
  constexpr std::uint32_t kGroupSize = 40, kFirstTable = 2 * kGroupSize, kSecondTable = kFirstTable + 4 + 2 * 10;
  base::BigEndianWriter out;
  out.U32(kGroupSize).Zeros(24).U32(kFirstTable).Zeros(8);
  out.U32(0xFFFFFFFF).Zeros(24).U32(kSecondTable).Zeros(8);
  const auto add_effect = [&](std::uint16_t id, std::uint16_t macro) {
    out.U16(id).U16(macro).U8(4).U8(5).U8(6).Zeros(3);
  };
  out.U16(2).U16(0);
  add_effect(10, 1);
  add_effect(11, 2);
  out.U16(1).U16(0);
  add_effect(20, 3);
  return out.Take();
}

base::Bytes BankPool() {
  base::BigEndianWriter out;
  out.U32(16).Zeros(12);
  const auto start_sample = [&](std::uint16_t id) { out.U8(0).U16(id).U8(0x10).U32(0); };
  // A macro's size includes its own 8 bytes: with three starts and the other command that makes
  // 40.
  out.U32(40).U16(1).U16(0);
  start_sample(6);
  start_sample(5);
  start_sample(6);
  out.U32(0x12345678).U32(0); // this is another command
  out.U32(16).U16(2).U16(0);
  start_sample(7);
  out.U32(0xFFFFFFFF);
  return out.Take();
}

} // namespace

base::Bytes WavFile::Make() const {
  constexpr std::uint8_t kSubFormatTail[] = {0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
  const auto frame_size = static_cast<std::uint16_t>(channels * bits / 8);
  base::LittleEndianWriter out;
  out.Text("RIFF").U32(0).Text("WAVE");
  out.Text("fmt ").U32(extensible ? 40 : 16).U16(extensible ? 0xFFFE : format).U16(channels).U32(rate);
  out.U32(rate * frame_size).U16(frame_size).U16(bits);
  // 22 counts the bytes that follow it: 2 + 4 + 2 + 14. The real format stands here, since the
  // usual field holds 0xFFFE.
  if (extensible) out.U16(22).U16(bits).U32(0).U16(format).Add(kSubFormatTail);
  if (odd_chunk) out.Text("note").U32(3).Text("odd").U8(0);
  if (loop.second != 0) out.Text("smpl").U32(60).Zeros(28).U32(1).Zeros(12).U32(loop.first).U32(loop.second).Zeros(8);
  out.Text("data").U32(static_cast<std::uint32_t>(data.size())).Add(data);
  // The size leaves out the tag and itself, hence 8 less.
  out.Put(4, static_cast<std::uint32_t>(out.size() - 8));
  return out.Take();
}

base::Bytes SmallOgg() {
  std::error_code error;
  auto bytes = base::ReadFile(SMALL_OGG, 1 << 20, error);
  if (!bytes) throw std::runtime_error("no " SMALL_OGG);
  return *std::move(bytes);
}

SoundBank SmallSoundBank() { return {BankDirectory(), Noise(kSampleFileSize), BankProject(), BankPool()}; }

} // namespace testkit
