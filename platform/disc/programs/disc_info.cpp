// Prints what a disc image holds: its container, its size, its id, and the SHA-1 of the whole disc and of every file.
//   disc_info IMAGE [WII_KEY_FILE]
#include "platform/disc/disc.h"
#include "platform/disc/sha1.h"

#include <cinttypes>
#include <cstdio>

namespace {

void PrintFile(const char* path, uint32_t, void* unreadable) {
  std::size_t size = 0;
  void* content = PortDisc_ReadOriginalFile(path, &size);
  char sha1[41] = "unreadable";
  if (content != nullptr)
    PortSha1Hex(content, size, sha1);
  else
    *static_cast<bool*>(unreadable) = true;
  std::printf("file\t%s\t%zu\t%s\n", path, size, sha1);
  PortDisc_Free(content);
}

} // namespace

int main(int argc, char** argv) {
  if (argc < 2) {
    std::fprintf(stderr, "usage: disc_info IMAGE [WII_KEY_FILE]\n");
    return 2;
  }
  char error[512];
  PortDiscProbeInfo info;
  if (PortDisc_Probe(argv[1], &info, error, sizeof(error)) == kPortDiscUnreadable) {
    std::fprintf(stderr, "%s\n", error);
    return 1;
  }
  char sha1[41];
  const bool hashed = PortDisc_HashSha1(argv[1], nullptr, nullptr, sha1) == kPortDiscHashDone;
  std::printf("format\t%s%s\n", info.format, info.lossless != 0 ? "" : ", not the whole disc");
  std::printf("disc\t%" PRIu64 "\t%s\n", info.size, hashed ? sha1 : "unreadable");
  std::printf("id\t%s\t%s\n", info.game_id, info.title);

  if (argc > 2) PortDisc_SetWiiKeyFile(argv[2]);
  if (!PortDisc_Open(argv[1], error, sizeof(error))) {
    std::fprintf(stderr, "%s\n", error);
    return 1;
  }
  std::size_t size = 0;
  const uint8_t* program = PortDisc_Dol(&size);
  PortSha1Hex(program, size, sha1);
  std::printf("program\t%zu\t%s\n", size, sha1);
  bool unreadable = false;
  PortDisc_ListFiles(PrintFile, &unreadable);
  return unreadable ? 1 : 0;
}
