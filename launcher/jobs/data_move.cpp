// Moves the player's data. Whenever this ends, even in the middle, all of it lies whole in the folder that is in use.
#include "base/files.h"
#include "base/text.h"
#include "launcher/app.h"
#include "launcher/data_folder/data_folder.h"
#include "launcher/sys/job_thread.h"
#include "platform/log_tee.h"
#include "vantor/data_paths.h"

namespace launcher {
namespace {

namespace fs = std::filesystem;

// Stores the result and tells of it, however the work ends.
struct MoveEnd {
  App& app;
  std::string error = "It ended too early. Your data is where it was.";
  bool moved = false;

  ~MoveEnd() {
    {
      const std::lock_guard lock(app.data_mutex);
      app.data_moved = moved;
      app.data_result = error;
    }
    app.data_state = DataState::kFinished;
    app.data_busy = false;
  }
};

bool CopyAndCheck(App& app, const fs::path& copy, std::string& error) {
  const auto tell = [&](std::uint64_t files, std::uint64_t bytes) {
    app.data_done_files = files;
    app.data_done_bytes = bytes;
  };
  if (!datafolder::Copy(app.data_from, copy, app.data_stop, tell, error)) return false;
  app.data_state = DataState::kChecking;
  if (!datafolder::Verify(app.data_from, copy, PortLog_Path(), error)) return false;
  if (app.data_stop) error = "Stopped. Nothing was moved; your data is where it was.";
  return !app.data_stop;
}

// From here on the next start uses the copy.
bool Switch(const App& app, const fs::path& copy, const fs::path& to, std::string& error) {
  std::error_code problem;
  fs::rename(copy, to, problem); // takes the place of an empty folder
  if (problem) {
    error = base::Fmt("Can't make the folder %s (%s)", to.c_str(), problem.message().c_str());
    return false;
  }
  if (!PortUser_SwitchLocation(app.info.name.c_str(), app.data_to_portable, error)) {
    fs::rename(to, copy, problem);
    return false;
  }
  // The choice is kept beside one of the two folders. It must not be lost once the old one is gone.
  for (const fs::path& folder : {app.data_from, to}) datafolder::WriteOut(folder.parent_path());
  return true;
}

bool Move(App& app, std::string& error) {
  const fs::path to = vantor::data::normalized_path(app.data_to);
  if (!datafolder::CanCopy(app.data_from, to, error)) return false;
  // It gets its name when it is whole: half a copy must never look like the player's data.
  fs::path copy = to;
  copy += ".unfinished";
  std::error_code ignored;
  fs::remove_all(copy, ignored); // of a launcher that was ended
  if (CopyAndCheck(app, copy, error) && Switch(app, copy, to, error)) return true;
  fs::remove_all(copy, ignored);
  return false;
}

} // namespace

void App::StartMoveData() {
  if (DataLocked(data_message)) { // something may have begun since the question
    data_message_ok = false;
    return;
  }
  StopWorker();
  StopAndJoin(data_thread, data_stop); // its result was never shown
  data_done_files = data_done_bytes = 0;
  data_state = DataState::kCopying;
  data_busy = true;
  Log("data folder: moving " + data_from.string() + " to " + data_to.string());
  data_thread = StartJob([this] {
    MoveEnd end{.app = *this};
    end.moved = Move(*this, end.error);
  });
}

} // namespace launcher
