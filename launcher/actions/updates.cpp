// How this copy of the program is installed.
#include "launcher/app.h"

namespace launcher {

void App::FindVersions() { layout = engine::update::FindLayout(sys::ProgramFolder(), info.updates.start_files); }

} // namespace launcher
