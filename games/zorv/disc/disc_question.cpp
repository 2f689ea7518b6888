// Asks the player about a disc before the game starts, in message boxes.
#include "base/text.h"
#include "games/zorv/disc/disc_verdict.h"
#include "games/zorv/disc/texts.h"
#include "platform/message.h"

#include <chrono>
#include <cstdio>

namespace {

using zorv::disc::Tr;
using Clock = std::chrono::steady_clock;

constexpr char kTitle[] = "Vorling ZORV";
// Looked at only when ShowProgress is called, so the check can run on until the next call.
constexpr std::chrono::minutes kPatience{2}; // how long a player waits for the game

// Shared by PortZORV_CheckDisc and ShowProgress through the context pointer. The clock starts when
// the object is made, right before the disc is judged.
struct HashProgress {
  Clock::time_point start = Clock::now();
  // Below zero until the first call of ShowProgress, which prints the heading then.
  // PortZORV_CheckDisc uses it to tell whether a line of progress needs ending.
  int percentage = -1; // the one shown last
  bool timed_out = false;
};

// Returning false asks for the check to stop.
bool ShowProgress(std::uint64_t done, std::uint64_t total, void* context) {
  HashProgress& progress = *static_cast<HashProgress*>(context);
  // Rounds down, so 2 of 3 shows 66%. A total of zero shows 0% instead of dividing by it.
  const int percentage = total == 0 ? 0 : static_cast<int>(done * 100 / total);
  if (percentage != progress.percentage) {
    if (progress.percentage < 0) {
      std::fputs("Checking your disc image (this is only done the first time it's used)...\n", stderr);
    }
    // The carriage return writes each percentage over the last one, so no line feed comes until
    // the check is over.
    std::fprintf(stderr, "\r  %3d%%", percentage);
    std::fflush(stderr);
    progress.percentage = percentage;
  }
  progress.timed_out = Clock::now() - progress.start > kPatience;
  return !progress.timed_out;
}

} // namespace

// Returns whether the game should start. Only an absent path, an unusable disc or the player's own
// choice to quit prevents it; a check that ran out of time doesn't.
bool PortZORV_CheckDisc(const char* path) {
  if (path == nullptr || *path == '\0') {
    PortMessage_Show(kPortMessageNote, kTitle,
                     Tr("To play, the game needs your own copy of the Vorling ZORV: Tide of Embers disc (USA version), "
                        "saved as a disc image file (for example .iso or .rvz).\n\nHow to start it:\n  - Open the "
                        "launcher and choose the file in the window that opens, or\n  - In a terminal:  zorv "
                        "\"/home/you/Games/Vorling ZORV.iso\"\n\nThe game remembers a disc image that worked, so this "
                        "is needed once."));
    return false;
  }
  HashProgress progress;
  PortZORV_DiscVerdict verdict;
  PortZORV_JudgeDisc(path, ShowProgress, &progress, &verdict);
  if (progress.percentage >= 0) std::fputc('\n', stderr);

  if (verdict.type == kPortDiscUnusable) {
    PortMessage_Show(kPortMessageProblem, kTitle, verdict.message);
    return false;
  }
  if (verdict.type == kPortDiscDoubtful) {
    return PortMessage_Ask(kPortMessageWarning, kTitle, verdict.message, Tr("Start anyway"), Tr("Quit"), true);
  }
  // Both are needed: timed_out says only that the last progress call came late, and check_stopped
  // is the verdict's word that the check didn't finish.
  if (verdict.check_stopped && progress.timed_out) {
    std::fprintf(stderr,
                 "[disc check] Reading the disc image took longer than %d minutes, so the check was stopped and the "
                 "game starts without it. It will be tried again next time.\n",
                 static_cast<int>(kPatience.count()));
  } else {
    std::fprintf(stderr, "[disc check] %s\n", verdict.message);
  }
  return true;
}

// Only tells the player; ending the game is left to the caller. Null details leave the place after
// "Details:" empty, since %s needs a string.
void PortZORV_DiscUnusable(const char* details) {
  const std::string text =
      base::Fmt(Tr("The game couldn't start with this disc image after all.\n\nMost likely the game's main program on "
                   "it isn't the one from the original USA disc, which this version of the game needs. That happens "
                   "with ROM hacks and fan translations that change the program: please use an unchanged copy of your "
                   "Vorling ZORV disc.\n\n(Details: %s)"),
                details != nullptr ? details : "");
  PortMessage_Show(kPortMessageProblem, kTitle, text.c_str());
}
