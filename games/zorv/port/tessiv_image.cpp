// The derived game's scripts read the common module by its console addresses.
#include "base/c_buffer.h"
#include "games/zorv/port/conversion.h"
#include "games/zorv/port/main_program.h"
#include "games/zorv/port/settings.h"

#include <algorithm>
#include <cstdio>
#include <optional>

namespace zorv::port {
namespace {

// The scripts' addresses count from here, so the sink has to make the image readable at this
// address.
constexpr std::uint32_t kModuleAddress = 0x80B18DC0;

// Where a section's bytes lie in the module's file; nothing for one without any.
std::optional<std::uint32_t> PlaceOf(const Module& module, std::uint8_t section) {
  if (section >= module.rel().section_count || module.rel().sections[section].data == nullptr) return std::nullopt;
  return static_cast<std::uint32_t>(module.rel().sections[section].data - module.bytes().data());
}

// An addend for module 0, the main program, is already a full address. One for this module counts
// from its section: with the section at 0x50 and an addend of 8, the result is 0x80B18DC0 + 0x58 =
// 0x80B18E18. Other modules give nothing.
std::optional<std::uint32_t> ConsoleAddress(const Module& module, const RelReloc& reloc) {
  if (reloc.module == 0) return reloc.addend;
  const auto section = PlaceOf(module, reloc.target_section);
  if (reloc.module != module.rel().id || !section) return std::nullopt;
  return kModuleAddress + *section + reloc.addend;
}

// Returns how many addresses it put in.
std::uint32_t Relocate(const Module& module, std::span<std::uint8_t> image) {
  std::uint32_t count = 0;
  for (const RelReloc& reloc : std::span(module.rel().relocs, module.rel().reloc_count)) {
    const auto section = PlaceOf(module, reloc.section);
    // Code sections keep the bytes of the file; the scripts' view needs addresses in the data
    // sections.
    if (reloc.type != kRelocAddress32 || !section || module.rel().sections[reloc.section].executable != 0) continue;
    const auto address = ConsoleAddress(module, reloc);
    // Added in 64 bits, so that a huge offset can't wrap round to a place inside the image.
    const std::uint64_t place = std::uint64_t{*section} + reloc.offset;
    if (address && base::PutNumber<std::endian::big>(image, place, *address)) ++count;
  }
  return count;
}

} // namespace

void HandOverTessivImage(const Module& module) {
  const auto sink = TheSettings().script_block_sink;
  if (PortZORV_IsTessiv() == 0 || sink == nullptr) return;
  const auto size = static_cast<std::uint32_t>(module.bytes().size());
  auto image = base::AllocateCBuffer<std::uint8_t>(size);
  if (!image) return;
  // Works on a copy, since the module's own bytes must keep their unrelocated form.
  std::copy(module.bytes().begin(), module.bytes().end(), image.get());
  const std::uint32_t count = Relocate(module, {image.get(), size});
  // The sink owns the buffer from here on and has to free it.
  sink(kModuleAddress, image.release(), size);
  std::fprintf(stderr, "[tessiv] common.rel mapped at %08X (0x%X bytes, %u address slots as GameCube addresses)\n",
               kModuleAddress, size, count);
}

} // namespace zorv::port
