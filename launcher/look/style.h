// The launcher's colours, fonts and widget style.
#pragma once

#include <imgui.h>

namespace launcher {

constexpr ImVec4 Rgb(int red, int green, int blue, float alpha = 1) {
  return {static_cast<float>(red) / 255, static_cast<float>(green) / 255, static_cast<float>(blue) / 255, alpha};
}

inline constexpr ImVec4 kGood = Rgb(95, 214, 154);
inline constexpr ImVec4 kWarn = Rgb(244, 197, 92);
inline constexpr ImVec4 kBad = Rgb(255, 122, 112);
inline constexpr ImVec4 kBusy = Rgb(143, 184, 255);
inline constexpr ImVec4 kDim = Rgb(172, 164, 196);
inline constexpr ImVec4 kFaint = Rgb(123, 114, 150);
inline constexpr ImVec4 kText = Rgb(239, 234, 250);
inline constexpr ImVec4 kAccent = Rgb(155, 107, 255);
inline constexpr ImVec4 kAccentHover = Rgb(176, 137, 255);
inline constexpr ImVec4 kAccentActive = Rgb(132, 82, 240);
inline constexpr ImVec4 kGround = Rgb(17, 11, 28);
inline constexpr ImVec4 kPanel = Rgb(26, 19, 41);
inline constexpr ImVec4 kPanelHigh = Rgb(35, 26, 55);
inline constexpr ImVec4 kLine = Rgb(48, 37, 73);

struct Fonts {
  ImFont* body = nullptr; // the default font
  ImFont* heading = nullptr;
  ImFont* nav = nullptr;
  ImFont* title = nullptr;
  ImFont* play = nullptr;
  ImFont* small = nullptr;
};

// Puts the fonts into the font atlas, which must be empty. All of them are set, even if the system has none.
Fonts LoadFonts(float scale);
void ApplyStyle(float scale);

} // namespace launcher
