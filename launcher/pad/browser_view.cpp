// The file browser's window: places on the left, the folder's content beside them, and what to do with it below.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/widgets.h"
#include "launcher/pad/drawing.h"
#include "launcher/pad/pad.h"

#include <imgui_internal.h>

#include <algorithm>
#include <optional>

namespace launcher::pad {
namespace {

namespace fs = std::filesystem;
using engine::i18n::Tr;
using Mode = FileBrowser::Mode;

// Draws the file browser in each frame and turns what the player does into one action.
// FileBrowser::Draw opens the popup and makes a BrowserWindow for the frame, which draws the
// panels, the buttons and the question about replacing a file, and gathers the input in a Choice.
// Apply then carries out at most one part of that Choice, after the lists are drawn, since a
// change of folder rebuilds the entries that the drawing loops through. The name to save, the wish
// for focus and the file to replace are changed directly in the browser while drawing.
constexpr const char* kWindow = "###filebrowser";
constexpr const char* kReplaceWindow = "###replace";
constexpr ImGuiWindowFlags kFixed = ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoMove |
                                    ImGuiWindowFlags_NoSavedSettings;

// Uses steps of 1024 and has no unit below KB: 1572864 bytes give "1.5 MB", and 512 bytes give
// "0.5 KB".
std::string SizeText(std::uint64_t bytes) {
  const double size = static_cast<double>(bytes);
  if (bytes >= 1 << 30) return base::Fmt("%.1f GB", size / (1 << 30));
  if (bytes >= 1 << 20) return base::Fmt("%.1f MB", size / (1 << 20));
  return base::Fmt("%.1f KB", size / (1 << 10));
}

// `false` turns off key repeat, so holding the button down goes up one folder and not several.
bool PressedBack() {
  return ImGui::IsKeyPressed(ImGuiKey_GamepadFaceRight, false) || ImGui::IsKeyPressed(ImGuiKey_Escape, false);
}

// Begins a window with a rim and round corners, which ImGui gives only to small popups.
bool BeginModal(const char* id) {
  ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, ImGui::GetStyle().PopupRounding);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, ImGui::GetStyle().PopupBorderSize);
  const bool is_open = ImGui::BeginPopupModal(id, nullptr, kFixed);
  // ImGui has read both values in the call above. Taking them back here keeps them from the
  // windows inside. When the result is false, the caller must not call EndPopup.
  ImGui::PopStyleVar(2);
  return is_open;
}

// Returns in which direction the focus is about to leave the panel beside the current one, or none while it isn't
// there.
ImGuiDir MoveFromOtherPanel() {
  // Has to be called between BeginChild and EndChild of a panel, as it takes the current window
  // for that panel. The other panel is recognised as a focused child window with the same parent.
  const ImGuiContext& context = *ImGui::GetCurrentContext();
  const ImGuiWindow* const from = context.NavWindow;
  const bool is_there = from != nullptr && from != context.CurrentWindow &&
                        (from->Flags & ImGuiWindowFlags_ChildWindow) != 0 &&
                        from->ParentWindow == context.CurrentWindow->ParentWindow;
  return is_there ? context.NavMoveDir : ImGuiDir_None;
}

// Gives the current panel the focus, at the row that had it last.
void EnterPanel() {
  ImGuiWindow* const panel = ImGui::GetCurrentContext()->CurrentWindow;
  // Cancelled first, or ImGui would go on with its own search for a target and could move the
  // focus away again.
  ImGui::NavMoveRequestCancel();
  ImGui::SetNavWindow(panel);
  // `false` lets ImGui go back to the row it remembers for this panel instead of starting afresh.
  ImGui::NavInitWindow(panel, false);
}

enum class Icon { kFolder, kFile, kUp };

// `at` is the left edge at middle height. The shapes are laid out in units of `s`: the folder is
// 20 wide, so at a scale of 1.5 it takes 30 pixels.
void DrawIcon(ImDrawList* list, Icon icon, ImVec2 at, float s) {
  const auto point = [&](float x, float y) { return ImVec2(at.x + x * s, at.y + y * s); };
  switch (icon) {
  case Icon::kFolder:
    list->AddRectFilled(point(0, -7), point(8, -3), Packed(kAccentHover), 2 * s);
    list->AddRectFilled(point(0, -5), point(20, 8), Packed(kAccent), 3 * s);
    return;
  case Icon::kFile:
    list->AddRectFilled(point(3, -8), point(17, 8), Packed(Rgb(74, 66, 102)), 2 * s);
    list->AddRect(point(3, -8), point(17, 8), Packed(kDim, 0.8F), 2 * s);
    return;
  case Icon::kUp:
    list->AddTriangleFilled(point(2, 5), point(18, 5), point(10, -7), Packed(kDim));
    return;
  }
}

