// Finds the system's folders, fonts and programs, and opens files with them.
#include "launcher/sys/sys.h"

#include "base/environment.h"
#include "base/files.h"
#include "engine/i18n/i18n.h"

#include <SDL3/SDL.h>

#include <cstdlib>

namespace launcher::sys {
namespace {

namespace fs = std::filesystem;

constexpr std::int32_t kOpenerFails = 400; // milliseconds; an opener that can't open a file ends sooner

} // namespace

void Start() {}
void End() {}

fs::path ProgramFile() {
  std::error_code error;
  return fs::read_symlink("/proc/self/exe", error);
}

fs::path ProgramFolder() { return ProgramFile().parent_path(); }

std::string ProgramName(const std::string& base_name) { return base_name; }

std::FILE* OpenFile(const fs::path& file, const char* mode) {
  const std::string not_for_programs = std::string(mode) + "e"; // programs that the launcher starts don't get the file
  return std::fopen(file.c_str(), not_for_programs.c_str());
}

fs::path EnvPath(const char* variable) { return base::Environment(variable); }

fs::path KnownFolder(Folder folder, bool create) {
  if (folder == Folder::ProgramsMenu) return {};
  const bool documents = folder == Folder::Documents;
  const char* const named = SDL_GetUserFolder(documents ? SDL_FOLDER_DOCUMENTS : SDL_FOLDER_DESKTOP);
  const fs::path path = named != nullptr ? base::WithoutTrailingSeparators(named) : documents ? EnvPath("HOME") : "";
  std::error_code ignored;
  if (create && !path.empty()) fs::create_directories(path, ignored);
  return path;
}

std::vector<FontSet> SystemFonts() {
  const fs::path folder = "/usr/share/fonts/truetype/dejavu";
  const fs::path bold = folder / "DejaVuSans-Bold.ttf";
  return {{.regular = folder / "DejaVuSans.ttf", .bold = bold, .display = bold}};
}

bool OpenInSystem(const fs::path& path) {
  std::string ignored;
  Process* opener = StartProgram({.program = "xdg-open", .arguments = {path.string()}}, ignored);
  if (opener == nullptr) opener = StartProgram({.program = "gio", .arguments = {"open", path.string()}}, ignored);
  if (opener == nullptr) return false;
  const bool opened = !Ended(opener, kOpenerFails) || ExitCode(opener) == 0;
  Close(opener);
  return opened;
}

bool HasIcons() { return false; }
bool ShortcutsHere() { return false; }

bool MakeShortcut(const fs::path& /*folder*/, const std::string& /*name*/, const std::string& /*description*/,
                  const fs::path& /*program*/, const fs::path& /*icon*/, std::string& message) {
  message = engine::i18n::Tr("The launcher makes no shortcuts on this system.");
  return false;
}

icon::Image ReadIcoSize(const fs::path& /*file*/, int /*size*/) { return {}; }

const char* RecycleBinName() { return "the trash"; }
const char* UserNameWords() { return "user name"; }
const char* HomeFolderExample() { return "/home/<you>/..."; }
const char* ProgramsFolderName() { return "applications menu"; }

} // namespace launcher::sys
