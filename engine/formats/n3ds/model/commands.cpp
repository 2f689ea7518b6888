/*
 * Turns a mesh's graphics command words into the vertex layout and draw settings that a submesh is
 * read with. `pica_cmds` splits the words into register writes, and the other two public functions
 * work on its result. `set_up_attributes` replays the writes on a small copy of the registers and
 * reads the layout only after the last one, since one setting can be spread over several
 * registers.
 */
#include "engine/formats/n3ds/model/commands.h"

#include "engine/formats/n3ds/fail.h"

#include <bit>

namespace n3ds {
namespace {

constexpr std::uint64_t kMostAttributes = 12;

enum Register : std::uint32_t {
  kFormatLow = 0x201,
  kFormatHigh = 0x202,
  kOrderLow = 0x204,
  kOrderHighAndStride = 0x205,
  kIndexBuffer = 0x227,
  kIndexCount = 0x228,
  kFixedNumber = 0x232,
  kFixedWord0 = 0x233,
  kFixedWord1 = 0x234,
  kFixedWord2 = 0x235,
  kLastAttribute = 0x242,
  kPrimitive = 0x25E,
  kInputsLow = 0x2BB,
  kInputsHigh = 0x2BC,
};

using FixedWords = std::array<std::uint32_t, 3>;

// The first three registers have half a byte for each attribute.
struct Registers {
  // Bits 0 to 47 are the half bytes of twelve attributes; from bit 48 on, one bit each tells which
  // are fixed.
  std::uint64_t format = 0;
  std::uint64_t order = 0;
  std::uint64_t inputs = 0;
  std::uint64_t count = 0;
  std::uint32_t stride = 0;
  std::uint32_t fixed_number = 0;
  std::array<FixedWords, kMostAttributes> fixed = {};

  void write(std::uint32_t reg, std::uint32_t value) {
    const std::uint64_t wide = value;
    switch (reg) {
    case kFormatLow:
    case kFormatHigh:
      format |= reg == kFormatLow ? wide : wide << 32;
      break;
    case kOrderLow:
      order |= wide;
      break;
    case kOrderHighAndStride:
      order |= (wide & 0xFFFF) << 32;
      stride = value >> 16 & 0xFF;
      break;
    case kFixedNumber:
      fixed_number = value;
      break;
    case kFixedWord0:
    case kFixedWord1:
    case kFixedWord2:
      // The index is what `kFixedNumber` got last, so the writes must be replayed in their order.
      // Words for a number of 12 or more are dropped.
      if (fixed_number < fixed.size()) fixed[fixed_number][reg - kFixedWord0] = value;
      break;
    case kLastAttribute:
      // The sum has 64 bits, so 0xFFFFFFFF doesn't wrap to 0 but fails the limit in
      // `set_up_attributes`.
      count = wide + 1;
      break;
    case kInputsLow:
    case kInputsHigh:
      inputs |= reg == kInputsLow ? wide : wide << 32;
      break;
    }
  }
};

std::uint64_t nibble(std::uint64_t word, std::uint64_t place) { return word >> 4 * place & 15; }

std::string input_name(std::uint64_t input) {
  constexpr const char* kNames[] = {"pos", "nrm", "tan", "col", "uv0", "uv1", "uv2", "bidx", "bw"};
  return input < std::size(kNames) ? kNames[input] : "x";
}

// Such a number has a sign, seven bits of exponent and sixteen of fraction, in the low 24 bits.
double float24(std::uint32_t bits) {
  // Adding 64 moves the exponent from a bias of 63 to the 127 of a float: 0x3F0000 becomes
  // 0x7F0000, and shifted by 7 it is 0x3F800000, which is 1.0. Zero has no such exponent and is
  // handled apart.
  const std::uint32_t sign = (bits & 0x800000) << 8, rest = bits & 0x7FFFFF;
  return std::bit_cast<float>(rest == 0 ? sign : sign | (rest + (64 << 16)) << 7);
}

std::array<double, 4> fixed_values(const FixedWords& words, const std::string& name) {
  // Four 24-bit numbers fill the three words from the low end of the last one. Higher bits may
  // stay in, as `float24` masks them off.
  std::array<double, 4> values = {float24(words[2]), float24(words[2] >> 24 | words[1] << 8),
                                  float24(words[1] >> 16 | words[0] << 16), float24(words[0] >> 8)};
  if (name == "bw" || name == "col") {
    for (double& value : values) value /= 255;
  }
  return values;
}

KqAttr stored_attribute(const Registers& registers, std::uint64_t attribute) {
  constexpr double kScales[] = {1.0 / 127, 1.0 / 255, 1.0 / 32767, 1};
  const std::uint64_t format = nibble(registers.format, attribute);
  const std::string name = input_name(nibble(registers.inputs, attribute));
  // The low two bits are the type, the high two the components less one: 11 is type 3, a float,
  // with three components. Bone indices stay whole numbers because they count into the palette.
  return {.name = name,
          .type = static_cast<AttrType>(format & 3),
          .components = static_cast<int>(format >> 2) + 1,
          .scale = name == "bidx" ? 1 : kScales[format & 3]};
}

} // namespace

// A command is a value, a header and further values, padded to an even number of words. Header
// 0x803F0232 has the top bit and three extra values, so it writes registers 0x232 to 0x235; its
// five words are followed by one of padding. Without the top bit, the extra values stay with the
// one register.
std::vector<PicaCmd> pica_cmds(const std::vector<std::uint32_t>& words) {
  std::vector<PicaCmd> commands;
  for (std::size_t at = 0; at + 2 <= words.size(); at += at % 2) {
    const std::uint32_t header = words[at + 1], reg = header & 0xFFFF, extra = header >> 20 & 0x7FF;
    const bool consecutive = header >> 31 != 0;
    commands.push_back({reg, {words[at]}});
    at += 2;
    if (consecutive && extra > words.size() - at) throw Fail("model command list ends too early");
    for (std::uint32_t i = 1; i <= extra && at < words.size(); ++i, ++at) {
      if (consecutive) commands.push_back({reg + i, {}});
      commands.back().values.push_back(words[at]);
    }
  }
  return commands;
}

void set_up_attributes(const std::vector<PicaCmd>& commands, KqSub& sub) {
  Registers registers;
  for (const PicaCmd& command : commands) registers.write(command.reg, command.values.front());
  if (registers.count > kMostAttributes) throw Fail("model with too many vertex attributes");
  sub.stride = registers.stride;
  for (std::uint64_t slot = 0; slot < registers.count; ++slot) {
    const bool is_fixed = (registers.format >> (48 + slot) & 1) != 0;
    if (is_fixed) {
      const std::string name = input_name(nibble(registers.inputs, slot));
      sub.fixed.emplace_back(name, fixed_values(registers.fixed[slot], name));
    } else {
      // `order` tells which attribute comes at this place in the vertex, while a fixed one is
      // looked up by its own number.
      sub.attrs.push_back(stored_attribute(registers, nibble(registers.order, slot)));
    }
  }
}

DrawCall draw_call_of(const std::vector<PicaCmd>& commands) {
  DrawCall call;
  for (const auto& [reg, values] : commands) {
    // Of several values for a register the last counts. The primitive stands above the low byte:
    // 0x100 gives 1, a strip.
    if (reg == kPrimitive) call.primitive = values.back() >> 8;
    if (reg == kIndexCount) call.index_count = values.back();
    if (reg == kIndexBuffer) call.wide_indices = values.back() >> 31 != 0;
  }
  return call;
}

} // namespace n3ds