// The player's choice in this frame. It takes effect when all is drawn.
struct Choice {
  std::optional<fs::path> folder;
  // The answer to finish with. When a folder is asked for, it holds that folder.
  std::optional<std::string> file;
  bool up = false;
  bool save = false;
  bool cancel = false;
  bool next_filter = false;
};

// Lives for one frame, so `choice_` starts out empty each time. It keeps a reference to the
// browser, which must outlive it.
class BrowserWindow {
public:
  BrowserWindow(FileBrowser& browser, float scale) : browser_(browser), scale_(scale) {}

  Choice Draw(ImFont* title_font, const Input& input) {
    DrawTitle(title_font);
    // Read before anything is drawn: Escape can end the typing of a name during this frame, and
    // the same key press would then also go up a folder.
    const bool is_busy = ImGui::IsAnyItemActive() || !browser_.to_replace.empty(); // the buttons serve that then
    const float spacing = ImGui::GetStyle().ItemSpacing.y;
    // Room for the rows below the panels. With a frame height of 30 and a spacing of 8, saving
    // takes 84 for the name and the buttons, and the other modes take 46.
    const float bottom = browser_.request.mode == Mode::SaveFile ? 2 * ImGui::GetFrameHeight() + 3 * spacing
                                                                 : ImGui::GetFrameHeight() + 2 * spacing;
    // A negative height leaves that much free at the bottom, and a width of 0 for the second panel
    // takes what is left of the line.
    DrawPanel("##places", ImGuiDir_Left, {250 * scale_, -bottom}, [this] { DrawPlaces(); });
    ImGui::SameLine();
    DrawPanel("##files", ImGuiDir_Right, {0, -bottom}, [this] { DrawEntries(); });
    if (browser_.request.mode == Mode::SaveFile) DrawFileName();
    DrawButtons();
    if (!is_busy) TakeShortcuts(input);
    AskToReplace();
    return choice_;
  }

private:
  void DrawTitle(ImFont* font) const {
    const std::string& title = browser_.request.title;
    ImGui::PushFont(font);
    ImGui::TextUnformatted(title.empty() ? Tr("Choose a file") : title.c_str());
    ImGui::PopFont();
    ImGui::PushStyleColor(ImGuiCol_Text, kDim);
    ImGui::TextUnformatted(browser_.at_top ? Tr("This computer") : browser_.folder.c_str());
    ImGui::PopStyleColor();
  }

  // `side`: where the panel lies from the other one.
  template <typename Content>
  void DrawPanel(const char* id, ImGuiDir side, const ImVec2& size, const Content& content) const {
    // Flattened, the controller moves freely between both panels and the buttons.
    if (ImGui::BeginChild(id, size, ImGuiChildFlags_Border, ImGuiWindowFlags_NavFlattened)) {
      // The rows of both panels are seldom level with each other: ImGui would find none at the side, and take one of
      // the other panel for what comes after the last row of this one.
      const ImGuiDir move = MoveFromOtherPanel();
      // Pressing left in the file list reaches the places here, because they lie to the left of
      // it. The reverse holds for the other panel.
      if (move == side) EnterPanel();
      // While the focus moves up or down in the other panel, the rows of this one can't be
      // reached. The item flag is pushed in either case, so that the pop below matches it.
      ImGui::PushItemFlag(ImGuiItemFlags_NoNav, move == ImGuiDir_Up || move == ImGuiDir_Down);
      content();
      ImGui::PopItemFlag();
    }
    // ImGui wants EndChild even when BeginChild returned false.
    ImGui::EndChild();
  }

  // Draws a row and returns whether it was chosen. `detail` stands at the end of the line.
  bool Row(const std::string& id, const std::string& label, Icon icon, const std::string& detail = {}) const {
    const float height = 1.05F * ImGui::GetFrameHeight();
    const ImVec2 top = ImGui::GetCursorScreenPos();
    const float right = top.x + ImGui::GetContentRegionAvail().x;
    const bool chosen =
        ImGui::Selectable(("##" + id).c_str(), false, ImGuiSelectableFlags_DontClosePopups, {0, height});
    // Rows scrolled out of view still take up their space and can be chosen, but aren't painted.
    if (!ImGui::IsItemVisible()) return chosen;

    ImDrawList* const list = ImGui::GetWindowDrawList();
    ImFont* const font = ImGui::GetFont();
    const float middle = top.y + height / 2;
    DrawIcon(list, icon, {top.x + 8 * scale_, middle}, scale_);
    const float text_top = middle - font->FontSize / 2;
    // The detail is placed from the right, and the label gets the rest. With a right edge of 800,
    // a scale of 1 and a detail 50 wide, the detail starts at 740 and the label is cut off at 730.
    float text_right = right - 10 * scale_;
    if (!detail.empty()) {
      text_right -= TextSize(font, detail).x;
      DrawText(list, font, {text_right, text_top}, Packed(kFaint), detail);
      text_right -= 10 * scale_;
    }
    // RenderTextEllipsis takes its colour from the style and not from an argument.
    ImGui::PushStyleColor(ImGuiCol_Text, icon == Icon::kUp ? kDim : kText);
    ImGui::RenderTextEllipsis(list, {top.x + 36 * scale_, text_top}, {text_right, top.y + height}, text_right,
                              text_right, label.c_str(), label.c_str() + label.size(), nullptr);
    ImGui::PopStyleColor();
    return chosen;
  }

