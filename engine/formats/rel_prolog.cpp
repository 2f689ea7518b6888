// Reads what a REL module's prolog stores, by following its instructions in a straight line.
#include "base/bytes.h"
#include "engine/formats/rel.h"

#include <array>

namespace {

// The relocation types that build an address from two halves.
constexpr std::uint8_t kLowHalf = 4;
constexpr std::uint8_t kHighHalf = 5;
// The low half is added as a signed number, so this high half is one greater when the low half is
// 0x8000 or more. 0x80018000 is built as 0x80020000 - 0x8000.
constexpr std::uint8_t kHighHalfForSignedLow = 6;

// Primary opcodes.
enum Opcode : std::uint32_t {
  kAddImmediate = 14,
  kAddImmediateShifted = 15,
  kBranchConditional = 16,
  kBranch = 18,
  kBranchToRegister = 19,
  kOrImmediate = 24,
  kExtended = 31,
  kStoreWord = 36,
  kStoreWordUpdate = 37,
  kStoreHalf = 44,
  kStoreHalfUpdate = 45,
  kStoreMultiple = 47,
  kStoreDouble = 54,
  kStoreDoubleUpdate = 55,
};
// An `or` of a register with itself is the usual way to copy it.
constexpr std::uint32_t kExtendedOr = 444;

// Splits a 32-bit instruction word into its fields. 0x38600001 has opcode 14, d 3, a 0 and
// immediate 1: it loads 1 into register 3.
struct Instruction {
  std::uint32_t word;

  std::uint32_t opcode() const { return word >> 26; }
  std::uint32_t d() const { return word >> 21 & 31; }
  std::uint32_t a() const { return word >> 16 & 31; }
  std::uint32_t extended_opcode() const { return word >> 1 & 0x3FF; }
  std::uint32_t immediate() const { return word & 0xFFFF; }
  // The sign is carried into the upper half, so 0xFFFF becomes 0xFFFFFFFF, and adding it subtracts
  // 1.
  std::uint32_t signed_immediate() const {
    return static_cast<std::uint32_t>(std::int32_t{static_cast<std::int16_t>(word)});
  }
};

// What is known of a register's content.
struct Value {
  enum Kind { kUnknown, kConstant, kHighOfAddress, kAddress };

  Kind kind = kUnknown;
  std::uint32_t constant = 0;
  // Points into the module's own list, so the module must stay unchanged while its prolog is read.
  const RelReloc* reloc = nullptr; // only for the two kinds of addresses
};

// The two halves of an address have a relocation each. They belong together only if both name the
// same full target.
bool SameTarget(const RelReloc& a, const RelReloc& b) {
  return a.module == b.module && a.target_section == b.target_section && a.addend == b.addend;
}

// Tracks what each of the 32 registers holds, starting from unknown. `Follow` takes the
// instructions in order: loads and sums update the registers, and a store into the main program
// writes the stored register's value to `out`.
class PrologReader {
public:
  PrologReader(const RelModule& module, RelPrologStore* out, int max) : module_(module), out_(out), max_(max) {}

  int count() const { return count_; }

