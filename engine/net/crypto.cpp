/*
 * Derives a room's name and a session's keys from the room code, with libsodium. `roomInfohash`
 * stretches the code into the name for the trackers. A `Pake` hashes the code to a curve point and
 * multiplies it by a secret; the two sides swap the results, and `finish` turns the peer's into a
 * key for each direction and a transcript. `aeadSeal` and `aeadOpen` then use such a key, with the
 * packet's counter as the nonce.
 */
#include "engine/net/crypto.h"

#include "engine/net/basics.h"

#include <algorithm>
#include <cstdlib>
#include <sodium.h>

namespace zorvnet {
namespace {

// Holds bytes that leave no trace in memory.
template <std::size_t kSize>
struct Secret : std::array<std::uint8_t, kSize> {
  ~Secret() { sodium_memzero(this->data(), kSize); }
};

void StartSodium() {
  // A local static runs this once, even with several threads. The library answers 1 when it was
  // started before, which is fine too.
  static const bool started = sodium_init() >= 0;
  if (!started) std::abort();
}

base::ByteView BytesOf(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// Hashes with BLAKE2b a label with its closing zero, the version and the parts.
void Hash(std::span<std::uint8_t> out, std::string_view label, std::uint16_t version,
          std::initializer_list<base::ByteView> parts) {
  const base::Bytes head = base::BigEndianWriter().Text(label).U8(0).U16(version).Take();
  crypto_generichash_blake2b_state state;
  crypto_generichash_blake2b_init(&state, nullptr, 0, out.size());
  crypto_generichash_blake2b_update(&state, head.data(), head.size());
  // No lengths stand between the parts, so only a lone part may vary in length, as the code does.
  // The others are 32 bytes each.
  for (const base::ByteView part : parts) crypto_generichash_blake2b_update(&state, part.data(), part.size());
  crypto_generichash_blake2b_final(&state, out.data(), out.size());
  sodium_memzero(&state, sizeof state);
}

// Multiplies, as X25519 does, a scalar with the point that Elligator 2 makes of `hidden`, whose two top bits don't
// count.
//
// The library has that map only with a multiplication by 8 behind it, and as an Edwards point. A clamped scalar is a
// multiple of 8, so an eighth of it gives the same product.
Key TimesMappedPoint(const Key& scalar, const Key& hidden) {
  Secret<32> uniform{hidden}, eighth{scalar}, point{}, product{};
  uniform[31] &= 0x3F;
  eighth[31] = static_cast<std::uint8_t>((eighth[31] & 0x7F) | 0x40);
  // Divides by 8 across the bytes, lowest first, while the next byte is still unshifted: 08 01
  // (264) begins with 21 hex (33). The three lowest bits fall out, which is the rest of the
  // clamping.
  for (std::size_t i = 0; i < 31; ++i) eighth[i] = static_cast<std::uint8_t>(eighth[i] >> 3 | eighth[i + 1] << 5);
  eighth[31] >>= 3;

  Key result;
  const bool has_low_order = crypto_core_ed25519_from_uniform(point.data(), uniform.data()) != 0 ||
                             crypto_scalarmult_ed25519_noclamp(product.data(), eighth.data(), point.data()) != 0 ||
                             crypto_sign_ed25519_pk_to_curve25519(result.data(), product.data()) != 0;
  return has_low_order ? Key{} : result; // X25519 gives zeros too; the other side refuses them
}

Secret<32> NewSecret() {
  Secret<32> secret;
  randomBytes(secret);
  return secret;
}

// The counter fills the first 8 of the nonce's 24 bytes, so a counter used twice under one key
// repeats the nonce.
base::Bytes NonceOf(std::uint64_t counter) { return base::LittleEndianWriter().U64(counter).Zeros(16).Take(); }

} // namespace

std::optional<Infohash> roomInfohash(std::string_view code) {
  // Salt and costs must be the same for both players, or one code would lead them to two different
  // rooms.
  constexpr std::uint8_t kSalt[crypto_pwhash_argon2id_SALTBYTES] = "QLMPS-gate-w7";
  constexpr std::size_t kPasses = 3, kMemory = 32 << 20;
  StartSodium();
  Secret<32> hash{};
  if (crypto_pwhash_argon2id(hash.data(), hash.size(), code.data(), code.size(), kSalt, kPasses, kMemory,
                             crypto_pwhash_argon2id_ALG_ARGON2ID13) != 0) {
    return std::nullopt;
  }
  Infohash name;
  std::copy_n(hash.begin(), name.size(), name.begin());
  return name;
}

Pake::Pake(std::string_view code, std::uint16_t version) : Pake(code, version, NewSecret()) {}

Pake::Pake(std::string_view code, std::uint16_t version, const Key& secret) : secret_(secret), version_(version) {
  StartSodium();
  Secret<32> generator{};
  // The version goes into the generator, so sides with different versions don't reach the same
  // keys.
  Hash(generator, "ZORVNET1 CPace25519 generator", version, {BytesOf(code)});
  public_value_ = TimesMappedPoint(secret_, generator);
}

Pake::~Pake() {
  sodium_memzero(secret_.data(), secret_.size());
  sodium_memzero(public_value_.data(), public_value_.size());
}

bool Pake::finish(const Key& peer_value, SessionKeys& keys) const {
  Secret<32> shared{};
  if (peer_value == public_value_) return false;
  // The library reports a product of all zeros, which a value of low order gives whatever our
  // secret is.
  if (crypto_scalarmult_curve25519(shared.data(), secret_.data(), peer_value.data()) != 0) return false;

  const bool is_lower = public_value_ < peer_value;
  // Sorted, both sides hash the values in the same order. The lower side sends with the first 32
  // bytes of `both`, and the higher side receives with them.
  const auto [lower, higher] = std::minmax(public_value_, peer_value);
  Secret<64> both{};
  Hash(both, "ZORVNET1 session keys", version_, {shared, lower, higher});
  std::copy_n(both.begin(), 32, (is_lower ? keys.send : keys.recv).begin());
  std::copy_n(both.begin() + 32, 32, (is_lower ? keys.recv : keys.send).begin());
  Hash(keys.transcript, "ZORVNET1 transcript", version_, {lower, higher});
  return true;
}

base::Bytes aeadSeal(const Key& key, std::uint64_t counter, base::ByteView associated, base::ByteView plain) {
  base::Bytes sealed(plain.size() + kTagSize);
  crypto_aead_xchacha20poly1305_ietf_encrypt(sealed.data(), nullptr, plain.data(), plain.size(), associated.data(),
                                             associated.size(), nullptr, NonceOf(counter).data(), key.data());
  return sealed;
}

bool aeadOpen(const Key& key, std::uint64_t counter, base::ByteView associated, base::ByteView sealed,
              base::Bytes& plain) {
  // Keeps the subtraction below from wrapping. Exactly 16 bytes are a tag alone, and open to an
  // empty text.
  if (sealed.size() < kTagSize) return false;
  // `plain` changes even when the tag then proves wrong, so it must not be used after a false.
  plain.resize(sealed.size() - kTagSize);
  return crypto_aead_xchacha20poly1305_ietf_decrypt(plain.data(), nullptr, nullptr, sealed.data(), sealed.size(),
                                                    associated.data(), associated.size(), NonceOf(counter).data(),
                                                    key.data()) == 0;
}

} // namespace zorvnet
