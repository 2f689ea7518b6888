/*
 * Checks a big-endian script file chunk by chunk and, once it has passed, searches it or patches
 * numbers in the caller's buffer. Every exported function that takes a file runs Check before it
 * uses any chunk. Check stops at the first problem, so a later step may rely on what earlier ones
 * proved. FindChunks fills one Chunk for each tag, with a reader for its own bytes and its place
 * in the file, which the patching functions need because they write through the whole buffer. The
 * placeholder functions read no file and only hash a name.
 */
#include "engine/formats/rudo.h"

#include "base/bytes.h"
#include "base/text.h"

#include <algorithm>
#include <array>
#include <cstdio>

namespace {

using base::BigEndian;
using base::Fmt;

constexpr std::uint64_t kFileHeaderSize = 16;
constexpr std::uint64_t kChunkHeaderSize = 32;
constexpr std::uint32_t kMostCode = 0x10000;
constexpr std::uint64_t kPersonSize = 8;
constexpr std::uint64_t kFunctionSize = 8;
constexpr std::uint64_t kArrayHeaderSize = 16;
constexpr std::uint64_t kArrayBase = 16; // array offsets count from here in their chunk
constexpr std::uint64_t kArrayElementSize = 8;

// The order must match kTags, because FindChunks uses a tag's position there as the index into
// Chunks.
enum Tag { kFtbl, kHead, kCode, kGvar, kStrg, kVect, kGiri, kArry, kTagCount };
constexpr std::array<const char*, kTagCount> kTags = {"FTBL", "HEAD", "CODE", "GVAR", "STRG", "VECT", "GIRI", "ARRY"};

// A sub-chunk, whose offsets count from the start of its header.
struct Chunk {
  // Zero can stand for a missing chunk because the first sub-chunk starts behind the 16-byte file
  // header.
  std::uint64_t place = 0; // in the file; 0 when the file has no such chunk
  BigEndian in;
  std::uint64_t texts_end = kChunkHeaderSize; // behind the last NUL

  std::uint32_t count() const { return in.U32(16); }
  std::uint32_t second_count() const { return in.U32(20); }
  // The product is taken in 64 bits, so a 32-bit count times a record size can't wrap around and
  // seem to fit.
  bool HasRoomFor(std::uint64_t records, std::uint64_t size) const {
    return in.Holds(kChunkHeaderSize, records * size);
  }

