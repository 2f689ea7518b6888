/*
 * Looks up a species' wave number, takes that entry out of the dump's cry archive and rebuilds it
 * as a header and a body for the game. An entry passes through cwar_first, which cuts out the wave
 * file, and parse_cwav, which collects its coefficients and frames for cry_build_zorv. Numbers
 * from the document are unchecked until has_wave compares them with the archive. Structural damage
 * throws, but sound data that ends early is kept as far as it goes.
 */
#include "engine/formats/n3ds/cries/dump_cries.h"

#include "base/text.h"
#include "engine/audio/adpcm.h"
#include "engine/formats/n3ds/fail.h"

#include <algorithm>
#include <cinttypes>
#include <stdexcept>

namespace n3ds {
namespace {

constexpr char kCryArchive[] = "a/0/7/3";
constexpr std::int64_t kFirstWaveEntry = 4368;
constexpr char kWaveList[] = "gen57_cry_waves.json";
constexpr char kArchiveCut[] = "a cry archive is cut short";

// Wave archives and wave files begin alike: with the places of a block of information and a block of data.
struct Blocks {
  std::uint64_t info; // both places lie behind the block's own tag and size
  std::uint64_t data;

  static Blocks read(const cmr::CheckedLittleEndian& in) {
    // A 64-bit constant keeps the sum from wrapping: a place of 0xFFFFFFF8 would otherwise become
    // 0 and look valid.
    constexpr std::uint64_t kBlockHead = 8;
    return {in.u32(24) + kBlockHead, in.u32(36) + kBlockHead};
  }
};

// The callback throws instead of returning a text. It keeps just the pointer, so the message must
// outlive the reader, as a literal does.
cmr::CheckedLittleEndian reader(base::ByteView bytes, const char* cut_short) {
  return {bytes, [cut_short](std::uint64_t, std::uint64_t) -> std::string { throw std::out_of_range(cut_short); }};
}

bool has_wave(const Garc& archive, std::int64_t wave) {
  // The first entry is subtracted from the count, not added to the wave, so a huge wave can't
  // overflow. An archive with fewer entries gives a negative limit and thus has no waves.
  return wave >= 0 && wave < static_cast<std::int64_t>(archive.count()) - kFirstWaveEntry;
}

} // namespace

std::optional<std::int64_t> listed_wave(const cmr::Json& waves, int nat) {
  const cmr::Json* const wave = waves.find(std::to_string(nat));
  if (!wave) return std::nullopt;
  if (wave->kind != cmr::Json::Kind::integer)
    throw Fail(base::Fmt("%s: the wave of %d is no whole number", kWaveList, nat));
  return wave->integer;
}

DumpCry dump_cry(Nuvo& nuvo, std::int64_t wave) {
  const Garc& archive = nuvo.garc(kCryArchive);
  if (!has_wave(archive, wave)) throw Fail(base::Fmt("%s: the dump has no cry %" PRId64, kWaveList, wave));
  return read_part("cry " + std::to_string(wave), [&] {
    // cwar_first returns a view into these bytes, so they must live until parse_cwav has copied
    // the frames.
    const base::Bytes entry = archive.read(static_cast<std::size_t>(kFirstWaveEntry + wave));
    DumpCry cry{.wave = static_cast<int>(wave)};
    cmr::cry_build_zorv(parse_cwav(cwar_first(entry)), cry.header, cry.body, cry.notes);
    return cry;
  });
}

std::map<int, DumpCry> dump_cries(Nuvo& nuvo, const cmr::Json& waves, const std::vector<int>& species) {
  const Garc& archive = nuvo.garc(kCryArchive);
  std::map<int, DumpCry> cries;
  for (const int nat : species) {
    const std::optional<std::int64_t> wave = listed_wave(waves, nat);
    // The check comes first because dump_cry throws for a wave that is not there. A damaged one
    // still ends the whole run.
    if (wave && has_wave(archive, *wave)) cries[nat] = dump_cry(nuvo, *wave);
  }
  return cries;
}

base::ByteView cwar_first(base::ByteView archive) {
  // The tag is checked before the throwing reader is used, so a file of three bytes is reported as
  // no CWAR.
  if (base::LittleEndian(archive).Text(0, 4) != "CWAR") throw Fail("a cry archive is not a CWAR");
  const cmr::CheckedLittleEndian in = reader(archive, kArchiveCut);
  const Blocks blocks = Blocks::read(in);
  if (in.u32(blocks.info) == 0) throw Fail("an empty cry archive");
  const std::uint64_t start = blocks.data + in.u32(blocks.info + 8), size = in.u32(blocks.info + 12);
  if (!in.holds(start, size)) throw Fail(kArchiveCut);
  return in.bytes(start, size);
}

cmr::CryStream parse_cwav(base::ByteView file) {
  if (base::LittleEndian(file).Text(0, 4) != "CWAV") throw Fail("a cry is not a CWAV");
  const cmr::CheckedLittleEndian in = reader(file, "a cry is cut short");
  const Blocks blocks = Blocks::read(in);
  cmr::CryStream stream{.rate = in.u32(blocks.info + 4), .samples = in.u32(blocks.info + 12)};
  if (in.u8(blocks.info) != cmr::kDspAdpcm) throw Fail("a cry is not DSP-ADPCM");

  const std::uint64_t channel_table = blocks.info + 20;
  const std::size_t channels = in.u32(channel_table);
  // The limit also keeps a damaged count such as 0xFFFFFFFF from running the loop on.
  for (std::size_t k = 0; k < std::min(channels, cmr::kMostCryChannels); ++k) {
    // The table is a count and then 8 bytes for each channel, with the place in the second word:
    // at 8 for the first, at 16 for the second. Places count from the table's start.
    const std::uint64_t channel = channel_table + in.u32(channel_table + 8 + 8 * k);
    const base::ByteView frames =
        in.clipped(blocks.data + in.u32(channel + 4), engine::audio::AdpcmSize(stream.samples));
    stream.coefs.push_back(cmr::read_coefs(in, channel + in.u32(channel + 12)));
    stream.channels.emplace_back(frames.begin(), frames.end());
  }
  return stream;
}

} // namespace n3ds
