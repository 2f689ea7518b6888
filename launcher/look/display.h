// The launcher's window with its renderer and Dear ImGui on it.
#pragma once

#include "launcher/pictures/pictures.h"
#include "platform/ui/imgui_sdl_platform.h"
#include "platform/ui/imgui_sdl_renderer.h"

#include <string>

namespace launcher {

// SDL with windows and controllers, until it is destroyed. Throws `std::runtime_error`, as the display does.
struct SdlSession {
  explicit SdlSession(const std::string& app_name);
  ~SdlSession() { SDL_Quit(); }
  SdlSession(const SdlSession&) = delete;
  SdlSession& operator=(const SdlSession&) = delete;
};

// Returns the display's scale, or less if the smallest window wouldn't fit with that.
float FirstScale();

class Display {
public:
  // Makes a hidden window, no larger than the display has room for.
  Display(const std::string& title, float scale);

  SDL_Window* window() const { return window_.get(); }
  SDL_Renderer* renderer() const { return renderer_.get(); }
  ImGuiSdlPlatform& platform() { return platform_; }

  void Centre(); // with its frame on the display
  // Empties the font atlas, so that other fonts can be loaded.
  void DropFonts();
  void BeginFrame();
  // Renders what ImGui has drawn, unless that is what the window shows already.
  void Draw();
  // Reads what `Draw` has just rendered. The picture is empty after a failure, and SDL_GetError has the reason.
  icon::Image Read() const;
  void Show();
  // Makes `Draw` render the next frame even if it looks like the last one.
  void Renew() { shown_ = 0; }

private:
  template <auto function>
  struct Release {
    template <typename T>
    void operator()(T* pointer) const {
      function(pointer);
    }
  };
  struct Context {
    Context();
    ~Context() { ImGui::DestroyContext(); }
  };

  std::unique_ptr<SDL_Window, Release<SDL_DestroyWindow>> window_;
  std::unique_ptr<SDL_Renderer, Release<SDL_DestroyRenderer>> renderer_;
  Context context_;
  ImGuiSdlPlatform platform_;
  ImGuiSdlRenderer imgui_renderer_;
  std::uint64_t shown_ = 0; // fingerprint of the frame in the window
  bool rendered_ = false;   // and not presented yet
};

} // namespace launcher
