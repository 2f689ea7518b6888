#include "games/zorv/launcher/window.h"

#include "base/text.h"
#include "engine/controls/gc_adapter.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/launcher/gamepads.h"
#include "games/zorv/settings/zorv_settings.h"
#include "platform/ui/imgui_sdl_platform.h"
#include "platform/ui/imgui_sdl_renderer.h"

#include <SDL3/SDL.h>
#include <png.h>

#include <memory>
#include <optional>
#include <stdexcept>

namespace zorv {
namespace {

using engine::settings_ui::ControlsPanel;

constexpr Uint64 kAdapterPause = 3000; // milliseconds between two looks
constexpr Uint64 kSavePause = 3000;    // after a failure
constexpr int kSettlingFrames = 4;     // a layout takes that long to find its sizes

template <auto function>
struct Release {
  template <typename T>
  void operator()(T* pointer) const {
    function(pointer);
  }
};
using Surface = std::unique_ptr<SDL_Surface, Release<SDL_DestroySurface>>;

template <typename T>
T Require(T result, const char* what) {
  if (!result) throw std::runtime_error(std::string(what) + ": " + SDL_GetError());
  return result;
}

struct Sdl {
  Sdl() {
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"); // no detour through OpenGL for the software renderer
    Require(SDL_Init(SDL_INIT_VIDEO | SDL_INIT_GAMEPAD), "SDL");
  }
  ~Sdl() { SDL_Quit(); }
};

struct ImGuiContextOwner {
  ImGuiContextOwner() {
    ImGui::CreateContext();
    ImGui::GetIO().IniFilename = nullptr;
    ImGui::GetIO().ConfigFlags |= ImGuiConfigFlags_NavEnableKeyboard;
  }
  ~ImGuiContextOwner() { ImGui::DestroyContext(); }
};

engine::settings_ui::Options PageOptions() {
  engine::settings_ui::Options options;
  options.game = "zorv";
  options.hidden_ids = {"system.disc_path",           "system.launcher_stays_open", "system.app_icon",
                        "system.launcher_background", "system.update_check",        "gameplay.physical_special_split",
                        "audio.ff_music_fade"};
  options.hidden_prefixes = {"system.extra_disc.", "playthrough.new_"};
  return options;
}

void SavePicture(SDL_Renderer* renderer, const std::filesystem::path& path) {
  const Surface read(Require(SDL_RenderReadPixels(renderer, nullptr), "reading the picture"));
  const Surface pixels(Require(SDL_ConvertSurface(read.get(), SDL_PIXELFORMAT_RGB24), "converting the picture"));
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = static_cast<png_uint_32>(pixels->w);
  image.height = static_cast<png_uint_32>(pixels->h);
  image.format = PNG_FORMAT_RGB;
  if (png_image_write_to_file(&image, path.c_str(), 0, pixels->pixels, pixels->pitch, nullptr) == 0) {
    throw std::runtime_error(path.string() + ": " + image.message);
  }
}

class Window {
public:
  explicit Window(const WindowOptions& options)
      : options_(options), window_(Require(SDL_CreateWindow("Vorling ZORV", options.width, options.height,
                                                            SDL_WINDOW_RESIZABLE | SDL_WINDOW_HIGH_PIXEL_DENSITY),
                                           "the window")),
        renderer_(Require(SDL_CreateRenderer(window_.get(), nullptr), "the renderer")), platform_(window_.get()),
        imgui_renderer_(renderer_.get()), pages_{.registry = registry_,
                                                 .controls = controls_,
                                                 .options = PageOptions(),
                                                 .page = options.page} {
    SDL_SetRenderVSync(renderer_.get(), 1);
    SDL_SetWindowMinimumSize(window_.get(), 900, 600);
    UseScale();
    LoadSettings();
  }

  void Run() {
    for (int frame = 1; !quit_; ++frame) {
      HandleEvents();
      UpdateControls();
      DrawFrame();
      if (!options_.picture.empty() && frame == kSettlingFrames) {
        SavePicture(renderer_.get(), options_.picture);
        return;
      }
      SDL_RenderPresent(renderer_.get());
      // A slider still held has not found its value yet.
      if (!ImGui::IsAnyItemActive() && SDL_GetTicks() >= save_again_at_) SaveChanges();
    }
    SaveChanges();
  }

private:
  void LoadSettings() {
    zorv_settings::Register(registry_);
    registry_.Load(options_.folder);
    pages_.notes = registry_.report.problems;
    for (std::string& note : engine::controls::UnknownEntries(registry_)) pages_.notes.push_back(std::move(note));
    saved_.Remember(registry_);
  }

  void SaveChanges() {
    if (!saved_.Changed(registry_)) return;
    if (registry_.Save(options_.folder)) {
      saved_.Remember(registry_);
      pages_.problem.clear();
      return;
    }
    save_again_at_ = SDL_GetTicks() + kSavePause;
    const std::string file = (options_.folder / "settings.ini").string();
    pages_.problem = base::Fmt(engine::i18n::Tr("Your settings could not be saved in %s."), file.c_str());
  }

