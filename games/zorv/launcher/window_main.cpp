// Shows the settings and the controls of the game in a window of their own.
#include "base/files.h"
#include "games/zorv/launcher/window.h"
#include "platform/user_folder.h"

#include <SDL3/SDL_main.h>

#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <string_view>

namespace {

constexpr char kUsage[] = R"(zorv_launcher: settings and controls of Vorling ZORV
  --data-folder DIR   where settings.ini is (else $ZORV_SETTINGS_DIR, else the player's data folder)
  --page NAME         the page to begin with: preset, settings or controls
  --size WxH          the window's size
  --scale N           the size of texts and buttons; 1 is normal
  --picture FILE      saves a picture of the window as a PNG, and ends
)";

struct BadOption : std::runtime_error {
  using std::runtime_error::runtime_error;
};

zorv::Page PageFromId(std::string_view id) {
  for (const zorv::PageName& page : zorv::kPages) {
    if (id == page.id) return page.page;
  }
  throw BadOption("there is no such page");
}

void ReadOption(std::string_view name, const char* value, zorv::WindowOptions& options) {
  if (name == "--data-folder") {
    options.folder = value;
  } else if (name == "--page") {
    options.page = PageFromId(value);
  } else if (name == "--size") {
    if (std::sscanf(value, "%dx%d", &options.width, &options.height) != 2)
      throw BadOption("expected a size like 1280x800");
  } else if (name == "--scale") {
    options.scale = std::strtof(value, nullptr);
    if (!(options.scale >= 0.5F && options.scale <= 4)) throw BadOption("expected a scale from 0.5 to 4");
  } else if (name == "--picture") {
    options.picture = value;
  } else {
    throw BadOption("unknown option");
  }
}

std::filesystem::path DefaultFolder() {
  const char* const wanted = std::getenv("ZORV_SETTINGS_DIR");
  return wanted != nullptr && *wanted != '\0' ? wanted : PortUser_Folder("Vorling ZORV");
}

} // namespace

int main(int argc, char** argv) {
  zorv::WindowOptions options;
  for (int i = 1; i < argc; i += 2) {
    if (std::string_view(argv[i]) == "--help") {
      std::fputs(kUsage, stdout);
      return EXIT_SUCCESS;
    }
    try {
      if (i + 1 == argc) throw BadOption("a value is missing");
      ReadOption(argv[i], argv[i + 1], options);
    } catch (const BadOption& error) {
      std::fprintf(stderr, "%s: %s\n%s", argv[i], error.what(), kUsage);
      return 2;
    }
  }
  try {
    if (options.folder.empty()) options.folder = DefaultFolder();
    options.folder = base::WithoutTrailingSeparators(options.folder);
    zorv::RunWindow(options);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return EXIT_FAILURE;
  }
  return EXIT_SUCCESS;
}
