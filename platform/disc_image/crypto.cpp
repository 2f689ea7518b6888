#include "platform/disc_image/internal.h"

#include <openssl/evp.h>
#include <openssl/sha.h>

#include <algorithm>

namespace disc_image {

Sha1 Sha1Of(base::ByteView bytes) {
  Sha1 sum{};
  SHA1(bytes.data(), bytes.size(), sum.data());
  return sum;
}

bool HasSha1(base::ByteView bytes, base::ByteView expected) { return std::ranges::equal(Sha1Of(bytes), expected); }

bool AesDecrypt(const AesBlock& key, const AesBlock& start, base::ByteView in, std::span<std::uint8_t> out) {
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                &EVP_CIPHER_CTX_free);
  int count = 0;
  const bool done = context &&
                    EVP_DecryptInit_ex(context.get(), EVP_aes_128_cbc(), nullptr, key.data(), start.data()) &&
                    EVP_CIPHER_CTX_set_padding(context.get(), 0) &&
                    EVP_DecryptUpdate(context.get(), out.data(), &count, in.data(), static_cast<int>(in.size()));
  return done || Fail("decrypting the disc failed");
}

} // namespace disc_image
