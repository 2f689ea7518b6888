/*
 * Turns the battle game's sound streams into cries of at most two channels, and draws the outline
 * of a finished cry. gen4_cries finds the stream of a species by the number in its file name,
 * parse_rstm takes the channels apart, and cry_build_zorv encodes them as a header and a body. A
 * source folder skips this path and hands on its finished files as they are. cry_wave_disp goes
 * the other way and decodes channel 0 of such a pair. A missing stream ends the run with an
 * exception.
 */
#include "engine/formats/cmr/media/cries.h"

#include "base/text.h"
#include "engine/audio/cry.h"
#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/source/names.h"

#include <algorithm>
#include <map>

namespace cmr {
namespace {

namespace audio = engine::audio;

// 14 samples take 8 bytes, so the limit of 114688 samples gives 65536 bytes.
constexpr std::size_t kMostBytes = audio::AdpcmSize(audio::kMostCrySamples); // for one channel
constexpr char kTooShort[] = "cry: file too short";
constexpr char kNoRate[] = "cry: the sample rate is 0";

// The stream information of an RSTM file. Its channels take turns, a block at a time.
struct RstmInfo {
  std::uint8_t codec;
  std::uint32_t rate;
  std::uint32_t samples;
  std::uint64_t first_block;
  std::uint64_t blocks;
  std::uint64_t block_size;
  std::uint64_t last_block_size;

