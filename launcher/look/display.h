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

// The display's scale, or less where the smallest window wouldn't fit with that.
float FirstScale();

class Display {
public:
  // Hidden, and no larger than the display has room for.
  Display(const std::string& title, float scale);

  SDL_Window* window() const { return window_.get(); }
  SDL_Renderer* renderer() const { return renderer_.get(); }
  ImGuiSdlPlatform& platform() { return platform_; }

  void Centre(); // with its frame on the display
  // Empties the font atlas for other fonts.
  void DropFonts();
  void BeginFrame();
  // Renders what ImGui has drawn, unless that is what the window shows already.
  void Draw();
  // What `Draw` has just rendered; empty with the reason in SDL_GetError.
  icon::Image Read() const;
  void Show();
  // The next frame is rendered whatever it shows.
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