  // Whether a text that starts here has an end in the chunk.
  bool HoldsText(std::uint64_t offset) const { return offset < texts_end; }
};

using Chunks = std::array<Chunk, kTagCount>;

Chunk ReadChunk(const BigEndian& file, std::uint64_t place, std::uint32_t size) {
  Chunk chunk;
  chunk.place = place;
  chunk.in = BigEndian(file.Slice(place, size));
  // Walking back to the last NUL once makes each later text check a single comparison. In a
  // 40-byte chunk that holds "ab", NUL, "cd", NUL, "xy" from byte 32 on, the last NUL is at 37 and
  // texts_end becomes 38: a text at 35 has an end, one at 38 has none.
  chunk.texts_end = size;
  while (chunk.texts_end > kChunkHeaderSize && chunk.in.U8(chunk.texts_end - 1) != 0) --chunk.texts_end;
  return chunk;
}

// These checks return what is wrong, or nothing.

std::string FindChunks(const BigEndian& file, Chunks& chunks) {
  if (file.size() < kFileHeaderSize || file.Text(0, 4) != "TCOD") return "it does not start with a TCOD chunk";
  if (file.U32(4) != file.size()) {
    return Fmt("the TCOD size field says %u bytes, the file has a different length", file.U32(4));
  }
  for (std::uint64_t at = kFileHeaderSize; at < file.size();) {
    // The cast loses nothing, since the file's length was just found equal to a 32-bit field.
    const auto shown_at = static_cast<unsigned>(at);
    if (!file.Holds(at, kChunkHeaderSize)) return Fmt("a sub-chunk header at byte %u runs past the end", shown_at);
    const std::uint32_t size = file.U32(at + 4);
    // The lower limit keeps count() and second_count() inside the chunk, and it makes the loop
    // advance, which a size of 0 would not.
    if (size < kChunkHeaderSize || !file.Holds(at, size)) {
      return Fmt("the sub-chunk at byte %u has a size that does not fit", shown_at);
    }
    // A sub-chunk with another tag is skipped, but its size still has to fit because it leads to
    // the next header.
    const auto tag = std::find(kTags.begin(), kTags.end(), file.Text(at, 4));
    if (tag != kTags.end()) {
      Chunk& chunk = chunks[static_cast<std::size_t>(tag - kTags.begin())];
      if (chunk.place != 0) return Fmt("the sub-chunk at byte %u is a second one with the same name", shown_at);
      chunk = ReadChunk(file, at, size);
    }
    at += size;
  }
  for (std::size_t tag = 0; tag < kTagCount; ++tag) {
    if (chunks[tag].place == 0) return Fmt("the %s sub-chunk is missing", kTags[tag]);
  }
  return {};
}

std::string CheckCounts(const Chunks& chunks) {
  const Chunk& code = chunks[kCode];
  if (!code.HasRoomFor(code.second_count(), 4) || code.count() > kMostCode) {
    return Fmt("CODE: %u instructions do not fit its size", code.second_count());
  }
  struct Records {
    Tag tag;
    std::uint64_t size;
    const char* name;
  };
  // STRG and ARRY are not listed because their contents vary in length. CheckStrings and
  // CheckArrays measure them.
  constexpr std::array<Records, 5> kRecords = {{{kHead, 4, "entries"},
                                                {kGvar, 8, "variables"},
                                                {kVect, 12, "vectors"},
                                                {kGiri, kPersonSize, "people"},
                                                {kFtbl, kFunctionSize, "functions"}}};
  for (const auto& [tag, size, name] : kRecords) {
    const std::uint32_t count = chunks[tag].count();
    if (!chunks[tag].HasRoomFor(count, size)) return Fmt("%s: %u %s do not fit its size", kTags[tag], count, name);
  }
  return {};
}

std::string CheckStrings(const Chunks& chunks) {
  const Chunk& strings = chunks[kStrg];
  // The strings lie back to back, so each is found by stepping over the one before and its NUL:
  // "ab" at 32 puts the next one at 35.
  std::uint64_t at = kChunkHeaderSize;
  for (std::uint32_t i = 0; i < strings.count(); ++i) {
    if (!strings.HoldsText(at)) return Fmt("STRG: string %u has no end inside the chunk", i);
    at += strings.in.Text(at).size() + 1;
  }
  return {};
}

// The records can be read without a bounds check here because CheckCounts has already shown that
// all of them fit.
std::string CheckFunctions(const Chunks& chunks) {
  const Chunk& functions = chunks[kFtbl];
  for (std::uint32_t i = 0; i < functions.count(); ++i) {
    const std::uint64_t record = kChunkHeaderSize + kFunctionSize * i;
    const std::uint32_t name = functions.in.U32(record + 4);
    if (functions.in.U32(record) >= chunks[kCode].second_count()) {
      return Fmt("FTBL: function %u starts outside the code", i);
    }
    if (name < kChunkHeaderSize || name >= functions.in.size()) {
      return Fmt("FTBL: the name of function %u is outside the chunk", i);
    }
    if (!functions.HoldsText(name)) return Fmt("FTBL: the name of function %u has no end", i);
  }
  return {};
}

std::string CheckArrays(const Chunks& chunks) {
  const Chunk& arrays = chunks[kArry];
  if (!arrays.HasRoomFor(arrays.count(), 4)) return Fmt("ARRY: %u arrays do not fit its size", arrays.count());
  for (std::uint32_t i = 0; i < arrays.count(); ++i) {
    const std::uint32_t offset = arrays.in.U32(kChunkHeaderSize + 4 * std::uint64_t{i});
    // An offset of 0x40 puts the elements at 0x50 and the count at 0x40. The limits below keep the
    // subtraction from going under zero and the header inside the chunk, while an array may still
    // start exactly at the chunk's end.
    const std::uint64_t elements = kArrayBase + offset; // the array's header stands right before them
    if (offset < kArrayHeaderSize || elements > arrays.in.size()) {
      return Fmt("ARRY: array %u starts outside the chunk", i);
    }
    const std::uint32_t count = arrays.in.U32(elements - kArrayHeaderSize);
    if (!arrays.in.Holds(elements, kArrayElementSize * count)) {
      return Fmt("ARRY: array %u has more elements than fit", i);
    }
  }
  return {};
}

std::string Check(const BigEndian& file, Chunks& chunks) {
  std::string problem = FindChunks(file, chunks);
  // CheckCounts has to come before CheckFunctions, which trusts the counts of FTBL.
  for (const auto check : {CheckCounts, CheckStrings, CheckFunctions, CheckArrays}) {
    if (problem.empty()) problem = check(chunks);
  }
  return problem;
}

// The upper byte says what kind of thing the name belongs to.
std::uint32_t Placeholder(std::uint32_t kind, const char* name) {
  // The hash is folded to 24 bits by mixing its top byte into the lowest one. For "a" it is
  // 0xE40C292C, which becomes 0x0C29C8, and kind 0x7E gives 0x7E0C29C8. Different names can still
  // meet in the same number.
  std::uint32_t hash = 0x811C9DC5; // FNV-1a
  for (const char c : std::string_view(name)) hash = (hash ^ static_cast<std::uint8_t>(c)) * 16777619;
  return kind << 24 | ((hash & 0xFFFFFF) ^ hash >> 24);
}

// The changes to make to a script's numbers.
struct Replacements {
  const std::uint32_t* from;
  const std::uint32_t* to;
  std::size_t count;

