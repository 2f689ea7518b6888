// The launcher for a made-up game whose hooks fill every part of the Save page, for pictures and for trying it by hand.
//   made_up_launcher FOLDER
// The folder keeps its data. ZORV_LAUNCHER_SCRIPT works as in the real launcher.
#include "engine/settings/standard_settings.h"
#include "launcher/launcher.h"
#include "launcher/sys/text.h"
#include "launcher/tests/made_up_saves.h"

#include <cstdio>

namespace {

constexpr char kLanguage[] = "system.language";

void RegisterSettings(engine::settings::Registry& registry) {
  using engine::settings::Definition;
  engine::settings::RegisterStandardSettings(registry);
  registry.Add(
      Definition::Text(kLanguage, engine::settings::Category::kSystem, "Language", "", "us", "us").Preference());
}

} // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fputs("made_up_launcher FOLDER\n", stderr);
    return 2;
  }
  const std::filesystem::path folder = argv[1];
  launcher::GameInfo info;
  info.name = info.display_name = "Made-up Game";
  info.settings_folder = folder;
  info.mods_folder = folder / "mods";
  info.mod_list_file = folder / "mods.ini";
  info.register_settings = RegisterSettings;
  info.extra.language_setting = kLanguage;
  info.check_disc = [](const auto&, const auto&) { return launcher::DiscVerdict{}; };
  info.launcher_script = launcher::Environment("ZORV_LAUNCHER_SCRIPT");
  launcher::AddMadeUpSaves(info, folder);
  if (!std::filesystem::exists(folder / "USA")) launcher::WriteMadeUpSave(folder / "USA/Card A/save.gci", "ALEX");
  return launcher::Run(info);
}
