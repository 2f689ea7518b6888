#include "platform/disc/sha1.h"

#define OPENSSL_SUPPRESS_DEPRECATED // the newer calls allocate their state, and ours can just be dropped
#include <openssl/sha.h>

#include <cstdint>
#include <cstdio>
#include <cstring>

namespace {

// OpenSSL's state holds the same as ours, but counts bits.
SHA_CTX ToOpenSsl(const PortSha1Ctx& ctx) {
  const std::uint64_t bits = ctx.total * 8;
  SHA_CTX sum{.h0 = ctx.state[0],
              .h1 = ctx.state[1],
              .h2 = ctx.state[2],
              .h3 = ctx.state[3],
              .h4 = ctx.state[4],
              .Nl = static_cast<SHA_LONG>(bits),
              .Nh = static_cast<SHA_LONG>(bits >> 32),
              .num = static_cast<unsigned>(ctx.waiting)};
  std::memcpy(sum.data, ctx.block, sizeof(ctx.block));
  return sum;
}

PortSha1Ctx FromOpenSsl(const SHA_CTX& sum) {
  PortSha1Ctx ctx{.state = {sum.h0, sum.h1, sum.h2, sum.h3, sum.h4},
                  .total = (std::uint64_t{sum.Nh} << 32 | sum.Nl) / 8,
                  .waiting = sum.num};
  std::memcpy(ctx.block, sum.data, sizeof(ctx.block));
  return ctx;
}

} // namespace

void PortSha1_Begin(PortSha1Ctx* ctx) {
  SHA_CTX sum;
  SHA1_Init(&sum);
  *ctx = FromOpenSsl(sum);
}

void PortSha1_Add(PortSha1Ctx* ctx, const void* data, size_t length) {
  SHA_CTX sum = ToOpenSsl(*ctx);
  SHA1_Update(&sum, data, length);
  *ctx = FromOpenSsl(sum);
}

void PortSha1_FinishHex(PortSha1Ctx* ctx, char* hex) {
  SHA_CTX sum = ToOpenSsl(*ctx);
  std::uint8_t digest[SHA_DIGEST_LENGTH];
  SHA1_Final(digest, &sum);
  for (const std::uint8_t byte : digest) hex += std::snprintf(hex, 3, "%02x", byte);
}

void PortSha1Hex(const void* data, size_t length, char* hex) {
  PortSha1Ctx ctx;
  PortSha1_Begin(&ctx);
  PortSha1_Add(&ctx, data, length);
  PortSha1_FinishHex(&ctx, hex);
}
