#include "launcher/main_loop.h"

#include "launcher/look/widgets.h"
#include "launcher/sys/text.h"

#include <imgui_internal.h>

#include <cmath>

namespace launcher {
namespace {

constexpr int kNap = 16; // milliseconds
constexpr int kLivelyNaps = 1, kIdleNaps = 6;
constexpr int kSettlingFrames = 4;
constexpr float kLeastMouseMove = 3;            // that counts as somebody's hand on the mouse
constexpr std::uint64_t kLongestCapture = 8000; // milliseconds; without a keyboard nothing else ends it

// Stands in for SDL_WaitEventTimeout, which looks a thousand times a second while a controller is plugged in.
bool WaitForEvent(SDL_Event& event, int naps) {
  for (; !SDL_PollEvent(&event); --naps) {
    if (naps == 0) return false;
    SDL_Delay(kNap);
  }
  return true;
}

} // namespace

void MainLoop::Run() {
  while (!app_.quit) {
    HandleEvents();
    app_.TakeMovedData();
    const DataPlace data = app_.LeaveIfDataIsGone();
    if (data == DataPlace::kInDoubt) continue; // for a moment all waits, the player's clicks too
    if (app_.rebuild_fonts) app_.LoadLook(display_);
    UpdateControllers();
    EndSlowCapture();
    if (data == DataPlace::kInUse) TakeResults();
    app_.RunScript();
    app_.FollowLanguage();
    app_.UpdatePresence(app_.game_running || app_.play_pending);
    DrawFrame();
    if (std::exchange(close_asked_, false)) app_.AskToQuit();
    // Don't save while a slider is being dragged.
    if (!app_.data_moved && !ImGui::IsAnyItemActive()) app_.SaveSettingsIfChanged();
    app_.saves_claim.reset();
  }
}

// Takes the jobs' results, and acts on them at once, which may change the player's files.
void MainLoop::TakeResults() {
  app_.browser.Poll();
  app_.TakeDialogAnswers();
  app_.WatchGame();
  app_.TakeDiscResults();
  app_.TakeImportOffers();
  if (app_.mods_outdated) app_.ReloadMods();
  app_.mod_tools.Poll();
  app_.mod_updater.Poll();
  app_.TakeUpdateResults();
  app_.ExtraPoll();
}

bool MainLoop::Lively() const {
  return settling_frames_ > 0 || app_.background.phase == DiscPhase::kReading || app_.background.save.Running() ||
         app_.update_job.Running() || app_.data_job.Running() || !app_.script.empty() || ImGui::IsAnyItemActive() ||
         app_.page == Page::kControls || app_.pad_input.AnyDown() || app_.keyboard.open || !app_.pad_buttons.empty();
}

void MainLoop::HandleEvents() {
  SDL_Event event;
  if (settling_frames_ > 0) --settling_frames_;
  if (!WaitForEvent(event, Lively() ? kLivelyNaps : kIdleNaps)) return;
  settling_frames_ = kSettlingFrames;
  do {
    HandleEvent(event);
  } while (SDL_PollEvent(&event));
}

void MainLoop::HandleEvent(const SDL_Event& event) {
  if (app_.gamepads.HandleEvent(event)) app_.controls.pads = app_.gamepads.List();
  switch (event.type) {
  case SDL_EVENT_QUIT:
  case SDL_EVENT_WINDOW_CLOSE_REQUESTED:
    close_asked_ = true;
    break;
  case SDL_EVENT_WINDOW_EXPOSED:
    display_.Renew();
    break;
  case SDL_EVENT_KEY_DOWN:
  case SDL_EVENT_KEY_UP:
    if (TakeKey(event.key)) return;
    break;
  case SDL_EVENT_MOUSE_MOTION:
    if (std::abs(event.motion.xrel) + std::abs(event.motion.yrel) >= kLeastMouseMove) LeaveControllerMode();
    break;
  case SDL_EVENT_MOUSE_BUTTON_DOWN:
    LeaveControllerMode();
    // The second half of a double click isn't meant for what the first half has brought under the mouse.
    if (const ImGuiID first = std::exchange(pressed_item_, 0); event.button.clicks > 1 && first != 0) {
      if (first != ImGui::GetCurrentContext()->HoveredId) return;
    }
    break;
  case SDL_EVENT_MOUSE_WHEEL:
    LeaveControllerMode();
    break;
  case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
    app_.controls.FeedPadButton(app_.settings, event.gbutton.button);
    break;
  case SDL_EVENT_GAMEPAD_AXIS_MOTION:
    app_.controls.FeedPadAxis(app_.settings, event.gaxis.axis, static_cast<float>(event.gaxis.value) / 32767);
    break;
  default:
    break;
  }
  display_.platform().handle_event(event);
}

// Returns whether the Controls page captures or tries out the key, which then does nothing else. A release always
// counts elsewhere too: the key that opened the cell would stay held otherwise.
bool MainLoop::TakeKey(const SDL_KeyboardEvent& key) {
  engine::settings_ui::ControlsPanel& controls = app_.controls;
  if (key.repeat) return true; // ImGui repeats keys by itself, and takes this for a press if the first was captured
  if (controls.capturing) {
    if (key.down) controls.FeedKey(app_.settings, static_cast<std::uint16_t>(key.scancode));
    return key.down;
  }
  if (controls.keyboard_test) {
    if (key.down && key.scancode == SDL_SCANCODE_ESCAPE) controls.keyboard_test = false;
    return key.down;
  }
  if (key.down) LeaveControllerMode();
  escape_pressed_ |= key.down && key.scancode == SDL_SCANCODE_ESCAPE;
  // Makes a question answer to Enter from the start. ImGui lets keys choose something only once they have moved the
  // focus.
  if (key.down && AnyPopupOpen() && !ImGui::IsAnyItemActive()) ImGui::GetCurrentContext()->NavDisableHighlight = false;
  return false;
}

void MainLoop::LeaveControllerMode() {
  if (!app_.pad_forced) app_.SetController(false);
}

void MainLoop::UpdateControllers() {
  const bool has_focus = (SDL_GetWindowFlags(app_.window) & SDL_WINDOW_INPUT_FOCUS) != 0;
  app_.pad_input.Update(app_.gamepads.Handles(), has_focus && !app_.game_running, SDL_GetTicks());
  if (app_.pad_input.new_press && !app_.pad_forced) app_.SetController(true);
  PressForScript();
}

// Presses the next button for a script, once the launcher has seen that the one before is released.
void MainLoop::PressForScript() {
  if (app_.pad_buttons.empty() || app_.pad_input.AnyDown() || app_.pad_button_frames++ < 2) return;
  app_.pad_button_frames = 0;
  app_.pad_input.Force(app_.pad_buttons.front());
  app_.pad_buttons.pop_front();
}

void MainLoop::EndSlowCapture() {
  if (!app_.controls.capturing) {
    capture_started_ = 0;
    return;
  }
  const std::uint64_t now = SDL_GetTicks();
  if (capture_started_ == 0) capture_started_ = now;
  if (app_.controller_mode && now - capture_started_ > kLongestCapture) app_.controls.ClearCapture();
}

void MainLoop::DrawFrame() {
  display_.BeginFrame();
  ImGuiIO& io = ImGui::GetIO();
  pad::Input& input = app_.pad_input;
  const bool capturing = app_.controls.capturing;
  app_.TakeBackPress(std::exchange(escape_pressed_, false));
  app_.keyboard.Update(input, io, app_.controller_mode && io.WantTextInput && !capturing);
  input.Feed(io, app_.keyboard.open || capturing, ImGui::IsAnyItemActive() && !io.WantTextInput);
  if (app_.controller_mode && (input.new_press || input.AnyDown())) {
    ImGui::GetCurrentContext()->NavDisableHighlight = false;
  }
  ImGui::NewFrame();
  if (close_asked_) ImGui::ClearActiveID(); // what is being typed counts as entered
  app_.Frame();
  if (ImGui::IsMouseClicked(ImGuiMouseButton_Left)) pressed_item_ = ImGui::GetActiveID();
  app_.script_close = false;
  ImGui::Render();

  if (!app_.shot_path.empty()) display_.Renew();
  display_.Draw();
  if (!app_.shot_path.empty()) SaveShot();
  display_.Show();
}

void MainLoop::SaveShot() {
  const std::filesystem::path file = std::exchange(app_.shot_path, {});
  const icon::Image image = display_.Read();
  std::error_code error;
  std::filesystem::create_directories(file.parent_path(), error);
  if (image.empty()) {
    Log(std::string("screenshot failed: ") + SDL_GetError());
  } else if (SavePng(image, file)) {
    Log("screenshot " + file.string());
  } else {
    Log("screenshot failed: " + file.string() + " can't be written");
  }
}

} // namespace launcher