  // The braces fill the fields by position, so the reads must keep the order of the struct. The
  // word at 28 is passed over.
  static RstmInfo read(const CheckedBigEndian& in, std::uint64_t at) {
    return {in.u8(at),       in.u16(at + 4),  in.u32(at + 12), in.u32(at + 16),
            in.u32(at + 20), in.u32(at + 24), in.u32(at + 32)};
  }
};

// Gives as much of the channel's frames as the file holds.
base::Bytes gather(const CheckedBigEndian& in, const RstmInfo& info, std::uint64_t channel, std::uint64_t channels) {
  constexpr std::uint64_t kAlignment = 32;
  if (info.blocks == 0) return {};
  base::BigEndianWriter out;
  std::uint64_t row = info.first_block;
  // Counting from 1 leaves the last block for the code after the loop. The tests of the block size
  // and of the file's end stop a damaged count, such as 0xFFFFFFFF, from turning billions of
  // times.
  for (std::uint64_t block = 1; block < info.blocks && info.block_size != 0 && row < in.size(); ++block) {
    out.Add(in.clipped(row + channel * info.block_size, info.block_size));
    row += channels * info.block_size;
  }
  // In the last block the channels lie a multiple of 32 bytes apart: with 12 bytes for each
  // channel, channel 1 begins at 32, not at 12.
  out.Add(in.clipped(row + channel * base::RoundUp(info.last_block_size, kAlignment), info.last_block_size));
  base::Bytes frames = out.Take();
  // The last block may be longer than its sound. 70 samples need 5 frames, or 40 bytes, so blocks
  // of 16, 16 and 12 bytes lose the final 4. The minimum keeps a truncated channel from being
  // filled up.
  frames.resize(std::min<std::uint64_t>(frames.size(), audio::AdpcmSize(info.samples)));
  return frames;
}

std::vector<CryOut> finished_cries(const DiscSource& folder) {
  const std::vector<std::string> names = folder.sorted_names();
  std::vector<CryOut> cries;
  for (int species = kFirstGen4Species; species <= kLastGen4Species; ++species) {
    const std::string header = base::Fmt("cries/%d.hdr", species), body = base::Fmt("cries/%d.body", species);
    // The binary search relies on the sorted names. A species with just one of its two files is
    // left out.
    if (std::ranges::binary_search(names, header) && std::ranges::binary_search(names, body))
      cries.push_back({species, folder.read(header), folder.read(body)});
  }
  return cries;
}

// Gives the streams by species: a letter and three digits begin the file's name.
std::map<int, std::string> stream_names(const DiscSource& disc) {
  // "sound/sound/sub/x3900.brstm" counts for species 390. If two files have the same number, the
  // later one in the disc's list wins.
  std::map<int, std::string> names;
  for (const auto& [name, size] : disc.files()) {
    if (name.starts_with("sound/sound/s") && name.ends_with(".brstm"))
      names[leading_number(name.substr(name.rfind('/') + 2, 3))] = name;
  }
  return names;
}

} // namespace

std::vector<CryOut> gen4_cries(const DiscSource& source) {
  if (source.game_id() == kSourceFolderId) return finished_cries(source);

  const std::map<int, std::string> names = stream_names(source);
  std::vector<CryOut> cries;
  // Notes on cut cries are collected here because cry_build_zorv wants a place for them, and are
  // then dropped.
  std::vector<std::string> unused_notes;
  for (int species = kFirstGen4Species; species <= kLastGen4Species; ++species) {
    if (!names.contains(species))
      throw DamagedSource(
          base::Fmt("The Clash Meridian disc has no cry for Vorling %d. The disc image may be damaged.", species));
    CryOut& cry = cries.emplace_back(CryOut{.species = species});
    read_disc_file(source, names.at(species),
                   [&](base::ByteView file) { cry_build_zorv(parse_rstm(file), cry.header, cry.body, unused_notes); });
  }
  return cries;
}

CryStream parse_rstm(base::ByteView file) {
  // Tags are read without the checked reader, so a place beyond the end counts as a wrong tag and
  // gets the message for that, not "file too short".
  const auto tag_at = [file](std::uint64_t at) { return base::BigEndian(file).Text(at, 4); };
  if (tag_at(0) != "RSTM") throw Fail("cry: not an RSTM file");
  const CheckedBigEndian in(file, kTooShort);
  const std::uint64_t head = in.u32(16), data = in.u32(32);
  if (tag_at(head) != "HEAD" || tag_at(data) != "DATA") throw Fail("cry: bad RSTM");

  // A reference has 8 bytes, and its second word is a distance from `origin`. With HEAD at 40 and
  // a distance of 24, the target is 48 + 24 = 72. The sum has 64 bits, so a huge distance cannot
  // wrap round into the file.
  const std::uint64_t origin = head + 8;
  const auto follow = [&](std::uint64_t reference) { return origin + in.u32(reference + 4); };
  const std::uint64_t channel_table = follow(origin + 16);
  const RstmInfo info = RstmInfo::read(in, follow(origin));
  if (info.codec != kDspAdpcm) throw Fail("cry: not DSP-ADPCM");

  CryStream stream{.rate = info.rate, .samples = info.samples};
  const std::size_t channels = in.u8(channel_table);
  for (std::size_t k = 0; k < std::min(channels, kMostCryChannels); ++k) {
    // Two steps lead to the coefficients: the table refers to the channel's entry, which refers to
    // them in turn.
    stream.coefs.push_back(read_coefs(in, follow(follow(channel_table + 4 + 8 * k))));
    // gather needs the full number of channels, even where two are kept, because the blocks of the
    // others lie in between.
    stream.channels.push_back(gather(in, info, k, channels));
  }
  return stream;
}

void cry_build_zorv(const CryStream& stream, base::Bytes& header, base::Bytes& body, std::vector<std::string>& notes) {
  constexpr char kNoSound[] = "cry: a channel has no sound";
  if (stream.channels.empty()) throw std::out_of_range(kNoSound);
  // This must come before the length in seconds is worked out below, which divides by the rate.
  if (stream.rate == 0) throw Fail(kNoRate);

  // The first channel decides for both, so that they stay equally long.
  const bool is_cut = stream.channels.front().size() > kMostBytes;
  std::vector<audio::EncodedChannel> channels;
  for (std::size_t k = 0; k < std::min(stream.channels.size(), kMostCryChannels); ++k) {
    base::Bytes frames = stream.channels[k];
    // This also lengthens a shorter second channel with zero bytes up to the same size.
    if (is_cut) frames.resize(kMostBytes);
    if (frames.empty()) throw std::out_of_range(kNoSound);
    channels.push_back(audio::CryChannel(list_at(stream.coefs, k), std::move(frames)));
  }

  const std::uint32_t samples = is_cut ? audio::kMostCrySamples : stream.samples;
  header = audio::MakeStreamHeader({.rate = stream.rate, .samples = samples}, channels);
  body = audio::MakeStreamBody(channels);
  if (is_cut) {
    const double seconds = static_cast<double>(samples) / stream.rate;
    notes.push_back(base::Fmt("cut at %u samples (%.2f s) of %u", samples, seconds, stream.samples));
  }
}

base::Bytes cry_wave_disp(base::ByteView header, base::ByteView body) {
  constexpr char kNoHeader[] = "cry: not a converted header";
  if (header.size() != audio::kStreamHeaderSize || base::BigEndian(header).Text(0, 4) != "I_SF") throw Fail(kNoHeader);
  const CheckedBigEndian in(header, kTooShort);
  const audio::StreamInfo info{.rate = in.u32(8), .samples = in.u32(12), .channels = in.u32(20)};
  if (info.rate == 0) throw Fail(kNoRate);
  // Samples need a channel to lie in. A header with neither passes.
  if (info.channels == 0 && info.samples != 0) throw Fail(kNoHeader);

  // The second channel has no part in the outline; the coefficients at 64 are those of the first.
  const base::Bytes frames = audio::ChannelBytes(body, 0, info);
  const audio::AdpcmChannel first{.coefs = read_coefs(in, 64)};
  return audio::MakeWaveform(audio::AdpcmDecode(frames.data(), frames.size(), info.samples, first, false), info.rate);
}

} // namespace cmr
