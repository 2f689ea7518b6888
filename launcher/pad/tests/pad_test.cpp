// Works text fields and the file browser with a controller alone, in a window that nobody sees.
#include "launcher/pad/pad.h"

#include "launcher/look/display.h"
#include "launcher/look/style.h"
#include "launcher/pad/gamepads.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace launcher::pad {
namespace {

using engine::controls::Device;
using testing::ElementsAre;

class PadTest : public testing::Test {
protected:
  PadTest() {
    display_.emplace("", kScale);
    fonts_ = LoadFonts(kScale);
    ApplyStyle(kScale);
    input_.synthetic = true;
    input_.last_device = Device::kXbox;
  }

  // Does the steps of the launcher's main loop, in its order. Each frame takes as long as any other, however busy the
  // machine is, since a button that is held for long repeats.
  void Frame() {
    constexpr int kMilliseconds = 16;
    now_ += kMilliseconds;
    input_.Update(pads_, true, now_);
    display_->BeginFrame();
    ImGuiIO& io = ImGui::GetIO();
    io.DeltaTime = kMilliseconds / 1000.0F;
    keyboard_.Update(input_, io, io.WantTextInput);
    input_.Feed(io, keyboard_.open, false);
    ImGui::NewFrame();
    DrawWindow();
    browser_.Draw(kScale, fonts_.title, input_, true);
    keyboard_.Draw(kScale, fonts_.body, fonts_.small, input_.last_device);
    ImGui::Render();
    display_->Draw();
    browser_.Poll();
  }

  void Frames(int count) {
    for (int i = 0; i < count; ++i) Frame();
  }

  // Holds each button as long as a hand would.
  void Press(const std::vector<Btn>& buttons) {
    for (const Btn button : buttons) {
      input_.forced_frames[Input::Index(button)] = 6;
      Frames(10);
    }
  }

  void Type(const std::string& text) {
    keyboard_.Type(text);
    Frames(static_cast<int>(text.size()) + 4);
  }

  virtual void DrawWindow() {
    ImGui::Begin("Window");
    ImGui::Button("Button");
    InputText("Field", &text_, 0);
    ImGui::End();
  }

  static constexpr float kScale = 1;
  struct Hints {
    Hints() {
      setenv("SDL_VIDEO_DRIVER", "offscreen", 1);
      setenv("SDL_RENDER_DRIVER", "software", 1);
      SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    }
  } hints_;
  SdlSession session_{"test"};
  std::optional<Display> display_;
  Fonts fonts_;
  std::vector<PadInfo> pads_;
  std::uint64_t now_ = 0;
  Input input_;
  Keyboard keyboard_;
  FileBrowser browser_;
  std::string text_ = "old";
};

TEST_F(PadTest, TypesIntoATextField) {
  Frames(3);
  Press({Btn::Down, Btn::Down});
  EXPECT_FALSE(keyboard_.open);
  Press({Btn::A});
  ASSERT_TRUE(keyboard_.open);
  EXPECT_EQ(keyboard_.row, 1) << "the press that opened the keyboard is not for it";

  Press({Btn::RB, Btn::X, Btn::X, Btn::X, Btn::LT, Btn::A, Btn::A, Btn::RT, Btn::A, Btn::Y});
  Type("Größe 木");
  // The last key of all, reached the short way round, ends the typing. The same press must not begin it again.
  Press({Btn::Left, Btn::Down, Btn::Down, Btn::Down, Btn::A});
  EXPECT_EQ(text_, "Qq! Größe 木");
  EXPECT_FALSE(keyboard_.open);
  Frames(10);
  EXPECT_FALSE(keyboard_.open);

  Press({Btn::A, Btn::A, Btn::B});
  EXPECT_EQ(text_, "Qq! Größe 木") << "given up";
}

TEST_F(PadTest, MovesToTheNearestKeyOfAnotherRow) {
  keyboard_.Build();
  keyboard_.open = true;
  struct Move {
    int row, column;
    Btn button;
    int to_row, to_column;
  };
  for (const Move& move : {Move{2, 4, Btn::Down, 3, 4}, Move{3, 0, Btn::Down, 4, 0}, Move{3, 1, Btn::Down, 4, 0},
                           Move{4, 2, Btn::Up, 3, 4}, Move{0, 9, Btn::Up, 4, 6}, Move{0, 0, Btn::Left, 0, 9}}) {
    keyboard_.row = move.row;
    keyboard_.column = move.column;
    Input input;
    input.fired[Input::Index(move.button)] = true;
    keyboard_.Update(input, ImGui::GetIO(), true);
    EXPECT_EQ(keyboard_.row, move.to_row) << move.row << ", " << move.column;
    EXPECT_EQ(keyboard_.column, move.to_column) << move.row << ", " << move.column;
  }
}

class ChildWindowTest : public PadTest {
  void DrawWindow() override {
    ImGui::Begin("Window");
    for (const ImGuiWindowFlags flags : {0, int{ImGuiWindowFlags_NavFlattened}}) {
      ImGui::BeginChild(flags == 0 ? "closed" : "flattened", {100, 50}, 0, flags);
      ImGui::Button("Button");
      ImGui::EndChild();
    }
    WarnAboutChildWindows();
    ImGui::End();
  }
};

TEST_F(ChildWindowTest, IsNamedOnceWhenAControllerCannotReachIt) {
  testing::internal::CaptureStderr();
  Frames(5);
  const std::string log = testing::internal::GetCapturedStderr();
  EXPECT_EQ(std::ranges::count(log, '\n'), 1) << log;
  EXPECT_THAT(log, testing::HasSubstr("pad: child window \"Window/closed_"));
}

class BrowserTest : public PadTest {
protected:
  BrowserTest() {
    setenv("HOME", folder_.path().c_str(), 1);
    for (const char* file : {"discs/zeta/a.iso", "discs/Alpha/b.iso", "discs/readme.TXT", "discs/a.txt", "discs/B.txt",
                             "discs/.hidden.txt", "discs/archive", "discs/game.iso"}) {
      folder_.Write(file, std::string("content"));
    }
    browser_.recent_file = folder_ / "settings/recent.txt";
  }
  ~BrowserTest() override { setenv("HOME", home_.c_str(), 1); }

