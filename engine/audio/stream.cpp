/*
 * Converts between samples and a stream that is kept as a header of fixed size and a body in which
 * the channels' ADPCM data alternate in blocks of kBlockBytes. DecodeStream goes through
 * ParseStreamHeader for the layout and the decoding values, then ChannelBytes gathers the blocks
 * of one channel and AdpcmDecode turns them into samples. MakeStreamHeader and MakeStreamBody
 * build the same two parts from encoded channels. The reading and writing sides share no
 * description of the layout, so a change to one needs the same change in the other.
 */
#include "engine/audio/stream.h"

#include "base/text.h"

#include <algorithm>
#include <utility>

namespace engine::audio {
namespace {

using base::BigEndian;

// Channel 0 lies at 0x40 and channel 1 at 0x80, so two of them end at 0xC0, the 192 bytes of the
// header.
constexpr std::uint64_t kFirstChannel = 0x40, kChannelStride = 0x40;

// Reads 16-bit fields one after another; `next` returns the value at `at` and moves on by two
// bytes. The order of the list is the order in the header, and WriteChannel must keep to it.
AdpcmChannel ReadChannel(const BigEndian& header, std::uint64_t at) {
  AdpcmChannel channel;
  const auto next = [&] { return header.I16(std::exchange(at, at + 2)); };
  for (std::int16_t& coef : channel.coefs) coef = next();
  for (std::int16_t* const field : {&channel.gain, &channel.pred_scale, &channel.hist1, &channel.hist2,
                                    &channel.loop_pred_scale, &channel.loop_hist1, &channel.loop_hist2})
    *field = next();
  return channel;
}

void WriteChannel(base::BigEndianWriter& header, const AdpcmChannel& channel) {
  for (const std::int16_t coef : channel.coefs) header.U16(static_cast<std::uint16_t>(coef));
  for (const std::int16_t field : {channel.gain, channel.pred_scale, channel.hist1, channel.hist2,
                                   channel.loop_pred_scale, channel.loop_hist1, channel.loop_hist2})
    header.U16(static_cast<std::uint16_t>(field));
}

} // namespace

// Needs at least one sample, as `samples - 1` would wrap at 0. The fields are written in sequence,
// so their order alone puts them at the offsets that ParseStreamHeader reads, such as the rate at
// 0x08 and the loop's start at 0x20. A loop always ends at the last sample here.
base::Bytes MakeStreamHeader(const StreamInfo& info, std::span<const EncodedChannel> channels) {
  const std::uint32_t last = SampleAddress(info.samples - 1);
  base::BigEndianWriter header;
  header.Text("I_SF").U32(info.stamp).U32(info.rate).U32(info.samples).U32(last + 1);
  header.U32(static_cast<std::uint32_t>(channels.size())).U32(kBlockBytes);
  header.U32(info.loops).U32(SampleAddress(info.loops ? info.loop_start_sample : 0)).U32(last).U32(last);
  for (const EncodedChannel& each : channels) WriteChannel(header.PadTo(kChannelStride), each.channel);
  return header.PadTo(kStreamHeaderSize).Take();
}

// Writes the first block of each channel, then the second of each, and so on. The first channel
// sets the number of rounds, so there must be at least one and the others should be equally long.
// A short last block is filled with zeros, which keeps the following channel at its expected
// place.
base::Bytes MakeStreamBody(std::span<const EncodedChannel> channels) {
  base::BigEndianWriter body;
  for (std::size_t at = 0; at < channels.front().bytes.size(); at += kBlockBytes) {
    for (const EncodedChannel& each : channels) {
      const base::ByteView block = BigEndian(each.bytes).Slice(at, kBlockBytes);
      body.Add(block).Zeros(kBlockBytes - block.size());
    }
  }
  return body.Take();
}

// Undoes the interleaving: block 2 of channel 1 in a stereo body is piece 2 * 2 + 1 = 5, counted
// from 0. The last piece is cut to the size that the sample count needs, which drops the padding.
// When the body ends early, the result is shorter than that size.
base::Bytes ChannelBytes(base::ByteView body, std::uint32_t channel, const StreamInfo& info) {
  base::Bytes bytes;
  const std::uint64_t wanted = AdpcmSize(info.samples);
  for (std::uint64_t block = 0; bytes.size() < wanted; ++block) {
    const base::ByteView piece = BigEndian(body).Slice((block * info.channels + channel) * kBlockBytes,
                                                       std::min<std::uint64_t>(kBlockBytes, wanted - bytes.size()));
    if (piece.empty()) break;
    bytes.insert(bytes.end(), piece.begin(), piece.end());
  }
  return bytes;
}

// `channels` may be null when only the layout is wanted; otherwise it needs room for two.
bool ParseStreamHeader(const base::Bytes& header, StreamInfo& info, AdpcmChannel* channels, std::string& error) {
  const BigEndian in(header);
  if (in.size() != kStreamHeaderSize || in.Text(0, 4) != "I_SF") {
    error = "this is not a sound stream header (192 bytes starting with I_SF)";
    return false;
  }
  info = {.rate = in.U32(0x08),
          .samples = in.U32(0x0C),
          .channels = in.U32(0x14),
          .loops = in.U32(0x1C) != 0,
          .loop_start_address = in.U32(0x20),
          .loop_end_address = in.U32(0x24),
          .stamp = in.U32(0x04)};
  // The limit of two channels keeps the reads below within the header and within the array of
  // DecodeStream.
  if (in.U32(0x18) != kBlockBytes || info.channels < 1 || info.channels > 2 || info.rate == 0) {
    error = "the stream header has a block size or channel count this tool does not know";
    return false;
  }
  const std::uint64_t size = AdpcmSize(info.samples);
  info.blocks = static_cast<std::uint32_t>((size + kBlockBytes - 1) / kBlockBytes);
  if (info.loops) { // the loop goes over whole blocks, so its start is rounded down and its end up
    // A block spans 0x10000 addresses, and the first two of a frame belong to its header. A start
    // address of 0x1ABCD gives block 1, and an end address of 0x2ABCD gives the end of three
    // blocks.
    info.loop_start_sample = ((info.loop_start_address - 2) >> 16) * kBlockSamples;
    info.loop_end_sample = ((info.loop_end_address + 0xFFFF) >> 16) * kBlockSamples;
  }
  for (std::uint32_t c = 0; channels && c < info.channels; ++c)
    channels[c] = ReadChannel(in, kFirstChannel + c * kChannelStride);
  return true;
}

bool DecodeStream(const base::Bytes& header, const base::Bytes& body, Pcm& pcm, LoopPoints& loop, StreamInfo& info,
                  std::string& error) {
  std::array<AdpcmChannel, 2> channels;
  if (!ParseStreamHeader(header, info, channels.data(), error)) return false;
  const std::uint64_t row = std::uint64_t{info.channels} * kBlockBytes;
  const std::uint64_t needed = info.blocks * row;
  // The row is added on the left instead of taken from `needed`, which could wrap below zero for
  // an empty stream.
  if (body.size() + row < needed) { // the last row may be missing
    error = base::Fmt("the stream body is shorter than its header says (%zu bytes, needs %llu)", body.size(),
                      static_cast<unsigned long long>(needed));
    return false;
  }

  pcm = {.rate = static_cast<std::int32_t>(info.rate)};
  loop = {};
  for (std::uint32_t c = 0; c < info.channels; ++c) {
    const base::Bytes bytes = ChannelBytes(body, c, info);
    std::vector<float>& samples = pcm.channels.emplace_back();
    for (const std::int16_t sample : AdpcmDecode(bytes.data(), bytes.size(), info.samples, channels[c], false))
      samples.push_back(static_cast<float>(sample * 0x1p-15));
  }
  // This has to wait until the channels are decoded, because the rounded end can lie past the last
  // sample and is limited to the real length.
  if (info.loops)
    loop = {.loops = true,
            .start = info.loop_start_sample,
            .end = std::min<std::uint64_t>(pcm.length(), info.loop_end_sample)};
  return true;
}

} // namespace engine::audio
