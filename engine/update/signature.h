// Makes and checks Ed25519 signatures, and turns bytes into hexadecimal texts and back, for updates of the program and
// of mods.
#pragma once

#include "base/bytes.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace engine::update {

bool HexDecode(std::string_view text, base::Bytes& bytes);
std::string HexEncode(base::ByteView bytes);

using Seed = std::array<std::uint8_t, 32>;
using PublicKey = std::array<std::uint8_t, 32>;
using Signature = std::array<std::uint8_t, 64>;

bool VerifyEd25519(std::span<const std::uint8_t, 32> public_key, std::span<const std::uint8_t, 64> signature,
                   std::string_view message);
void SignEd25519(const Seed& seed, std::string_view message, Signature& signature, PublicKey& public_key);

} // namespace engine::update
