// Draws a page without a window behind it, on which a test can click.
#pragma once

#include "engine/settings/settings.h"

#include <imgui.h>
#include <imgui_internal.h>

#include <functional>
#include <initializer_list>

namespace engine::settings_ui {

class Screen {
public:
  // A step on the way to a widget's identity is a text, or a number where the page pushes one.
  struct Step {
    Step(const char* name) : text(name) {}
    Step(int id) : number(id) {}
    const char* text = nullptr;
    int number = 0;
  };

  explicit Screen(std::function<void()> draw) : draw_(std::move(draw)) {
    ImGui::CreateContext();
    ImGuiIO& io = ImGui::GetIO();
    io.IniFilename = nullptr;
    io.DisplaySize = {1200, 6000};
    io.Fonts->AddFontDefault();
    io.Fonts->Build();
    Draw();
  }
  ~Screen() { ImGui::DestroyContext(); }
  Screen(const Screen&) = delete;
  Screen& operator=(const Screen&) = delete;

  void Draw() {
    ImGui::NewFrame();
    ImGui::SetNextWindowPos({0, 0});
    ImGui::SetNextWindowSize(ImGui::GetIO().DisplaySize);
    ImGui::Begin("page");
    draw_();
    ImGui::End();
    ImGui::EndFrame();
  }

  // Presses a widget of the topmost popup, or of the page when there is none.
  void Click(std::initializer_list<Step> steps) {
    const ImVector<ImGuiPopupData>& popups = ImGui::GetCurrentContext()->OpenPopupStack;
    ImGuiID id = (popups.empty() ? ImGui::FindWindowByName("page") : popups.back().Window)->ID;
    for (const Step& step : steps) {
      id = step.text != nullptr ? ImHashStr(step.text, 0, id) : ImHashData(&step.number, sizeof(step.number), id);
    }
    ImGui::ActivateItemByID(id);
    Draw();
    Draw(); // what the click has opened
  }

  // Appends to the text of the active field and leaves it.
  void Type(const char* text) {
    Press(ImGuiKey_End);
    ImGui::GetIO().AddInputCharactersUTF8(text);
    Draw();
    Press(ImGuiKey_Enter);
  }

  void Press(ImGuiKey key) {
    for (const bool down : {true, false}) {
      ImGui::GetIO().AddKeyEvent(key, down);
      Draw();
    }
  }

  static bool HasPopup() { return !ImGui::GetCurrentContext()->OpenPopupStack.empty(); }

private:
  std::function<void()> draw_;
};

} // namespace engine::settings_ui