  // Gives false when the prolog stores something that can't be told beforehand.
  bool Follow(Instruction in, const RelReloc* reloc) {
    // A target for loads and sums, but the source for stores, `ori` and `or`, which write their
    // result to register a.
    Value& d = registers_[in.d()];
    switch (in.opcode()) {
    case kAddImmediate:
      d = Sum(in, reloc);
      break;
    case kAddImmediateShifted:
      d = Shifted(in, reloc);
      break;
    case kOrImmediate: {
      const bool known = d.kind == Value::kConstant && reloc == nullptr;
      registers_[in.a()] = known ? Value{Value::kConstant, d.constant | in.immediate()} : Value{};
      break;
    }
    case kExtended:
      if (in.extended_opcode() == kExtendedOr) {
        registers_[in.a()] = d;
      } else if (in.d() > 1) {
        d = {};
      }
      break;
    case kStoreWord:
      // Only a store whose relocation names module 0, the main program, is collected. Others, such
      // as those to the stack, pass without effect.
      return reloc == nullptr || reloc->module != 0 || Store(d, *reloc);
    // Field d is no target in any of these, so the default below would wrongly forget a register.
    // Branches aren't followed: reading goes on with the next instruction.
    case kBranchConditional:
    case kBranch:
    case kBranchToRegister:
    case kStoreWordUpdate:
    case kStoreHalf:
    case kStoreHalfUpdate:
    case kStoreMultiple:
    case kStoreDouble:
    case kStoreDoubleUpdate:
      break;
    default:
      // Any other instruction is taken to overwrite d. A later store of that register then fails
      // instead of reporting an outdated value.
      d = {};
    }
    return true;
  }

private:
  Value Sum(Instruction in, const RelReloc* reloc) const {
    // A base of 0 means the number zero and not register 0, so this loads the immediate itself.
    if (in.a() == 0) return {Value::kConstant, in.signed_immediate()};
    const Value& a = registers_[in.a()];
    if (reloc != nullptr) {
      // An address is known only when the low half meets a register that holds the high half of
      // the same target.
      const bool completes = reloc->type == kLowHalf && a.kind == Value::kHighOfAddress && SameTarget(*a.reloc, *reloc);
      return completes ? Value{Value::kAddress, 0, reloc} : Value{};
    }
    // The sum wraps at 32 bits: 0x80000000 and an immediate of 0xFFFC give 0x7FFFFFFC.
    return a.kind == Value::kConstant ? Value{Value::kConstant, a.constant + in.signed_immediate()} : Value{};
  }

  static Value Shifted(Instruction in, const RelReloc* reloc) {
    if (in.a() != 0) return {};
    const bool high_half = reloc != nullptr && (reloc->type == kHighHalf || reloc->type == kHighHalfForSignedLow);
    // With a relocation for a high half, the immediate in the file isn't the final one, so the
    // target is kept instead. Without one, 0x1234 gives 0x12340000.
    return high_half ? Value{Value::kHighOfAddress, 0, reloc} : Value{Value::kConstant, in.immediate() << 16};
  }

  bool Store(const Value& value, const RelReloc& variable) {
    // Half an address is as useless as an unknown value. Either one ends the whole reading with
    // -1.
    if (value.kind != Value::kConstant && value.kind != Value::kAddress) return false;
    if (count_ < max_) {
      const RelReloc* target = value.reloc;
      // A `RelPrologStore` can only express addresses in this module, as it has no field for
      // another.
      if (target != nullptr && target->module != module_.id) return false;
      out_[count_] = {
          .address = variable.addend,
          .is_address = target != nullptr,
          .section = target != nullptr ? target->target_section : std::uint8_t{0},
          .offset = target != nullptr ? target->addend : 0,
          .value = value.constant,
      };
    }
    // Counts on beyond `max`, so a caller can tell from a result above `max` that some stores
    // didn't fit.
    ++count_;
    return true;
  }

  const RelModule& module_;
  RelPrologStore* out_;
  int max_;
  int count_ = 0;
  std::array<Value, 32> registers_;
};

// The prolog's own length isn't recorded, so its code is taken to end where the epilog starts, if
// that comes later in the same section, or else with the section. A prolog at 0, an epilog at
// 0x120 and a size of 0x4000 give 0x120.
std::uint32_t CodeEnd(const RelModule& module) {
  const bool epilog_follows =
      module.epilog_section == module.prolog_section && module.epilog_offset > module.prolog_offset;
  const std::uint32_t size = module.sections[module.prolog_section].size;
  return epilog_follows ? std::min(module.epilog_offset, size) : size;
}

} // namespace

int Rel_ReadPrologStores(const RelModule* module, RelPrologStore* out, int max) {
  const std::uint8_t section = module->prolog_section;
  if (section >= module->section_count || module->sections[section].data == nullptr) return -1;
  const base::BigEndian code({module->sections[section].data, CodeEnd(*module)});

  PrologReader reader(*module, out, max);
  for (std::uint64_t at = module->prolog_offset; code.Holds(at, 4); at += 4) {
    const auto offset = static_cast<std::uint32_t>(at);
    // The immediate is the lower half of a big-endian word, so for an instruction at 0x40 its
    // relocation lies at 0x42.
    const RelReloc* reloc = Rel_FindReloc(module, section, offset + 2); // most relocations patch the immediate half
    if (reloc == nullptr) reloc = Rel_FindReloc(module, section, offset);
    if (!reader.Follow({code.U32(at)}, reloc)) return -1;
  }
  return reader.count();
}