  void Open(FileBrowser::Mode mode, const std::filesystem::path& start) {
    browser_.Open({.mode = mode, .title = "", .filters = filters_, .start = start},
                  [this](const std::string& path) { results_.push_back(path); });
    Frames(4);
  }

  std::vector<std::string> Listed() const {
    std::vector<std::string> names;
    for (const FileBrowser::Entry& entry : browser_.entries) names.push_back(entry.name);
    return names;
  }

  void DrawWindow() override {}

  std::string home_ = getenv("HOME");
  testkit::ScratchFolder folder_;
  std::vector<FileFilter> filters_ = {{"Texts", {"txt"}}, {"Everything", {}}};
  std::vector<std::string> results_;
};

TEST_F(BrowserTest, FindsAFileOfAnotherKindInAnotherFolder) {
  Open(FileBrowser::Mode::OpenFile, folder_ / "discs/zeta/gone/missing.iso");
  EXPECT_EQ(browser_.Where(), folder_ / "discs/zeta");
  EXPECT_THAT(Listed(), ElementsAre());
  Press({Btn::B});
  EXPECT_THAT(Listed(), ElementsAre("Alpha", "zeta", "a.txt", "B.txt", "readme.TXT"));
  Press({Btn::Y});
  EXPECT_THAT(Listed(), ElementsAre("Alpha", "zeta", "a.txt", "archive", "B.txt", "game.iso", "readme.TXT"));
  Press({Btn::A, Btn::A});
  EXPECT_THAT(results_, ElementsAre(folder_ / "discs/Alpha/b.iso"));
  EXPECT_EQ(folder_.Files()["settings/recent.txt"], (folder_ / "discs/Alpha").string() + "\n");
}

TEST_F(BrowserTest, LeadsToTheSideToThePlacesAndDownToTheButtons) {
  for (const char* place : {"Desktop", "Documents", "Downloads"}) std::filesystem::create_directory(folder_ / place);
  filters_.clear();
  Open(FileBrowser::Mode::OpenFile, folder_ / "discs/Alpha");
  Press({Btn::Left, Btn::Down, Btn::Right, Btn::Down, Btn::A});
  EXPECT_THAT(results_, ElementsAre("")) << "the button below the only file gives up";
  Open(FileBrowser::Mode::OpenFile, folder_ / "discs/Alpha");
  Press({Btn::Left, Btn::A});
  EXPECT_EQ(browser_.Where(), folder_ / "Desktop") << "the place that had the focus before";
}

TEST_F(BrowserTest, StaysAtTheTopAndGivesUpWithoutAFile) {
  Open(FileBrowser::Mode::Folder, "/usr");
  Press({Btn::B});
  EXPECT_EQ(browser_.Where(), "/");
  Press({Btn::B});
  EXPECT_TRUE(browser_.open);
  Press({Btn::X});
  Open(FileBrowser::Mode::Folder, folder_ / "discs");
  Press({Btn::Start});
  EXPECT_THAT(results_, ElementsAre("", folder_ / "discs"));
}

TEST_F(BrowserTest, SavesUnderANameThatWasTypedAndAsksBeforeItReplacesAFile) {
  const std::vector<Btn> to_name_field(5, Btn::Down); // past two folders and three files
  Open(FileBrowser::Mode::SaveFile, folder_ / "discs/a.txt");
  Press(to_name_field);
  Press({Btn::Down, Btn::Right, Btn::A, Btn::A});
  EXPECT_TRUE(browser_.open) << "the question's first answer changes nothing";
  Press({Btn::A, Btn::Left, Btn::A});
  Open(FileBrowser::Mode::SaveFile, folder_ / "discs/a.txt");
  Press(to_name_field);
  Press({Btn::A});
  Type("Größe 木");
  Press({Btn::Start, Btn::Down, Btn::Right, Btn::A});
  EXPECT_THAT(results_, ElementsAre(folder_ / "discs/a.txt", folder_ / "discs/Größe 木"));
}

} // namespace
} // namespace launcher::pad
