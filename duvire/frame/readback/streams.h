// Receives results from the GPU. A stream keeps its newest. Any thread may call.
#pragma once

#include "base/bytes.h"

#include <chrono>
#include <cstdint>
#include <memory>
#include <vector>

namespace duvire::gfx::readback {

// Where an item lies in a packet's bytes.
struct Output {
  std::uint64_t key = 0;
  std::uint32_t offset = 0;
  std::uint32_t size = 0;
};

struct Packet {
  std::uint64_t stream = 0;
  std::uint64_t sequence = 0;
  std::chrono::steady_clock::time_point created;
  std::vector<Output> outputs; // by key
  base::Bytes bytes;
  std::uint32_t width = 0; // of a colour capture
  std::uint32_t height = 0;

  const Output* find(std::uint64_t key) const;
};

void initialize();
void shutdown();

// Peeks and copies need core features and no MSAA.
bool supported();
void set_supported(bool supported);

// A handle is never 0, and is invalid for good once its stream is destroyed.
std::uint64_t create_stream();
void destroy_stream(std::uint64_t stream);
bool valid_stream(std::uint64_t stream);
// Counts 1, 2, 3 and so on; returns 0 for an invalid stream.
std::uint64_t next_sequence(std::uint64_t stream);
// Returns null until a result has arrived.
std::shared_ptr<const Packet> latest(std::uint64_t stream);
// Drops the packet unless its stream is valid and has nothing as new.
void publish(std::shared_ptr<const Packet> packet);

} // namespace duvire::gfx::readback
