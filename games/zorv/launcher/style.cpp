/*
 * Gives the launcher's Dear ImGui windows their fonts, sizes and colors at a given scale.
 * LoadFonts empties the shared font atlas and fills it from the first family whose files are all
 * there, or with ImGui's built-in font. ApplyStyle starts from a new style instead of the current
 * one, so calling it again with another scale doesn't multiply the two. Both work on the current
 * ImGui context, which must exist by then.
 */
#include "games/zorv/launcher/style.h"

#include <filesystem>
#include <string>

namespace zorv {
namespace {

struct FontFamily {
  std::string regular, semibold, bold;
};

// The best one that the system has. Empty names when it has none of them.
FontFamily FindFamily() {
  const std::string inter = "/usr/share/fonts/opentype/inter/", dejavu = "/usr/share/fonts/truetype/dejavu/";
  // The order is the preference. A family counts only when all its files exist, so that weights of
  // different families don't mix. The second one uses its bold file for semibold too.
  for (const FontFamily& family :
       {FontFamily{inter + "Inter-Regular.otf", inter + "Inter-SemiBold.otf", inter + "InterDisplay-Bold.otf"},
        FontFamily{dejavu + "DejaVuSans.ttf", dejavu + "DejaVuSans-Bold.ttf", dejavu + "DejaVuSans-Bold.ttf"}}) {
    std::error_code error;
    // With an error code, a path that can't be examined counts as missing instead of throwing.
    if (std::filesystem::exists(family.regular, error) && std::filesystem::exists(family.semibold, error) &&
        std::filesystem::exists(family.bold, error)) {
      return family;
    }
  }
  return {};
}

// The characters are pairs of first and last, ended by 0; the euro sign is a pair of its own. The
// list is static because ImGui keeps only the pointer and reads it when the atlas is built.
ImFont* AddFont(const std::string& file, float size) {
  // Latin, punctuation, the euro sign and arrows
  static constexpr ImWchar kCharacters[] = {0x20, 0x17F, 0x2010, 0x2027, 0x20AC, 0x20AC, 0x2190, 0x2193, 0};
  ImFontConfig config;
  // The built-in font takes its size from here, as it gets no size argument.
  config.SizePixels = size;
  ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
  return file.empty() ? atlas.AddFontDefault(&config)
                      : atlas.AddFontFromFileTTF(file.c_str(), size, &config, kCharacters);
}

} // namespace

Fonts LoadFonts(float scale) {
  // This frees the fonts of an earlier call, so the pointers in an older Fonts are dead
  // afterwards.
  ImGui::GetIO().Fonts->Clear();
  const FontFamily family = FindFamily();
  Fonts fonts;
  // The body font must be added first, because ImGui uses the first font of the atlas wherever
  // none is pushed.
  fonts.body = AddFont(family.regular, 17 * scale);
  fonts.heading = AddFont(family.semibold, 20 * scale);
  fonts.nav = AddFont(family.semibold, 16.5F * scale);
  fonts.small = AddFont(family.regular, 15 * scale);
  fonts.title = AddFont(family.bold, 27 * scale);
  return fonts;
}

void ApplyStyle(float scale) {
  ImGuiStyle style;
  ImGui::StyleColorsDark(&style);
  style.WindowPadding = {20, 18};
  style.WindowRounding = 0;
  style.WindowBorderSize = 0;
  style.ChildRounding = 10;
  style.PopupRounding = 10;
  style.FramePadding = {12, 7};
  style.FrameRounding = 7;
  style.FrameBorderSize = 1; // or an empty check box could hardly be seen
  style.ItemSpacing = {10, 9};
  style.ItemInnerSpacing = {8, 6};
  style.CellPadding = {10, 8};
  style.IndentSpacing = 22;
  style.ScrollbarSize = 12;
  style.ScrollbarRounding = 8;
  style.GrabMinSize = 14;
  style.GrabRounding = 7;
  style.TabRounding = 7;
  // The sizes above are meant for scale 1, so this has to follow them. At 1.5, a frame rounding of
  // 7 becomes 10, as ImGui rounds down.
  style.ScaleAllSizes(scale);

  ImVec4* const colors = style.Colors;
  colors[ImGuiCol_Text] = kText;
  colors[ImGuiCol_TextDisabled] = kFaint;
  colors[ImGuiCol_WindowBg] = kGround;
  colors[ImGuiCol_ChildBg] = kPanel;
  colors[ImGuiCol_PopupBg] = Rgb(32, 24, 51);
  colors[ImGuiCol_Border] = Rgb(72, 57, 108);
  colors[ImGuiCol_FrameBg] = Rgb(39, 30, 62);
  colors[ImGuiCol_FrameBgHovered] = Rgb(51, 40, 79);
  colors[ImGuiCol_FrameBgActive] = Rgb(61, 48, 97);
  colors[ImGuiCol_TitleBg] = colors[ImGuiCol_TitleBgCollapsed] = Rgb(42, 31, 69);
  colors[ImGuiCol_TitleBgActive] = Rgb(58, 42, 99);
  // An empty color has alpha 0, so the track of the scrollbar isn't drawn over the panel.
  colors[ImGuiCol_ScrollbarBg] = {};
  colors[ImGuiCol_ScrollbarGrab] = Rgb(58, 46, 88);
  colors[ImGuiCol_ScrollbarGrabHovered] = Rgb(75, 59, 114);
  colors[ImGuiCol_ScrollbarGrabActive] = Rgb(92, 72, 137);
  colors[ImGuiCol_CheckMark] = Rgb(210, 190, 255);
  colors[ImGuiCol_SliderGrab] = kAccent;
  colors[ImGuiCol_SliderGrabActive] = kAccentHover;
  colors[ImGuiCol_Button] = Rgb(47, 37, 73);
  colors[ImGuiCol_ButtonHovered] = Rgb(67, 52, 106);
  colors[ImGuiCol_ButtonActive] = Rgb(85, 63, 140);
  colors[ImGuiCol_Header] = Rgb(48, 38, 75);
  colors[ImGuiCol_HeaderHovered] = Rgb(59, 46, 92);
  colors[ImGuiCol_HeaderActive] = Rgb(74, 58, 117);
  colors[ImGuiCol_Separator] = kLine;
  colors[ImGuiCol_SeparatorHovered] = kAccent;
  colors[ImGuiCol_Tab] = colors[ImGuiCol_TabUnfocused] = Rgb(33, 25, 51);
  colors[ImGuiCol_TabHovered] = Rgb(67, 52, 106);
  colors[ImGuiCol_TabActive] = Rgb(74, 58, 117);
  colors[ImGuiCol_TabUnfocusedActive] = Rgb(44, 35, 70);
  colors[ImGuiCol_TableHeaderBg] = Rgb(36, 27, 57);
  colors[ImGuiCol_TableBorderStrong] = kLine;
  colors[ImGuiCol_TableBorderLight] = Rgb(42, 33, 64);
  colors[ImGuiCol_TableRowBg] = {};
  colors[ImGuiCol_TableRowBgAlt] = Rgb(255, 255, 255, 0.025F);
  colors[ImGuiCol_TextSelectedBg] = Rgb(155, 107, 255, 0.35F);
  colors[ImGuiCol_NavHighlight] = kAccentHover;
  colors[ImGuiCol_ModalWindowDimBg] = Rgb(6, 3, 12, 0.65F);
  // Until here only the local style has changed; this puts sizes and colors into force together.
  ImGui::GetStyle() = style;
}

} // namespace zorv
