/*
 * Builds compiled scripts byte by byte. MakeScript packs the lists of a Script into big-endian
 * buffers, and AddChunk appends each behind a header with its size and counts. Functions and
 * Arrays make the chunks whose data holds offsets, so they depend on the size of that header.
 */
#include "testkit/script.h"

#include "engine/formats/rudo.h"

namespace testkit {
namespace {

constexpr std::size_t kChunkHeaderSize = 32;

// Adds a sub-chunk: its header, its data and zeros up to a multiple of 16.
void AddChunk(base::BigEndianWriter& file, std::string_view tag, std::size_t count, base::BigEndianWriter data,
              std::size_t second_count = 0) {
  // The zeros come before the size is taken, so the size covers them: "hello" and its closing zero
  // are 6 bytes, become 16, and the header says 48.
  data.PadTo(16);
  file.Text(tag).U32(static_cast<std::uint32_t>(kChunkHeaderSize + data.size())).Zeros(8);
  file.U32(static_cast<std::uint32_t>(count)).U32(static_cast<std::uint32_t>(second_count)).Zeros(8);
  file.Add(data.bytes());
}

base::BigEndianWriter Functions(const Script& script) {
  base::BigEndianWriter data;
  std::string names;
  // Name offsets count from the start of the chunk: with one function, its name is at 32 + 8 = 40.
  const std::size_t names_at = kChunkHeaderSize + 8 * script.functions.size();
  for (const Script::Function& function : script.functions) {
    data.U32(function.first_instruction).U32(static_cast<std::uint32_t>(names_at + names.size()));
    names.append(function.name).push_back('\0');
  }
  return data.Text(names);
}

base::BigEndianWriter Arrays(const Script& script) {
  base::BigEndianWriter data;
  data.Zeros(4 * script.arrays.size()).PadTo(16);
  // With one array, the table of offsets fills 16 bytes, and the elements begin at 32 in the data.
  // That is 64 from the chunk's start and 48 from the middle of its header, or kChunkHeaderSize +
  // 16.
  for (std::size_t i = 0; i < script.arrays.size(); ++i) {
    // Offsets name the elements behind the array's header and count from the middle of the chunk's header.
    data.Put(4 * i, static_cast<std::uint32_t>(kChunkHeaderSize + data.size()));
    data.U32(static_cast<std::uint32_t>(script.arrays[i].size())).Zeros(12);
    for (const std::uint64_t element : script.arrays[i]) data.U64(element);
  }
  return data;
}

} // namespace

std::array<std::uint32_t, 2> LoadInteger(std::uint32_t value) { return {0x02010000, value}; }

Script SmallScript() {
  const auto [load, flag] = LoadInteger(Rudo_FlagPlaceholder("met_taviren"));
  return {
      .code = {load, flag, 0x08000000},
      .functions = {{"main", 0}},
      .people = {{1, 2}},
      .strings = {"hello"},
      .variables = {0x100000000},
      .vectors = {{1, 2, 3}},
      .arrays = {{7, 8}},
  };
}

base::Bytes MakeScript(const Script& script) {
  base::BigEndianWriter code, variables, vectors, people, strings;
  for (const std::uint32_t instruction : script.code) code.U32(instruction);
  for (const std::uint64_t variable : script.variables) variables.U64(variable);
  for (const auto& [x, y, z] : script.vectors) vectors.F32(x).F32(y).F32(z);
  for (const Script::Person& person : script.people) people.U32(person.group).U32(person.number);
  for (const std::string& text : script.strings) strings.Text(text).U8(0);

  base::BigEndianWriter file;
  file.Text("TCOD").Zeros(12);
  AddChunk(file, "FTBL", script.functions.size(), Functions(script));
  AddChunk(file, "HEAD", 0, {});
  // The number of instructions goes into the second count; the first stays 0.
  AddChunk(file, "CODE", 0, std::move(code), script.code.size());
  AddChunk(file, "GVAR", script.variables.size(), std::move(variables));
  AddChunk(file, "STRG", script.strings.size(), std::move(strings));
  AddChunk(file, "VECT", script.vectors.size(), std::move(vectors));
  AddChunk(file, "GIRI", script.people.size(), std::move(people));
  AddChunk(file, "ARRY", script.arrays.size(), Arrays(script));
  // The size is known only now, and replaces the first four zeros behind the tag. SmallScript
  // gives 416.
  file.Put(4, static_cast<std::uint32_t>(file.size()));
  return file.Take();
}

} // namespace testkit
