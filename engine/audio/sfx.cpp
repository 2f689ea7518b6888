/*
 * Turns the raw bytes of a sound bank into lists of samples and effects, and decodes a single
 * sample to floating point. ParseSdir walks the fixed-size entries of the directory, and
 * DecodeSample builds on it: it finds the entry, checks both places the entry points to, and then
 * decodes. ParseEffects first reads the macro pool into a map and then follows the project's chain
 * of groups, so that an effect can be given the samples of its macro at once. All numbers are
 * big-endian, and sizes or offsets that steer a loop are checked against the data before they are
 * followed.
 */
#include "base/text.h"
#include "engine/audio/sfx_internal.h"

#include <algorithm>
#include <map>

namespace engine::audio::sfx {
namespace {

using base::BigEndian;

// Stands where a size is expected and closes both the macro pool and the chain of groups.
constexpr std::uint32_t kEndMark = 0xFFFFFFFF;
constexpr std::size_t kMostEffects = 65536;
constexpr std::size_t kMostSampleIds = 1 << 20; // in all effects together

// The word at 16 holds two fields: its top byte is the type and the lower 24 bits are the count.
// So 0x00003800 means type 0 with 14336 samples. The index is kept so that the entry can be found
// again for writing.
Sample ReadEntry(const BigEndian& directory, std::uint64_t at) {
  return {.id = directory.U16(at),
          .offset = directory.U32(at + 4),
          .rate_word = directory.U32(at + 12),
          .sample_count = directory.U32(at + 16) & 0xFFFFFF,
          .type = directory.U8(at + 16),
          .loop_start = directory.U32(at + 20),
          .loop_length = directory.U32(at + 24),
          .coef_offset = directory.U32(at + 28),
          .index = at / kEntrySize};
}

// Lists the samples that each macro starts.
using Macros = std::map<std::uint16_t, std::vector<std::uint16_t>>;

// A macro is a header of 8 bytes and then commands of 8 bytes, so the walk starts at the second
// slot. Byte 3 of a command tells its kind, and bytes 1 and 2 hold the sample id. One flag for
// each possible 16-bit id drops repeats while the order of first use stays.
std::vector<std::uint16_t> StartedSamples(const BigEndian& macro) {
  constexpr std::uint64_t kCommandSize = 8;
  constexpr std::uint8_t kStartSample = 0x10;
  std::vector<std::uint16_t> ids;
  std::vector<bool> known(0x10000);
  for (std::uint64_t at = kCommandSize; macro.Holds(at, kCommandSize); at += kCommandSize) {
    const std::uint16_t id = macro.U16(at + 1);
    if (macro.U8(at + 3) != kStartSample || known[id]) continue;
    known[id] = true;
    ids.push_back(id);
  }
  return ids;
}

bool ReadMacros(const BigEndian& pool, Macros& macros) {
  constexpr std::uint64_t kHeaderSize = 8;
  // The pool's first word is the offset of the first macro. Running out of data ends the list as
  // well as the end mark does.
  for (std::uint64_t at = pool.U32(0); pool.Holds(at, kHeaderSize);) {
    const std::uint32_t size = pool.U32(at);
    if (size == kEndMark) break;
    // The size counts the header too. A size of 0 would keep the loop on the same macro forever,
    // so anything below 8 is refused. The end mark has to be tested before this, as it would fail
    // here as a size.
    if (size < kHeaderSize || !pool.Holds(at, size)) return false;
    // If an id comes twice, the later macro replaces the earlier one.
    macros[pool.U16(at + 4)] = StartedSamples(BigEndian(pool.Slice(at, size)));
    at += size;
  }
  return true;
}

class EffectList {
public:
  EffectList(const Macros& macros, std::vector<Effect>& effects) : macros_(macros), effects_(effects) {}

  // The ids are counted as well as the effects, because effects that share a macro each get their
  // own copy of its list. With a macro of 65536 ids, 16 effects reach the limit. The last effect
  // added may go past it.
  bool IsFull() const { return effects_.size() >= kMostEffects || sample_ids_ >= kMostSampleIds; }