  void DrawHeader(const char* text) const { ImGui::TextColored(kFaint, "%s", text); }

  void DrawPlaces() {
    if (!browser_.recent.empty()) {
      DrawHeader(Tr("RECENT"));
      for (const fs::path& path : browser_.recent) {
        // "/" has no file name, so its whole path is shown.
        const std::string name = path.has_filename() ? path.filename() : path;
        // The prefix keeps the ids apart when a folder is among both the recent ones and the
        // places.
        if (Row("recent" + path.string(), name, Icon::kFolder)) choice_.folder = path;
      }
      ImGui::Spacing();
    }
    DrawHeader(Tr("PLACES"));
    for (const FileBrowser::Place& place : browser_.places) {
      if (Row(place.label + place.path.string(), place.label, Icon::kFolder)) choice_.folder = place.path;
    }
  }

  void DrawEntries() {
    if (!browser_.at_top && Row("(up)", Tr("(up one folder)"), Icon::kUp)) choice_.up = true;
    // The window has to be there for a frame before anything in it can have the focus.
    const bool gives_focus = browser_.want_focus && browser_.frames >= 2;
    for (const FileBrowser::Entry& entry : browser_.entries) {
      // No file name can contain "/", so this id can't clash with that of the "(up)" row.
      const bool chosen = Row("/" + entry.name, entry.name, entry.folder ? Icon::kFolder : Icon::kFile,
                              entry.folder ? "" : SizeText(entry.size));
      if (chosen) Choose(entry);
      // Without a name to highlight, the first entry gets the focus.
      const bool is_meant =
          browser_.highlight.empty() ? &entry == browser_.entries.data() : entry.name == browser_.highlight;
      if (gives_focus && is_meant) {
        FocusLastItem();
        ImGui::SetScrollHereY();
      }
    }
    if (browser_.entries.empty()) DrawEmptyFolder();
    if (!gives_focus) return;
    // Dropped even if no entry had the name, so that the list doesn't seize the focus in some
    // later frame.
    browser_.want_focus = false;
    browser_.highlight.clear();
  }

  // When saving, a click on a file just copies its name to the text field. When a folder is
  // wanted, a file does nothing.
  void Choose(const FileBrowser::Entry& entry) {
    const fs::path path = browser_.folder / entry.name;
    if (entry.folder) {
      choice_.folder = path;
    } else if (browser_.request.mode == Mode::OpenFile) {
      choice_.file = path;
    } else if (browser_.request.mode == Mode::SaveFile) {
      browser_.file_name = entry.name;
    }
  }

  void DrawEmptyFolder() const {
    // The message that Look left behind comes first, since an unreadable folder has no entries
    // either.
    if (!browser_.message.empty()) return ImGui::TextUnformatted(browser_.message.c_str());
    DrawHeader(browser_.request.mode == Mode::Folder ? Tr("No folders here.") : Tr("Nothing of this kind here."));
  }

  void DrawFileName() const {
    ImGui::AlignTextToFramePadding();
    ImGui::TextUnformatted(Tr("File name"));
    ImGui::SameLine();
    // Stretches the field to the right edge.
    ImGui::SetNextItemWidth(-FLT_MIN);
    InputText("##savename", &browser_.file_name, 0);
  }

  // Leaves room for "Cancel", the only button beside it: there are several kinds only of files to open.
  void DrawKind() {
    const std::vector<FileFilter>& filters = browser_.request.filters;
    const std::string name = browser_.filter_index < filters.size() ? filters[browser_.filter_index].name : "";
    // With 400 free, a "Cancel" 80 wide and a spacing of 8, the button may be 312 wide. The width
    // of an empty button is then taken off for the padding around the text.
    const float room = ImGui::GetContentRegionAvail().x - ButtonWidth(Tr("Cancel")) - ImGui::GetStyle().ItemSpacing.x;
    const std::string label = Shortened(Tr("Showing: ") + name, room - ButtonWidth(""));
    if (ImGui::Button(Lbl(label, "kind").c_str())) choice_.next_filter = true;
    ImGui::SameLine();
  }

