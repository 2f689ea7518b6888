// Runs a converter, follows what it says, and judges how it ended.
#include "launcher/extra/converter_output.h"
#include "launcher/extra/extra.h"
#include "launcher/extra/extra_status.h"
#include "launcher/sys/sys.h"
#include "platform/claim/folder_claim.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <thread>

namespace launcher::extra {
namespace {

namespace fs = std::filesystem;

// Also the pause between two tries at clearing up: 25 tries of 80 ms make about 2 seconds.
constexpr std::int32_t kPollTime = 80; // milliseconds
constexpr int kMostTries = 25;
constexpr int kWrongDiscExit = 2;
constexpr std::size_t kLongestLine = 1 << 16;

// Follows what a program says, line by line. A line counts once it has ended.
class SpokenLines {
public:
  explicit SpokenLines(sys::Process* program) : program_(program) {}

  // Reads until there is no more output for now. The start of a line whose end hasn't come yet
  // waits in `unfinished_` for the next call.
  void ReadOn(const std::function<void(std::string_view line)>& take) {
    for (std::string piece; !(piece = sys::ReadOutput(program_)).empty();) {
      unfinished_ += piece;
      TakeLines(take);
    }
  }

private:
  void TakeLines(const std::function<void(std::string_view line)>& take) {
    std::size_t start = 0;
    for (std::size_t end; (end = unfinished_.find('\n', start)) != unfinished_.npos; start = end + 1) {
      // The view points into `unfinished_` and dies with the erase below, so `take` must copy what
      // it wants to keep.
      take(std::string_view(unfinished_).substr(start, end - start));
    }
    unfinished_.erase(0, start);
    // What is left here has no line end. Without a limit, a program that writes on without one
    // would fill the memory.
    if (unfinished_.size() > kLongestLine) unfinished_.clear();
  }

