/*
 * Wraps libsodium's detached Ed25519 signatures, and converts between bytes and the hexadecimal
 * texts in which keys and signatures are kept.
 */
#include "engine/update/signature.h"

#include <sodium.h>

namespace engine::update {
namespace {

constexpr char kDigits[] = "0123456789abcdef";

// Returns -1 for what is no hexadecimal digit.
int DigitValue(char digit) {
  if (digit >= '0' && digit <= '9') return digit - '0';
  if (digit >= 'a' && digit <= 'f') return digit - 'a' + 10;
  if (digit >= 'A' && digit <= 'F') return digit - 'A' + 10;
  return -1;
}

const unsigned char* Data(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

} // namespace

bool HexDecode(std::string_view text, base::Bytes& bytes) {
  bytes.clear();
  // Two digits make a byte, so an odd length is refused. An empty text succeeds with no bytes,
  // which is why callers check the size too.
  if (text.size() % 2 != 0) return false;
  for (std::size_t i = 0; i < text.size(); i += 2) {
    const int high = DigitValue(text[i]), low = DigitValue(text[i + 1]);
    if (high < 0 || low < 0) {
      bytes.clear();
      return false;
    }
    // For `3f` this is 3 << 4 | 15, or 63.
    bytes.push_back(static_cast<std::uint8_t>(high << 4 | low));
  }
  return true;
}

std::string HexEncode(base::ByteView bytes) {
  std::string text;
  for (const std::uint8_t byte : bytes) {
    text += kDigits[byte >> 4];
    text += kDigits[byte & 15];
  }
  return text;
}

bool VerifyEd25519(std::span<const std::uint8_t, 32> public_key, std::span<const std::uint8_t, 64> signature,
                   std::string_view message) {
  return crypto_sign_verify_detached(signature.data(), Data(message), message.size(), public_key.data()) == 0;
}

// The seed alone determines both keys, so the same seed always gives the same `public_key`, which
// is handed out with the signature.
void SignEd25519(const Seed& seed, std::string_view message, Signature& signature, PublicKey& public_key) {
  std::array<std::uint8_t, crypto_sign_SECRETKEYBYTES> secret_key;
  crypto_sign_seed_keypair(public_key.data(), secret_key.data(), seed.data());
  crypto_sign_detached(signature.data(), nullptr, Data(message), message.size(), secret_key.data());
  // A plain fill of an array that is about to vanish could be optimised away; sodium_memzero
  // isn't.
  sodium_memzero(secret_key.data(), secret_key.size());
}

} // namespace engine::update
