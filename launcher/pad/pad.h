// Everything that makes the launcher work with a controller alone: its buttons as Dear ImGui's keys, button prompts, an
// on-screen keyboard and a file browser. For the UI thread.
#pragma once

#include "engine/controls/controls.h"

#include <SDL3/SDL.h>
#include <imgui.h>

#include <array>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace launcher::pad {

// A, B, X and Y are the buttons with these letters, wherever the controller has them.
enum class Btn : std::uint8_t { Up, Down, Left, Right, A, B, X, Y, LB, RB, LT, RT, Start, Back };
inline constexpr std::size_t kBtnCount = 14;
// The buttons' names in launcher scripts.
inline constexpr std::array<const char*, kBtnCount> kBtnNames = {"up", "down", "left", "right", "a",  "b",     "x",
                                                                 "y",  "lb",   "rb",   "lt",    "rt", "start", "back"};

struct PadInfo {
  SDL_Gamepad* gamepad = nullptr;
  engine::controls::Device device = engine::controls::Device::kGeneric;
};

// Treats all controllers as one.
struct Input {
  std::array<bool, kBtnCount> held{};
  std::array<bool, kBtnCount> prev_held{}; // in the frame before
  std::array<bool, kBtnCount> fired{};     // pressed now, or repeated while held
  std::array<std::uint64_t, kBtnCount> down_since{};
  std::array<std::uint64_t, kBtnCount> last_fired{};
  std::array<std::int32_t, kBtnCount> forced_frames{}; // so long the button counts as held
  std::array<bool, kBtnCount> taken{}; // pressed for something else: the UI doesn't get the rest of the press either
  std::array<bool, engine::controls::kPadButtonCount> raw_prev{};
  bool stick_prev = false;
  bool new_press = false; // a controller was touched in this frame
  bool connected = false;
  bool synthetic = false;     // presses come from a script
  bool device_locked = false; // keeps `last_device`
  engine::controls::Device last_device = engine::controls::Device::kKeyboard;

  // Reads the controllers, or counts all buttons as released without `active`. `now` is a time in milliseconds, for the
  // repeats of what is held.
  void Update(const std::vector<PadInfo>& pads, bool active, std::uint64_t now);
  void Feed(ImGuiIO& io, bool suppress, bool shoulders);
  // Holds a button for two frames, like a quick press on a controller.
  void Force(Btn button) { forced_frames[Index(button)] = 2; }

  bool AnyDown() const;
  bool Held(Btn button) const { return held[Index(button)]; }
  bool Pressed(Btn button) const { return held[Index(button)] && !prev_held[Index(button)]; }
  bool Fired(Btn button) const { return fired[Index(button)]; }

  static constexpr std::size_t Index(Btn button) { return static_cast<std::size_t>(button); }
};

struct Prompt {
  Btn button;
  std::string text;
};

std::string ButtonName(Btn button, engine::controls::Device device);
// Draws a button's glyph and returns its width. Without a list it only measures.
float DrawButton(ImDrawList* list, float x, float y, float size, Btn button, engine::controls::Device device,
                 ImFont* font);
// Draws a row of prompts and returns its height.
float DrawPrompts(ImDrawList* list, ImVec2 position, const std::vector<Prompt>& prompts,
                  engine::controls::Device device, ImFont* font, float scale, ImU32 text_colour);

void FocusLastItem();
void EnterCurrentWindow();
std::string FocusInfo();
// Logs each child window that a controller can't reach, once.
void WarnAboutChildWindows();
// Draws a text field that the confirm button starts.
bool InputText(const char* label, std::string* text, ImGuiInputTextFlags flags);

// Types into whatever text field is active.
class Keyboard {
public:
  struct Key {
    enum class Kind : std::uint8_t { Char, Shift, Symbols, Space, CursorLeft, CursorRight, Delete, Done };

    std::string base;
    std::string shifted;
    std::string symbol;
    Kind kind = Kind::Char;
    float width = 1;
  };
  struct Pending {
    ImGuiKey key;
    bool down;
  };

  // `wanted`: a text field waits for input.
  void Update(Input& input, ImGuiIO& io, bool wanted);
  void Draw(float scale, ImFont* font, ImFont* prompt_font, engine::controls::Device device);
  // Types one character in each frame while the keyboard is open. A line feed presses Enter.
  void Type(const std::string& text);
  void Build();
  void PressKey(const Key& key, ImGuiIO& io);

  std::vector<std::vector<Key>> rows;
  bool open = false;
  bool shift = false;
  bool symbols = false;
  int row = 0;
  int column = 0;
  std::vector<Pending> pending; // to be released in the next frame
  std::string type_queue;
  bool wait_release = false; // of the press that opened it
};

struct FileFilter {
  std::string name;
  std::vector<std::string> extensions; // in small letters, without the dot; none: every file
};

class FileBrowser {
public:
  enum class Mode : std::int32_t { OpenFile, SaveFile, Folder };

  struct Request {
    Mode mode = Mode::OpenFile;
    std::string title;
    std::vector<FileFilter> filters;
    std::filesystem::path start; // a folder, or a file in it
  };
  struct Entry {
    std::string name;
    bool folder = false;
    std::uint64_t size = 0;
  };
  struct Place {
    std::string label;
    std::filesystem::path path;
  };

  // `Poll` calls `done` with the chosen path, or with an empty one when the player gave up.
  void Open(const Request& wanted, std::function<void(const std::string& path)> done);
  void Draw(float scale, ImFont* title_font, const Input& input, bool prompt_bar);
  void Poll();
  std::vector<Prompt> Prompts() const;
  std::string Where() const;

  // The steps of a browse, for `Draw`.
  std::vector<Place> DefaultPlaces() const;
  void LoadRecent();
  void AddRecent(const std::filesystem::path& chosen);
  bool Matches(const std::string& name) const;
  void Look();
  void Go(const std::filesystem::path& to, const std::string& highlighted);
  void GoUp();
  void NextFilter();
  // Chooses `file_name` in the folder shown, but asks first if there is such a file.
  void Save();
  void Finish(const std::string& chosen);

  Request request;
  std::function<void(const std::string&)> callback;
  std::filesystem::path recent_file; // keeps the recent folders; empty: they aren't kept
  std::filesystem::path folder;      // shown; empty: the places alone
  std::vector<std::filesystem::path> recent;
  std::vector<Entry> entries;
  std::string message; // in place of the entries
  std::string file_name;
  std::string highlight; // the entry that gets the focus
  std::size_t filter_index = 0;
  bool open = false;
  bool just_opened = false;
  bool at_top = false;
  bool want_focus = false;
  int frames = 0;
  bool recent_loaded = false;
  std::vector<Place> places;
  std::string to_replace; // an existing file, until the player has said whether to write over it
  std::string result;
  bool finished = false;
};

} // namespace launcher::pad
