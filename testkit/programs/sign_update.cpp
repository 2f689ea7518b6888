// Signs the description of a release as its publisher does:
//   sign_update SEED             prints the public key that belongs to the seed
//   sign_update SEED MANIFEST    prints the update.json of that manifest
// SEED is a file of 32 secret bytes, which stays with the publisher.
#include "base/files.h"
#include "testkit/updates.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr std::uint64_t kLargestManifest = 65536;

int Fail(const char* file, const char* problem) {
  std::fprintf(stderr, "sign_update: %s: %s\n", file, problem);
  return 1;
}

} // namespace

int main(int argc, char** argv) {
  if (argc != 2 && argc != 3) {
    std::fprintf(stderr, "Usage: sign_update SEED [MANIFEST]\nPrints the public key, or the signed manifest.\n");
    return 2;
  }
  engine::update::Seed seed;
  std::error_code error;
  const auto secret = base::ReadFile(argv[1], seed.size(), error);
  if (!secret || secret->size() != seed.size()) return Fail(argv[1], "is no file of 32 bytes");
  std::ranges::copy(*secret, seed.begin());
  if (argc == 2) {
    std::puts(testkit::PublicKeyOf(seed).c_str());
    return 0;
  }
  const auto manifest = base::ReadTextFile(argv[2], kLargestManifest, error);
  if (!manifest) return Fail(argv[2], error.message().c_str());
  const std::size_t start = manifest->find('{'), end = manifest->rfind('}');
  if (start == manifest->npos || end == manifest->npos || end < start) return Fail(argv[2], "is no JSON object");
  std::fputs(testkit::SignedFeed(seed, manifest->substr(start, end + 1 - start)).c_str(), stdout);
}
