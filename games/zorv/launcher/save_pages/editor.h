// The save editor, behind the launcher's page for it.
#pragma once

#include "games/zorv/launcher/save_pages/slot_save.h"
#include "launcher/game/game_info.h"

namespace zorv::saveeditpage {

using SaveFileHook = std::function<std::filesystem::path(const std::filesystem::path& slot)>;

// Fills the five hooks of the editor, which share one open save.
void Install(launcher::GameInfo& info, SaveFileHook save_file_of, FreeTest is_free);

} // namespace zorv::saveeditpage
