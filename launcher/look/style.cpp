#include "launcher/look/style.h"

#include "engine/i18n/i18n.h"
#include "launcher/sys/sys.h"

#include <ft2build.h>
#include FT_FREETYPE_H

namespace launcher {
namespace {

// Latin, punctuation, the euro sign and arrows
constexpr ImWchar kRanges[] = {0x20, 0x17F, 0x2010, 0x2027, 0x20AC, 0x20AC, 0x2190, 0x2193, 0};
constexpr ImWchar kKana[] = {0x3000, 0x30FF, 0xFF00, 0xFF5F, 0};

// Looks into a file first: ImGui finds out that it is no font only when it draws the characters, and then it is too
// late.
bool IsFont(const std::filesystem::path& file) {
  FT_Library library = nullptr;
  if (FT_Init_FreeType(&library) != 0) return false;
  FT_Face face = nullptr;
  const bool is_font = FT_New_Face(library, file.c_str(), 0, &face) == 0;
  FT_Done_FreeType(library); // with its faces
  return is_font;
}

// Finds the first set whose text font can be used. The next lighter font stands in for a missing bold one.
sys::FontSet FindFonts(const std::filesystem::path& own) {
  std::vector<sys::FontSet> sets = sys::SystemFonts();
  sets.insert(sets.begin(), {own / "Inter-Regular.ttf", own / "Inter-SemiBold.ttf", own / "InterDisplay-Bold.ttf"});
  for (sys::FontSet& set : sets) {
    if (!IsFont(set.regular)) continue;
    if (!IsFont(set.bold)) set.bold = set.regular;
    if (!IsFont(set.display)) set.display = set.bold;
    return set;
  }
  return {};
}

// Lists every character that the Japanese texts use. ImGui goes on reading the list until the fonts are drawn.
const ImWchar* JapaneseRanges() {
  static const ImVector<ImWchar> ranges = [] {
    const std::string_view texts = engine::i18n::EmbeddedLocaleText("ja");
    ImFontGlyphRangesBuilder builder;
    builder.AddText(texts.data(), texts.data() + texts.size());
    builder.AddText("日本語");
    builder.AddRanges(kKana);
    ImVector<ImWchar> built;
    builder.BuildRanges(&built);
    return built;
  }();
  return ranges.Data;
}

// The Japanese face fills its whole line: at full size it towers over the Latin letters, and its lines touch.
constexpr float kJapaneseScale = 0.86F;

class FontLoader {
public:
  FontLoader() : folder_(sys::ProgramFolder() / "fonts"), japanese_(folder_ / "NotoSansJP-Regular-subset.ttf") {
    set_ = FindFonts(folder_);
    has_japanese_ = IsFont(japanese_);
  }

  const sys::FontSet& set() const { return set_; }

  ImFont* Add(const std::filesystem::path& file, float size) const {
    ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
    ImFontConfig config;
    config.OversampleH = config.OversampleV = 2;
    if (file.empty()) {
      config.SizePixels = size;
      return atlas.AddFontDefault(&config);
    }
    ImFont* const font = atlas.AddFontFromFileTTF(file.c_str(), size, &config, kRanges);
    if (has_japanese_) {
      config.MergeMode = true;
      atlas.AddFontFromFileTTF(japanese_.c_str(), size * kJapaneseScale, &config, JapaneseRanges());
    }
    return font;
  }

private:
  std::filesystem::path folder_;
  std::filesystem::path japanese_;
  bool has_japanese_ = false;
  sys::FontSet set_;
};

} // namespace

Fonts LoadFonts(float scale) {
  const FontLoader loader;
  const sys::FontSet& set = loader.set();
  Fonts fonts;
  fonts.body = loader.Add(set.regular, 17 * scale); // first, so that it is the default
  fonts.heading = loader.Add(set.bold, 20 * scale);
  fonts.nav = loader.Add(set.bold, 16.5F * scale);
  fonts.small = loader.Add(set.regular, 15 * scale);
  fonts.play = loader.Add(set.display, 23 * scale);
  fonts.title = loader.Add(set.display, 27 * scale);
  return fonts;
}

void ApplyStyle(float scale) {
  ImGuiStyle style; // a fresh one: sizes that aren't set here must not grow with every call
  ImGui::StyleColorsDark(&style);
  style.WindowPadding = {20, 18};
  style.WindowRounding = 0;
  style.WindowBorderSize = 0;
  style.ChildRounding = 10;
  style.PopupRounding = 10;
  style.FramePadding = {12, 7};
  style.FrameRounding = 7;
  style.ItemSpacing = {10, 9};
  style.ItemInnerSpacing = {8, 6};
  style.CellPadding = {10, 8};
  style.IndentSpacing = 22;
  style.ScrollbarSize = 12;
  style.ScrollbarRounding = 8;
  style.GrabMinSize = 14;
  style.GrabRounding = 7;
  style.TabRounding = 7;
  style.TabBarBorderSize = 0;
  style.SeparatorTextBorderSize = 1;
  style.ScaleAllSizes(scale);
  style.FrameBorderSize = 1; // or an empty check box could hardly be seen
  style.ChildBorderSize = style.PopupBorderSize = 1;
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
  colors[ImGuiCol_ScrollbarBg] = {};
  colors[ImGuiCol_ScrollbarGrab] = Rgb(58, 46, 88);
  colors[ImGuiCol_ScrollbarGrabHovered] = Rgb(75, 59, 114);
  colors[ImGuiCol_ScrollbarGrabActive] = Rgb(92, 72, 137);
  colors[ImGuiCol_CheckMark] = Rgb(210, 190, 255);
  colors[ImGuiCol_SliderGrab] = kAccent;
  colors[ImGuiCol_SliderGrabActive] = kAccentHover;
  colors[ImGuiCol_PlotHistogram] = kAccent; // progress bars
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
  ImGui::GetStyle() = style;
}

} // namespace launcher