  sys::Process* program_;
  std::string unfinished_;
};

// Moves the text out of `line`, so the caller must have read what it needs from it before. The
// caller also holds the lock on the snapshot.
void Apply(Line& line, MakeJob::Snapshot& run) {
  switch (line.kind) {
  case Line::kProgress:
    run.step = line.number1;
    run.steps = line.number2;
    run.text = std::move(line.text);
    break;
  case Line::kStage:
    run.stage = std::move(line.text);
    run.stage_from = line.number1;
    run.stage_to = line.number2;
    // The steps and the text belonged to the stage before. Left in place, they would show the new
    // stage as already partly done.
    run.step = run.steps = 0;
    run.text.clear();
    break;
  case Line::kDone:
    run.made = line.made;
    run.not_made = line.not_made;
    run.bytes = line.bytes;
    break;
  // The reason for a failure is gathered in Run and reaches the snapshot by way of Judge.
  case Line::kError:
  case Line::kNone:
    break;
  }
}

// Clears up after a run, and gives what the player should know of it. Programs that the converter has started may
// outlive it for a moment, and nothing is removed under a run that goes on.
std::vector<Text> ClearUpAfter(const MakeRequest& request, const std::vector<fs::path>& work_names) {
  for (int tries = 0; tries < kMostTries; ++tries) {
    // The leftovers go first: false means that some folder is still claimed, and then the work
    // names aren't touched either.
    if (RemoveLeftovers(request.folders)) return WorkToTrash(work_names);
    std::this_thread::sleep_for(std::chrono::milliseconds(kPollTime));
  }
  // Somebody still works there after all the tries. The next start clears the leftovers.
  return {};
}

// A folder that is replaced gets another time. One that isn't there has the earliest.
std::vector<fs::file_time_type> OutputTimes(const MakeRequest& request) {
  std::vector<fs::file_time_type> times;
  for (const fs::path& folder : request.folders) {
    std::error_code missing;
    times.push_back(fs::last_write_time(folder, missing));
  }
  return times;
}

// A converter puts its folders in place one after the other, and may be stopped between two of them.
Text StoppedText(const MakeRequest& request, const std::vector<fs::file_time_type>& times_at_start) {
  // Asked before the times are compared, because work that can go on matters more to the player
  // than which folders are already in place.
  if (std::ranges::any_of(request.folders, HasUnfinishedWork)) {
    return Text("Stopped. What is made so far is kept: start it again with the same dump and it continues where it "
                "stopped.");
  }
  return OutputTimes(request) == times_at_start
             ? Text("Stopped. Nothing was changed.")
             : Text("Stopped. Some of the new files are already in place: start it again to make them all.");
}

// Judges how a run has ended. `reason` is what the converter itself gave.
JobEnd<> Judge(int exit_code, bool said_done, const std::string& reason) {
  // It takes both: exit code 0 without a "done" line is a failure, and so is "done" followed by
  // exit code 2. After that the converter's own words go before the general sentences.
  if (exit_code == 0 && said_done) return JobDone{};
  if (!reason.empty()) return JobFailed{reason};
  if (exit_code == kWrongDiscExit) return JobFailed{Text("One of the discs is not the one the converter needs.")};
  return JobFailed{exit_code == 0 ? Text("The converter stopped without saying it was done.")
                                  : Text("The converter stopped without saying why (exit code %d).", exit_code)};
}

} // namespace

bool MakeJob::Start(const MakeRequest& request, Text& error) {
  // Must come first: everything below touches folders and members that a run in progress is using.
  if (running()) {
    error = Text("It is already running.");
    return false;
  }
  std::error_code ignored; // the converter tells what it can't write
  // `folders` must hold at least one folder, since front() of an empty vector is undefined.
  fs::create_directories(request.folders.front().parent_path(), ignored);
  // The job's closure shares the claims, so the work names stay held after this function returns
  // and until the clearing up is over.
  const auto claims = std::make_shared<port_claim::FolderClaims>();
  if (!ClaimWork(*claims, request.folders) || !RemoveLeftovers(request.folders)) {
    error = InUseText();
    return false;
  }
  // Noted after the claims are taken and before the converter starts. What stands under a ".tmp"
  // name by now isn't from this run and is left out of the clearing up.
  const std::vector<fs::path> work_names = FreeWorkNames(request.folders);
  const std::vector<fs::file_time_type> times_at_start = OutputTimes(request);

  std::string reason;
  sys::Process* const converter =
      sys::StartProgram({.program = request.program.string(),
                         .arguments = request.arguments,
                         .folder = request.program.parent_path().string(),
                         .hidden = true,
                         .custom_environment = true,
                         .set_variables = {"ZORV_DATA_FOLDER=" + request.data_folder.string()},
                         .keep_output = true,
                         .new_process_group = true,
                         .ends_with_launcher = true},
                        reason);
  if (converter == nullptr) {
    error = Text("The converter couldn't be started (%s, %s).", request.program, reason);
    return false;
  }
  // Both are reset before the job starts, so that nothing of the last run shows and the job can't
  // have written to them yet.
  wrong_disc_ = false;
  snapshot_ = {.phase = kRunning};
  job_.Start([this, converter, request, claims, work_names, times_at_start](const StopFlag& stop) -> JobEnd<> {
    JobEnd<> end = Run(converter, stop);
    // After a success nothing is cleared, not even a ".tmp" folder that the converter left.
    if (std::holds_alternative<JobDone>(end)) return end;
    std::vector<Text> told = ClearUpAfter(request, work_names);
    JobFailed* const failure = std::get_if<JobFailed>(&end);
    // The verdict comes first, then a sentence for each work name that went to the trash or had to
    // stay.
    told.insert(told.begin(), failure ? failure->sentence : StoppedText(request, times_at_start));
    Text message = Text::Joined(std::move(told), " ");
    if (failure) return JobFailed{std::move(message)};
    // A stopped job has no sentence of its own to carry. The message goes straight into the
    // snapshot, and Poll then changes just the phase.
    const std::lock_guard lock(mutex_);
    snapshot_.message = std::move(message);
    return end;
  });
  return true;
}

JobEnd<> MakeJob::Run(sys::Process* converter, const StopFlag& stop) {
  // Runs on each way out of this function, whether the converter has ended or was stopped.
  const AtEnd clean_up([&] {
    sys::Stop(converter);
    sys::Close(converter);
  });
  SpokenLines output(converter);
  bool said_done = false;
  std::string reason;
  const auto read_on = [&] {
    output.ReadOn([&](std::string_view text) {
      Line line = ParseLine(text);
      // "done" sticks once it was said, while each "error" line replaces the reason before it. A
      // bare "error" thus empties the reason, and Judge falls back on the exit code.
      said_done |= line.kind == Line::kDone;
      if (line.kind == Line::kError) reason = line.message;
      const std::lock_guard lock(mutex_);
      Apply(line, snapshot_);
    });
  };
  while (!stop && !sys::Ended(converter, kPollTime)) read_on();
  if (!sys::Ended(converter, 0)) return JobStopped{}; // a converter that ended before it was stopped has done its work
  // Fetches what was written between the last look and the end. The "done" line is often among it.
  read_on();
  // Kept apart from the sentence, because a converter that gives its own reason with exit code 2
  // must still end as kWrongDisc in Poll.
  wrong_disc_ = sys::ExitCode(converter) == kWrongDiscExit;
  return Judge(sys::ExitCode(converter), said_done, reason);
}

bool MakeJob::Poll() {
  return job_.Take([this](JobDone) { End(kDone, {}); },
                   [this](const Text& sentence) { End(wrong_disc_ ? kWrongDisc : kFailed, sentence); },
                   [this] { snapshot_.phase = kCancelled; });
}

void MakeJob::End(Phase phase, const Text& message) {
  snapshot_.phase = phase;
  snapshot_.message = message;
}

MakeJob::Snapshot MakeJob::Get() const {
  // The copy is made under the lock that the job takes for each line, so step, steps and text come
  // from the same line.
  const std::lock_guard lock(mutex_);
  return snapshot_;
}

} // namespace launcher::extra
