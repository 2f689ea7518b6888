// Computes SHA-256, by which downloads are known.
#include "base/bytes.h"
#include "base/fail.h"
#include "engine/i18n/i18n.h"
#include "engine/update/download.h"
#include "engine/update/internal.h"
#include "engine/update/signature.h"

#include <openssl/evp.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>

namespace engine::update {
namespace {

namespace fs = std::filesystem;
using i18n::Tr;

constexpr std::size_t kBlock = 65536;

// Serves for one sum: any number of Update calls, in the order of the bytes, and then Finish once.
// After Finish the context would have to be initialised again.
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
  // Member initialisers run before the constructor's body, so the context exists when
  // EVP_DigestInit_ex gets it.
  std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context_{EVP_MD_CTX_new(), EVP_MD_CTX_free};
};

} // namespace

std::string Sha256Hex(std::string_view bytes) {
  Sha256 sum;
  sum.Update(bytes.data(), bytes.size());
  return sum.Finish();
}

bool Sha256File(const std::filesystem::path& file, std::string& hex, std::string& error) {
  // Emptied first, so that a failure can't leave an earlier sum behind.
  hex.clear();
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> in(std::fopen(file.c_str(), "rbe"), std::fclose);
  if (!in) return base::Fail(error, Tr("the downloaded package isn't there"));
  Sha256 sum;
  base::Bytes block(kBlock);
  while (const std::size_t count = std::fread(block.data(), 1, block.size(), in.get())) sum.Update(block.data(), count);
  // fread gives 0 at the end and after an error alike; without this check the sum of a partly read
  // file would pass for the whole one's.
  if (std::ferror(in.get())) return base::Fail(error, Tr("the downloaded package couldn't be read"));
  hex = sum.Finish();
  return true;
}

// Gives a line of digest, two blanks and relative path for each file and link below the folder;
// folders get none. Sorting makes the result independent of the order in which the file system
// lists entries. Anything unreadable or of another type gives no list at all.
std::optional<std::vector<std::string>> Sha256Lines(const fs::path& folder) {
  std::vector<std::string> lines;
  std::error_code problem;
  for (fs::recursive_directory_iterator entry(folder, problem), end; !problem && entry != end;
       entry.increment(problem)) {
    // Asks about the entry itself, not what it points to: a link is summed by its target's path.
    const fs::file_type type = entry->symlink_status(problem).type();
    if (problem) return {};
    if (type == fs::file_type::directory) continue;
    std::string digest, error;
    if (type == fs::file_type::symlink) {
      digest = Sha256Hex("link to " + fs::read_symlink(*entry, problem).string());
      if (problem) return {};
    } else if (type != fs::file_type::regular || !Sha256File(*entry, digest, error)) {
      return {};
    }
    lines.push_back(digest + "  " + entry->path().lexically_relative(folder).string());
  }
  // A failed increment also ends the loop, so only `problem` tells a broken walk from a finished
  // one.
  if (problem) return {};
  std::ranges::sort(lines);
  return lines;
}

} // namespace engine::update