  // Sizes are in the window's own units, of which some systems put several pixels into one.
  void UseScale() {
    float scale = options_.scale;
    if (scale <= 0) scale = SDL_GetWindowDisplayScale(window_.get()) / SDL_GetWindowPixelDensity(window_.get());
    if (scale <= 0) scale = 1;
    if (pages_.fonts.body != nullptr && scale == pages_.scale) return;
    pages_.scale = scale;
    pages_.fonts = LoadFonts(scale);
    pages_.options.heading_font = pages_.fonts.heading;
    ApplyStyle(scale);
  }

  void HandleEvents() {
    const bool lively = pages_.page == Page::kControls || ImGui::IsAnyItemActive() || !options_.picture.empty();
    SDL_Event event;
    if (!SDL_WaitEventTimeout(&event, lively ? 16 : 100)) return;
    do {
      HandleEvent(event);
    } while (SDL_PollEvent(&event));
  }

  void HandleEvent(const SDL_Event& event) {
    if (gamepads_.HandleEvent(event)) controls_.pads = gamepads_.List();
    switch (event.type) {
    case SDL_EVENT_QUIT:
    case SDL_EVENT_WINDOW_CLOSE_REQUESTED:
      quit_ = true;
      break;
    case SDL_EVENT_WINDOW_DISPLAY_SCALE_CHANGED:
      UseScale();
      break;
    case SDL_EVENT_KEY_DOWN:
      if (TakeKey(event.key)) return;
      break;
    case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
      controls_.FeedPadButton(registry_, event.gbutton.button);
      break;
    case SDL_EVENT_GAMEPAD_AXIS_MOTION:
      controls_.FeedPadAxis(registry_, event.gaxis.axis, static_cast<float>(event.gaxis.value) / 32767);
      break;
    default:
      break;
    }
    platform_.handle_event(event);
  }

  // A key that is captured or tried out does nothing else on the page.
  bool TakeKey(const SDL_KeyboardEvent& key) {
    if (controls_.capturing) {
      if (!key.repeat) controls_.FeedKey(registry_, static_cast<std::uint16_t>(key.scancode));
      return true;
    }
    if (controls_.keyboard_test && key.scancode == SDL_SCANCODE_ESCAPE) {
      controls_.keyboard_test = false;
      return true;
    }
    return controls_.keyboard_test;
  }

  void UpdateControls() {
    if (pages_.page != Page::kControls) return;
    LookForAdapter();
    const int pad = controls_.AssignedPad(registry_, controls_.port);
    controls_.live = gamepads_.Read(pad);
    if (controls_.keyboard_test) {
      int count = 0;
      const bool* const held = SDL_GetKeyboardState(&count);
      for (int code = 0; code < count && code < 511; ++code) {
        if (held[code]) controls_.live.keys.push_back(static_cast<std::uint16_t>(code));
      }
    }
    if (controls_.rumble_test && pad >= 0) {
      controls_.rumble_test = false;
      gamepads_.Rumble(pad);
    }
  }

  void LookForAdapter() {
    const Uint64 now = SDL_GetTicks();
    if (adapter_seen_at_ && now - *adapter_seen_at_ < kAdapterPause) return;
    adapter_seen_at_ = now;
    using engine::controls::AdapterState;
    const engine::controls::AdapterProbe probe = controls_.AdapterPadShown()
                                                     ? engine::controls::AdapterProbe{AdapterState::kWorking, 0}
                                                     : engine::controls::ProbeGameCubeAdapter();
    controls_.adapter_status = static_cast<int>(probe.state);
    controls_.adapter_error = probe.error;
  }

  void DrawFrame() {
    imgui_renderer_.new_frame();
    platform_.new_frame();
    ImGui::NewFrame();
    pages_.Draw();
    ImGui::Render();
    SDL_SetRenderDrawColor(renderer_.get(), 17, 11, 28, 255);
    SDL_RenderClear(renderer_.get());
    imgui_renderer_.draw(*ImGui::GetDrawData());
  }

  const WindowOptions& options_;
  Sdl sdl_;
  std::unique_ptr<SDL_Window, Release<SDL_DestroyWindow>> window_;
  std::unique_ptr<SDL_Renderer, Release<SDL_DestroyRenderer>> renderer_;
  ImGuiContextOwner imgui_;
  ImGuiSdlPlatform platform_;
  ImGuiSdlRenderer imgui_renderer_;
  Gamepads gamepads_;
  engine::settings::Registry registry_;
  engine::settings::SavedState saved_;
  ControlsPanel controls_;
  Pages pages_;
  std::optional<Uint64> adapter_seen_at_;
  Uint64 save_again_at_ = 0;
  bool quit_ = false;
};

} // namespace

void RunWindow(const WindowOptions& options) { Window(options).Run(); }

} // namespace zorv