  void DrawButtons() {
    if (browser_.request.filters.size() > 1) DrawKind();
    if (browser_.request.mode == Mode::SaveFile) {
      // Save joins the name to the folder, so it needs both.
      ImGui::BeginDisabled(browser_.file_name.empty() || browser_.at_top);
      if (ImGui::Button(Tr("Save here"))) choice_.save = true;
      ImGui::EndDisabled();
      ImGui::SameLine();
    }
    if (browser_.request.mode == Mode::Folder) {
      if (ImGui::Button(Tr("Use this folder"))) UseFolder();
      ImGui::SameLine();
    }
    if (ImGui::Button(Tr("Cancel"))) choice_.cancel = true;
  }

  void UseFolder() {
    // The top level has no path that could be returned.
    if (!browser_.at_top) choice_.file = browser_.folder;
  }

  // Follows the same conditions as the buttons on screen and takes one action per frame, with
  // cancelling first.
  void TakeShortcuts(const Input& input) {
    if (input.Pressed(Btn::X)) {
      choice_.cancel = true;
    } else if (input.Pressed(Btn::Y) && browser_.request.filters.size() > 1) {
      choice_.next_filter = true;
    } else if (input.Pressed(Btn::Start) && browser_.request.mode == Mode::Folder) {
      UseFolder();
    } else if (PressedBack() || ImGui::IsKeyPressed(ImGuiKey_Backspace, false)) {
      choice_.up = true;
    }
  }

  void AskToReplace() {
    if (browser_.to_replace.empty()) return;
    // `to_replace` decides whether the question is shown. The popup is opened once, when it isn't
    // open yet.
    if (!ImGui::IsPopupOpen(kReplaceWindow)) ImGui::OpenPopup(kReplaceWindow);
    const ImGuiViewport& viewport = *ImGui::GetMainViewport();
    ImGui::SetNextWindowPos(viewport.GetWorkCenter(), ImGuiCond_Always, {0.5F, 0.5F});
    ImGui::SetNextWindowSize({460 * scale_, 0});
    if (!BeginModal(kReplaceWindow)) return;
    const std::string name = fs::path(browser_.to_replace).filename();
    WrappedText(kText, base::Fmt(Tr("There already is a file named %s. Replace it?"), name.c_str()));
    ImGui::Spacing();
    const bool replace = ImGui::Button(Tr("Replace"));
    ImGui::SameLine();
    // The button stands before the key test so that it is drawn even when the key is pressed.
    const bool keep = ImGui::Button(Tr("Cancel")) || PressedBack();
    // Applies to the item just drawn, "Cancel", so a hasty press keeps the existing file.
    ImGui::SetItemDefaultFocus();
    // Has to come before the path is cleared below.
    if (replace) choice_.file = browser_.to_replace;
    if (replace || keep) {
      browser_.to_replace.clear();
      ImGui::CloseCurrentPopup();
    }
    ImGui::EndPopup();
  }

  FileBrowser& browser_;
  float scale_;
  Choice choice_;
};

// The order decides when several things were chosen in one frame: a cancel together with a file
// ends with no file.
void Apply(FileBrowser& browser, const Choice& choice) {
  if (choice.cancel) {
    browser.Finish("");
  } else if (choice.file) {
    browser.Finish(*choice.file);
  } else if (choice.save) {
    browser.Save();
  } else if (choice.next_filter) {
    browser.NextFilter();
  } else if (choice.up) {
    browser.GoUp();
  } else if (choice.folder) {
    browser.Go(*choice.folder, "");
  }
}

} // namespace

void FileBrowser::Draw(float scale, ImFont* title_font, const Input& input, bool prompt_bar) {
  if (!open) return;
  // Opened in the first frame only, since a popup that ImGui closes later has to count as
  // cancelled.
  if (just_opened) {
    ImGui::OpenPopup(kWindow);
    just_opened = false;
    frames = 0;
  }
  ++frames;
  const ImGuiViewport& viewport = *ImGui::GetMainViewport();
  // On a screen of 1280 by 720 at scale 1, the window is 1180 wide with 50 free on each side. It
  // is 646 high with the prompt bar below it and 690 without.
  const float width = std::min(1180 * scale, viewport.WorkSize.x - 30 * scale);
  const float height = viewport.WorkSize.y - (prompt_bar ? 74 : 30) * scale;
  ImGui::SetNextWindowPos({viewport.WorkPos.x + (viewport.WorkSize.x - width) / 2, viewport.WorkPos.y + 15 * scale});
  ImGui::SetNextWindowSize({width, height});
  // Returns without EndPopup, which may be called only for a popup that has begun.
  if (!BeginModal(kWindow)) return Finish(""); // ImGui has closed it
  Apply(*this, BrowserWindow(*this, scale).Draw(title_font, input));
  // Finish has cleared `open` if the choice ended the request. ImGui's popup must be closed from
  // inside, before EndPopup.
  if (!open) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
}

} // namespace launcher::pad
