// SHA-256, by which downloads are known.
#include "base/bytes.h"
#include "base/fail.h"
#include "engine/i18n/i18n.h"
#include "engine/update/download.h"
#include "engine/update/internal.h"
#include "engine/update/signature.h"

#include <openssl/evp.h>

#include <array>
#include <cstdio>
#include <memory>

namespace engine::update {
namespace {

using i18n::Tr;

constexpr std::size_t kBlock = 65536;

class Sha256 {
public:
  Sha256() { EVP_DigestInit_ex(context_.get(), EVP_sha256(), nullptr); }

  void Update(const void* bytes, std::size_t count) { EVP_DigestUpdate(context_.get(), bytes, count); }

  std::string Finish() {
    std::array<std::uint8_t, 32> digest{};
    EVP_DigestFinal_ex(context_.get(), digest.data(), nullptr);
    return HexEncode(digest);
  }

private:
  std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context_{EVP_MD_CTX_new(), EVP_MD_CTX_free};
};

} // namespace

std::string Sha256Hex(std::string_view bytes) {
  Sha256 sum;
  sum.Update(bytes.data(), bytes.size());
  return sum.Finish();
}

bool Sha256File(const std::filesystem::path& file, std::string& hex, std::string& error) {
  hex.clear();
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> in(std::fopen(file.c_str(), "rbe"), std::fclose);
  if (!in) return base::Fail(error, Tr("the downloaded package isn't there"));
  Sha256 sum;
  base::Bytes block(kBlock);
  while (const std::size_t count = std::fread(block.data(), 1, block.size(), in.get())) sum.Update(block.data(), count);
  if (std::ferror(in.get())) return base::Fail(error, Tr("the downloaded package couldn't be read"));
  hex = sum.Finish();
  return true;
}

} // namespace engine::update
