// The pieces of the Save page that only its own files put together.
#pragma once

#include "launcher/app.h"

namespace launcher {

// pages/save_import.cpp
void DrawImportPanel(App& app, bool locked);

// pages/save_box.cpp: wraps what is done with a file that the player chooses for the open slot. A disc of the other
// edition may come in between; its slots bear the same ids.
std::function<void(const std::string&)> ForTheseSlots(App& app, std::function<void(const std::string& path)> action);

// pages/save_editor_rows.cpp: what the player changes is left in `edit_key` and `edit_value`
void DrawEditSection(App& app, const GameInfo::Saves::EditSection& section, std::size_t index, bool locked);

} // namespace launcher
