// Shows the platform's services to scenes: what they do for a whole process can only be seen from outside.
//   platform_services where                prints the data folder's mode, path and note, and the cache folder
//   platform_services switch portable|user chooses the data folder of the next start
//   platform_services play PROGRAM...      logs through the tee, starts a program that outlives it and quits
//   platform_services crash                does so
#include "platform/log_tee.h"
#include "platform/user_folder.h"

#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <unistd.h>

namespace {

constexpr const char* kName = "Vorling ZORV";

int Where() {
  const PortUserLocation location = PortUser_Location(kName);
  const char* cache = std::getenv("ZORV_CACHE_DIR");
  std::printf("%d|%s|%s|%s\n", location.mode, location.path.c_str(), PortUser_FolderNote(kName),
              cache != nullptr ? cache : "");
  return 0;
}

int Switch(std::string_view place) {
  std::string message;
  if (PortUser_SwitchLocation(kName, place == "portable", message)) return 0;
  std::printf("%s\n", message.c_str());
  return 1;
}

int Play(char** program) {
  if (!PortLog_Start(kName, "launcher", 3)) return 1;
  std::printf("the launcher starts the game\n");
  if (fork() == 0) {
    dup2(PortLog_OriginalOutput(), STDOUT_FILENO);
    dup2(PortLog_OriginalError(), STDERR_FILENO);
    execv(program[0], program);
    _exit(127);
  }
  std::fprintf(stderr, "the launcher quits\n");
  return 0;
}

} // namespace

int main(int count, char** arguments) {
  const std::string_view action = count > 1 ? arguments[1] : "";
  if (action == "where") return Where();
  if (action == "switch" && count == 3) return Switch(arguments[2]);
  if (action == "play" && count > 2) return Play(arguments + 2);
  if (action == "crash") *reinterpret_cast<volatile int*>(0x10) = 0;
  return 2;
}
