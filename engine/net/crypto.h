// Makes strong keys of a weak room code, and seals packets with them.
//
// The key exchange is of the CPace kind: its generator comes from the code, so two sides reach the same keys only with
// the same code, and whoever listens gets nothing to try codes against.
#pragma once

#include "base/bytes.h"

#include <array>
#include <optional>
#include <string_view>

namespace zorvnet {

using Key = std::array<std::uint8_t, 32>;
using Infohash = std::array<std::uint8_t, 20>;

inline constexpr std::size_t kTagSize = 16;

// Gives the name of a room at the trackers. It is slow on purpose, so that nobody lists the names of all codes. Nothing
// when the 32 MiB that it works in can't be had.
std::optional<Infohash> roomInfohash(std::string_view code);

struct SessionKeys {
  Key send{};
  Key recv{};
  Key transcript{}; // the hash of both public values
};

class Pake {
public:
  Pake(std::string_view code, std::uint16_t version);
  Pake(std::string_view code, std::uint16_t version, const Key& secret);
  ~Pake();
  Pake(const Pake&) = delete;
  Pake& operator=(const Pake&) = delete;

  const Key& publicValue() const { return public_value_; }

  // False, with `keys` untouched, when the peer's value is our own or one of low order.
  bool finish(const Key& peer_value, SessionKeys& keys) const;

private:
  Key secret_;
  Key public_value_;
  std::uint16_t version_;
};

// Gives the ciphertext and its tag. A key must never seal two different texts with one counter.
base::Bytes aeadSeal(const Key& key, std::uint64_t counter, base::ByteView associated, base::ByteView plain);
bool aeadOpen(const Key& key, std::uint64_t counter, base::ByteView associated, base::ByteView sealed,
              base::Bytes& plain);

} // namespace zorvnet