  // Each number is looked up once and its new value is not looked up again, so a list can swap two
  // values. If `from` holds a value twice, the first one counts.
  bool Apply(std::span<std::uint8_t> file, std::uint64_t at) const {
    const std::uint32_t* end = from + count;
    const std::uint32_t* found = std::find(from, end, BigEndian(file).U32(at));
    if (found == end) return false;
    return base::PutNumber<std::endian::big>(file, at, to[found - from]);
  }
};

// Instructions of these two first bytes are followed by an operand word.
bool HasOperand(std::uint32_t instruction) {
  const std::uint32_t kind = instruction >> 16 & 0xFF;
  return instruction >> 24 == 2 && (kind <= 2 || kind == 53);
}
// This is compared with the whole word, so the lower 16 bits must be zero too.
constexpr std::uint32_t kLoadInteger = 0x02010000;

} // namespace

bool Rudo_Validate(const std::uint8_t* data, std::size_t size, char* error, std::size_t error_size) {
  Chunks chunks;
  const std::string problem = Check(BigEndian({data, size}), chunks);
  // The buffer is written only on failure, and a text that is too long is cut to fit.
  if (!problem.empty() && error != nullptr) std::snprintf(error, error_size, "%s", problem.c_str());
  return problem.empty();
}

// The kinds differ between these functions, so a flag and a floor of the same name never share a
// number.
std::uint32_t Rudo_FlagPlaceholder(const char* name) { return Placeholder(0x7E, name); }
std::uint32_t Rudo_FloorPlaceholder(const char* name) { return Placeholder(0x7D, name); }
std::uint32_t Rudo_PersonPlaceholder(const char* name) { return Placeholder(0x7B, name); }
std::uint32_t Rudo_BattlePlaceholder(const char* name) { return Placeholder(0x7A, name); }
std::uint32_t Rudo_ItemPlaceholder(const char* name) { return Placeholder(0x79, name); }
std::uint32_t Rudo_SpeciesPlaceholder(const char* name) { return Placeholder(0x78, name); }
std::uint32_t Rudo_SongPlaceholder(const char* name) { return Placeholder(0x77, name); }

std::size_t Rudo_ReplaceInts(std::uint8_t* data, std::size_t size, const std::uint32_t* from, const std::uint32_t* to,
                             std::size_t count) {
  Chunks chunks;
  if (!Check(BigEndian({data, size}), chunks).empty()) return 0;
  const Chunk& code = chunks[kCode];
  const Replacements replacements = {from, to, count};
  std::size_t replaced = 0;
  for (std::uint32_t i = 0; i < code.second_count(); ++i) {
    const std::uint32_t instruction = code.in.U32(kChunkHeaderSize + 4 * std::uint64_t{i});
    // The increment in the condition moves on to the operand word, so an operand that looks like
    // an instruction is never taken for one. It runs for every instruction with an operand, not
    // just integer loads. If the code ends before the operand, nothing is replaced and the loop
    // ends.
    if (!HasOperand(instruction) || ++i == code.second_count() || instruction != kLoadInteger) continue;
    const std::uint64_t operand = code.place + kChunkHeaderSize + 4 * std::uint64_t{i};
    if (replacements.Apply({data, size}, operand)) ++replaced;
  }
  return replaced;
}

std::size_t Rudo_RemapPeople(std::uint8_t* data, std::size_t size, unsigned which, const std::uint32_t* from,
                             const std::uint32_t* to, std::size_t count) {
  Chunks chunks;
  if (which > 1 || !Check(BigEndian({data, size}), chunks).empty()) return 0;
  const Chunk& people = chunks[kGiri];
  const Replacements replacements = {from, to, count};
  std::size_t replaced = 0;
  for (std::uint32_t i = 0; i < people.count(); ++i) {
    // A record is two 4-byte ids. With the chunk at 100, the second id of person 2 is at 100 + 32
    // + 16 + 4 = 152. A larger `which` would reach into the next record, hence the check above.
    const std::uint64_t id = people.place + kChunkHeaderSize + kPersonSize * i + 4 * which;
    if (replacements.Apply({data, size}, id)) ++replaced;
  }
  return replaced;
}

int Rudo_FindFunction(const std::uint8_t* data, std::size_t size, const char* name) {
  Chunks chunks;
  if (!Check(BigEndian({data, size}), chunks).empty()) return -1;
  const std::string_view wanted = name;
  const BigEndian& functions = chunks[kFtbl].in;
  for (std::uint32_t i = 0; i < chunks[kFtbl].count(); ++i) {
    const std::uint32_t at = functions.U32(kChunkHeaderSize + kFunctionSize * i + 4);
    // Reading one character more than wanted tells a longer name apart: for "init", the name
    // "initial" gives "initi" and doesn't match.
    if (functions.Text(at, wanted.size() + 1) == wanted) return static_cast<int>(i);
  }
  return -1;
}
