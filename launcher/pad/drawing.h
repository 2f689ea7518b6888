// Drawing helpers for the controller's prompts, keyboard and file browser.
#pragma once

#include "launcher/look/style.h"

#include <cfloat>
#include <string>

namespace launcher::pad {

// Scales each channel to 0..255 and rounds it by adding a half before the cast: 0.5 gives 127.5 +
// 0.5 = 128. Channels and `alpha` have to lie between 0 and 1, as nothing is clamped and a larger
// value would run into the neighbouring channel's bits.
constexpr ImU32 Packed(const ImVec4& colour, float alpha = 1) {
  const auto part = [](float value) { return static_cast<ImU32>(value * 255 + 0.5F); };
  return part(colour.x) << IM_COL32_R_SHIFT | part(colour.y) << IM_COL32_G_SHIFT | part(colour.z) << IM_COL32_B_SHIFT |
         part(colour.w * alpha) << IM_COL32_A_SHIFT;
}

// A wrap width of 0 means no wrapping, so only line feeds in the text make it taller than one
// line.
inline ImVec2 TextSize(ImFont* font, const std::string& text) {
  return font->CalcTextSizeA(font->FontSize, FLT_MAX, 0, text.c_str(), text.c_str() + text.size());
}

inline void DrawText(ImDrawList* list, ImFont* font, ImVec2 position, ImU32 colour, const std::string& text) {
  list->AddText(font, font->FontSize, position, colour, text.c_str(), text.c_str() + text.size());
}

inline void DrawCentred(ImDrawList* list, ImFont* font, ImVec2 centre, ImU32 colour, const std::string& text) {
  const ImVec2 size = TextSize(font, text);
  DrawText(list, font, {centre.x - size.x / 2, centre.y - size.y / 2}, colour, text);
}

} // namespace launcher::pad
