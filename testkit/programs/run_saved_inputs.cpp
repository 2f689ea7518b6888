// Gives a fuzz target each file of a folder, for compilers without a fuzzer: TARGET FOLDER
#include "base/files.h"
#include "base/folders.h"

#include <cstdio>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

int main(int argc, char** argv) {
  std::size_t count = 0;
  for (int i = 1; i < argc; ++i) {
    for (const auto& entry : base::ListFolder(argv[i])) {
      std::error_code error;
      const std::optional<base::Bytes> content = base::ReadFile(entry.path(), 1 << 20, error);
      if (!content) continue;
      LLVMFuzzerTestOneInput(content->data(), content->size());
      ++count;
    }
  }
  std::printf("%zu files\n", count);
  return count > 0 ? 0 : 1;
}
