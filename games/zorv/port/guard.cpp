/*
 * Makes the use of a table that has no data yet stop the program with the table's name.
 * `GuardTables` places the tables one behind another in a single block, takes away all access to
 * it and adds each table to a global list. An access then raises a signal, whose handler looks the
 * address up in that list, prints the name and the byte, and aborts. Where low memory is ordinary,
 * neither the protection nor the handler is set up.
 */
#include "games/zorv/port/guard.h"

#include "platform/memory/memory.h"

#include <array>
#include <atomic>
#include <charconv>
#include <csignal>
#include <cstdlib>
#include <string_view>
#include <sys/mman.h>
#include <unistd.h>

namespace zorv::port {
namespace {

constexpr std::size_t kBlockStep = 0x10000; // the largest page size of any system

// The signal handler walks this list on any thread, so its links never change once they are in it.
struct Guarded {
  GuardedTable table;
  const Guarded* next;
};
std::atomic<const Guarded*> sGuarded = nullptr;

constexpr std::array kSignals = {SIGSEGV, SIGBUS};
std::array<struct sigaction, kSignals.size()> sPreviousActions;

void Write(std::string_view text) {
  while (!text.empty()) {
    const ssize_t written = write(STDERR_FILENO, text.data(), text.size());
    if (written <= 0) return;
    text.remove_prefix(static_cast<std::size_t>(written));
  }
}

[[noreturn]] void StopForUseOf(const char* table, std::size_t byte) {
  char digits[24];
  const char* end = std::to_chars(std::begin(digits), std::end(digits), byte).ptr;
  Write("[games/zorv] The game used the data table '");
  Write(table);
  Write("' (byte ");
  Write({digits, end});
  Write("), which the port doesn't convert yet.\n"
        "           Describe it in games/zorv/src/data/common_rel. Stopping here.\n");
  std::abort();
}

// Hands any other fault to whoever handled it before.
void PassOn(int signal, siginfo_t* info, void* context) {
  // The index follows the order of `kSignals`, where SIGBUS comes second.
  const struct sigaction& previous = sPreviousActions[signal == SIGBUS ? 1 : 0];
  if ((previous.sa_flags & SA_SIGINFO) != 0 && previous.sa_sigaction != nullptr) {
    previous.sa_sigaction(signal, info, context);
  } else {
    sigaction(signal, &previous, nullptr); // the access repeats under it
  }
}

// Nothing here may allocate, lock or use a stream.
void HandleFault(int signal, siginfo_t* info, void* context) {
  const auto address = reinterpret_cast<std::uintptr_t>(info->si_addr);
  for (const Guarded* guarded = sGuarded; guarded != nullptr; guarded = guarded->next) {
    const auto start = reinterpret_cast<std::uintptr_t>(guarded->table.start);
    // The bound is tested on the difference, so no sum can overflow; a table of size 0 matches no
    // address.
    if (address >= start && address - start < guarded->table.size) {
      StopForUseOf(guarded->table.name, address - start);
    }
  }
  PassOn(signal, info, context);
}

void InstallHandlerOnce() {
  static bool installed = false;
  // A second installation would save `HandleFault` itself as the previous action, and `PassOn`
  // would then call it without end.
  if (installed) return;
  installed = true;
  struct sigaction action = {};
  action.sa_sigaction = HandleFault;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  sigemptyset(&action.sa_mask);
  for (std::size_t i = 0; i < kSignals.size(); ++i) sigaction(kSignals[i], &action, &sPreviousActions[i]);
}

} // namespace

bool GuardTables(std::span<GuardedTable> tables) {
  std::size_t size = 0;
  for (const GuardedTable& table : tables) size += table.size;
  if (size == 0) return true;

  // Protection works on whole pages, so the block is filled up to a multiple of the step: 0x10001
  // bytes become 0x20000.
  size = (size + kBlockStep - 1) / kBlockStep * kBlockStep;
  auto* place = static_cast<std::uint8_t*>(PortMem_LowAlloc(size, kBlockStep));
  if (!PortMem_LowIsOrdinary()) {
    if (mprotect(place, size, PROT_NONE) != 0) return false;
    InstallHandlerOnce();
  }
  for (GuardedTable& table : tables) {
    table.start = place;
    place += table.size;
    // The node is filled before it becomes the head, so the handler never meets a half-built one.
    sGuarded = new Guarded{table, sGuarded};
  }
  return true;
}

} // namespace zorv::port
