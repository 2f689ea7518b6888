// Holds what the settings pages and the controls panel draw with.
#pragma once

#include "engine/controls/controls.h"
#include "engine/settings_ui/settings_ui.h"
#include "platform/ui/text/label.h"
#include "platform/ui/text/room.h"
#include "platform/ui/text/wrapped_text.h"

namespace engine::settings_ui {

using platform::ui::ButtonRow;
using platform::ui::ButtonWidth;
using platform::ui::Lbl;
using platform::ui::SameLineIfFits;
using platform::ui::WrappedText;

std::string TrLbl(const char* text); // translates the text, which is the id too

// Tells whether settings.ini would show both values alike.
bool SameAs(const settings::Registry& registry, std::size_t i, const settings::Value& a, const settings::Value& b);

std::string InputName(controls::GcInput input); // translated, where it is more than a letter

void Heading(const Options& options, const std::string& text);
void PushHeadingFont(const Options& options);

// Begins a table of settings, which has no outer border but lines between the rows.
bool BeginRows(const char* id, int columns);

// Writes a remark beside the last item, or below it where that would leave only a narrow strip.
void Remark(const Options& options, const std::string& text);

// Draws a button that shows whether its choice is the one in force.
bool ChoiceButton(const std::string& label, const std::string& id, bool selected, const Options& options);

ImVec4 WithAlpha(ImVec4 color, float alpha);

} // namespace engine::settings_ui
