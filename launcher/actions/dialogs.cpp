// Lets the player choose files and folders.
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

using Mode = pad::FileBrowser::Mode;

// An open dialog of the system. The answer may come on another thread, and after the launcher's end.
struct SystemDialog {
  SystemDialog(App& launcher, const pad::FileBrowser::Request& wanted, std::function<void(const std::string&)> then)
      : app(launcher), answers(launcher.dialog_answers), request(wanted), done(std::move(then)),
        start(wanted.start.string()) {
    for (const pad::FileFilter& filter : request.filters) {
      std::string pattern;
      for (const std::string& extension : filter.extensions) pattern += (pattern.empty() ? "" : ";") + extension;
      patterns.push_back(pattern.empty() ? "*" : pattern);
    }
    for (std::size_t i = 0; i < patterns.size(); ++i) {
      filters.push_back({request.filters[i].name.c_str(), patterns[i].c_str()});
    }
  }

  App& app; // only for what waits in `answers`: nobody else knows whether it still is there
  std::shared_ptr<App::DialogAnswers> answers;
  pad::FileBrowser::Request request;
  std::function<void(const std::string&)> done;
  std::string start;
  std::vector<std::string> patterns;
  std::vector<SDL_DialogFileFilter> filters;
};

void OpenBrowser(ControllerState& controllers, const pad::FileBrowser::Request& request,
                 std::function<void(const std::string&)> done) {
  Log("file browser: " + request.title + (request.start.empty() ? "" : " from " + request.start.string()));
  controllers.browser.Open(request, [done = std::move(done)](const std::string& path) {
    if (!path.empty()) done(path);
  });
}

void SDLCALL TakeAnswer(void* user, const char* const* files, int /*filter*/) {
  const std::unique_ptr<SystemDialog> dialog(static_cast<SystemDialog*>(user));
  const bool failed = files == nullptr;
  if (!failed && (*files == nullptr || **files == '\0')) return; // the player gave up
  const std::lock_guard lock(dialog->answers->mutex);
  if (failed) {
    dialog->answers->waiting.push_back(
        [&app = dialog->app, request = dialog->request, done = dialog->done] { OpenBrowser(app, request, done); });
  } else {
    dialog->answers->waiting.push_back([path = std::string(*files), done = dialog->done] { done(path); });
  }
}

} // namespace

void App::BrowseFor(const pad::FileBrowser::Request& request, std::function<void(const std::string&)> done) {
  pad::FileBrowser::Request titled = request;
  if (titled.title.empty())
    titled.title = engine::i18n::Tr(titled.mode == Mode::SaveFile ? "Save as" : "Choose a file");
  if (controller_mode) return OpenBrowser(*this, titled, std::move(done));

  SystemDialog* const dialog = new SystemDialog(*this, titled, std::move(done)); // `TakeAnswer` deletes it
  const char* const start = dialog->start.empty() ? nullptr : dialog->start.c_str();
  const int count = static_cast<int>(dialog->filters.size());
  switch (titled.mode) {
  case Mode::OpenFile:
    return SDL_ShowOpenFileDialog(TakeAnswer, dialog, window, dialog->filters.data(), count, start, false);
  case Mode::SaveFile:
    return SDL_ShowSaveFileDialog(TakeAnswer, dialog, window, dialog->filters.data(), count, start);
  case Mode::Folder:
    return SDL_ShowOpenFolderDialog(TakeAnswer, dialog, window, start, false);
  }
}

void SystemState::TakeDialogAnswers() {
  std::vector<std::function<void()>> waiting;
  {
    const std::lock_guard lock(dialog_answers->mutex);
    waiting.swap(dialog_answers->waiting);
  }
  for (const std::function<void()>& answer : waiting) answer();
}

} // namespace launcher
