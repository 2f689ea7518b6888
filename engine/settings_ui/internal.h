// What the settings pages and the controls panel draw with.
#pragma once

#include "engine/controls/controls.h"
#include "engine/settings_ui/settings_ui.h"
#include "platform/ui/text/room.h"
#include "platform/ui/text/wrapped_text.h"

namespace engine::settings_ui {

using platform::ui::ButtonRow;
using platform::ui::ButtonWidth;
using platform::ui::SameLineIfFits;
using platform::ui::WrappedText;

// A widget's label: what is shown, and the English text that makes it unique.
std::string Lbl(const std::string& text, const std::string& id);
std::string TrLbl(const char* text); // translates what is shown

// Whether settings.ini would show both values alike.
bool SameAs(const settings::Registry& registry, std::size_t i, const settings::Value& a, const settings::Value& b);

std::string InputName(controls::GcInput input); // translated, where it is more than a letter

void Heading(const Options& options, const std::string& text);
void PushHeadingFont(const Options& options);

// A table of settings: no outer border, lines between the rows.
bool BeginRows(const char* id, int columns);

// Beside the last item, or below it where that would leave only a narrow strip.
void Remark(const Options& options, const std::string& text);

// A button that shows whether it is the one in force.
bool ChoiceButton(const std::string& label, const std::string& id, bool selected, const Options& options);

ImVec4 WithAlpha(ImVec4 color, float alpha);

} // namespace engine::settings_ui