  void AddTable(const BigEndian& project, std::uint64_t at) {
    constexpr std::uint64_t kTableHeader = 4, kEffectSize = 10;
    if (!project.Holds(at, kTableHeader)) return;
    const int count = project.U16(at);
    at += kTableHeader;
    // A table that is cut short still gives the entries that fit.
    for (int i = 0; i < count && project.Holds(at, kEffectSize) && !IsFull(); ++i, at += kEffectSize) {
      Effect& effect = effects_.emplace_back(Effect{.id = project.U16(at),
                                                    .macro = project.U16(at + 2),
                                                    .setting6 = project.U8(at + 6),
                                                    .setting5 = project.U8(at + 5),
                                                    .setting4 = project.U8(at + 4)});
      // An effect whose macro isn't in the pool stays in the list, without samples.
      if (const auto macro = macros_.find(effect.macro); macro != macros_.end()) effect.sample_ids = macro->second;
      sample_ids_ += effect.sample_ids.size();
    }
  }

private:
  const Macros& macros_;
  std::vector<Effect>& effects_;
  std::size_t sample_ids_ = 0;
};

} // namespace

// Success needs the closing id 0xFFFF. If the data ends first, the entries read so far are
// dropped, so a caller never gets part of a list.
bool ParseSdir(const base::Bytes& directory, std::vector<Sample>& samples, std::string& error) {
  samples.clear();
  const BigEndian in(directory);
  for (std::uint64_t at = 0; in.Holds(at, 2); at += kEntrySize) {
    if (in.U16(at) == 0xFFFF) return true;
    samples.push_back(ReadEntry(in, at));
  }
  samples.clear();
  error = "this is not a sample directory (no closing entry)";
  return false;
}

bool ParseEffects(const base::Bytes& project, const base::Bytes& pool, std::vector<Effect>& effects,
                  std::string& error) {
  constexpr std::uint64_t kGroupSize = 40, kLeastGroupStep = 32, kEffectTable = 28;
  effects.clear();
  if (pool.size() < 16) {
    error = "the macro pool is too small";
    return false;
  }
  Macros macros;
  if (!ReadMacros(BigEndian(pool), macros)) {
    error = "the macro pool is damaged";
    return false;
  }
  const BigEndian in(project);
  EffectList list(macros, effects);
  // A group's first word is the distance to the next group, while the table's offset counts from
  // the start of the project. Several groups may name the same table, so the list's own limit has
  // to stop the loop too.
  for (std::uint64_t group = 0; in.Holds(group, kGroupSize) && !list.IsFull();) {
    list.AddTable(in, in.U32(group + kEffectTable));
    const std::uint32_t size = in.U32(group);
    // A smaller step, above all 0, would not get the chain forward.
    if (size < kLeastGroupStep || size == kEndMark) break;
    group += size;
  }
  if (!effects.empty()) return true;
  error = "no effects found in the project";
  return false;
}

// With duplicate ids the first entry wins. The pointer leads into `samples` and is valid only
// until that vector changes.
const Sample* FindSample(const std::vector<Sample>& samples, std::uint16_t id) {
  const auto found = std::ranges::find(samples, id, &Sample::id);
  return found == samples.end() ? nullptr : &*found;
}

std::string CheckCoefBlock(const base::Bytes& directory, const Sample& sample) {
  if (sample.coef_offset != 0 && BigEndian(directory).Holds(sample.coef_offset, kCoefBlockSize)) return "";
  return "the sample's coefficient block is outside the directory";
}

bool DecodeSample(const base::Bytes& directory, const base::Bytes& sample_file, std::uint16_t id, Pcm& pcm,
                  LoopPoints& loop, std::string& error) {
  std::vector<Sample> samples;
  if (!ParseSdir(directory, samples, error)) return false;
  const Sample* const sample = FindSample(samples, id);
  if (!sample) {
    error = base::Fmt("there is no sample %d", id);
    return false;
  }
  if (sample->type != kAdpcm) {
    error = base::Fmt("sample %d is not DSP-ADPCM (type %d)", id, sample->type);
    return false;
  }
  error = CheckCoefBlock(directory, *sample);
  if (!error.empty()) return false;
  const std::uint64_t size = AdpcmSize(sample->sample_count);
  if (!BigEndian(sample_file).Holds(sample->offset, size)) {
    error = "the sample lies outside the sample file";
    return false;
  }

  // ReplaceSample writes this same layout: the coefficients begin at byte 8 and take two bytes
  // each, so number 3 lies at byte 14.
  const BigEndian block(BigEndian(directory).Slice(sample->coef_offset, kCoefBlockSize));
  AdpcmChannel channel{.pred_scale = block.U8(2),
                       .loop_pred_scale = block.U8(3),
                       .loop_hist1 = block.I16(4),
                       .loop_hist2 = block.I16(6)};
  for (std::size_t i = 0; i < channel.coefs.size(); ++i) channel.coefs[i] = block.I16(8 + 2 * i);

  pcm = {.rate = static_cast<std::int32_t>(sample->rate_word & kRateMask), .channels = {{}}};
  const std::uint8_t* const data = sample_file.data() + sample->offset;
  // Scales 16 bits to the range from -1 to just below 1: -32768 becomes -1 and 16384 becomes 0.5.
  for (const std::int16_t value : AdpcmDecode(data, size, sample->sample_count, channel, false))
    pcm.channels.front().push_back(static_cast<float>(value * 0x1p-15));
  loop = {};
  // The directory keeps a length, while LoopPoints wants the position after the last looped
  // sample. The sum is taken in 64 bits so that it can't wrap.
  if (sample->loop_length != 0)
    loop = {.loops = true, .start = sample->loop_start, .end = std::uint64_t{sample->loop_start} + sample->loop_length};
  return true;
}

} // namespace engine::audio::sfx
