// Stands in for the game as it starts with mods: loads them, lays them over the disc and reads what they changed.
//
//   play_mods DISC MODS LIST
//
// Prints every message, and the size and the SHA-1 of every disc file that the game reads differently.
#include "games/zorv/content/load_options.h"
#include "platform/disc/disc.h"
#include "platform/disc/overlay.h"
#include "platform/disc/sha1.h"

#include <cstdio>

namespace {

void PrintFile(const std::string& name) {
  std::size_t size = 0;
  const void* const content = PortDisc_ReadFile(name.c_str(), &size);
  char sha1[41] = "unreadable";
  if (content != nullptr) PortSha1Hex(content, size, sha1);
  PortDisc_Free(content);
  std::printf("%s: %zu bytes, %s\n", name.c_str(), size, sha1);
}

} // namespace

int main(int argc, char** argv) {
  if (argc != 4) {
    std::fputs("Usage: play_mods DISC MODS LIST\n", stderr);
    return 2;
  }
  char error[512] = "";
  if (!PortDisc_Open(argv[1], error, sizeof error)) {
    std::fprintf(stderr, "%s\n", error);
    return 1;
  }
  engine::mods::LoadOptions options = zorv::content::GameLoadOptions();
  options.mods_folder = argv[2];
  options.list_file = argv[3];

  const engine::mods::LoadResult result = Load(options);
  constexpr const char* kLevels[] = {"note", "warning", "problem"};
  for (const auto& message : result.messages) std::printf("%s: %s\n", kLevels[message.level], message.text.c_str());
  const bool installed = InstallOverlay(result);
  for (const auto& made : result.replacements) PrintFile(made.name);
  PortDisc_Close();
  return installed ? 0 : 1;
}
