#include "platform/message.h"

#include "platform/run_status.h"

#include <SDL3/SDL.h>

#include <atomic>
#include <cstdio>

namespace {

constinit std::atomic<bool> sWindows = true;

// Keeps the run from counting as stuck while the player reads.
class OpenWindow {
public:
  OpenWindow() { PortRunStatus_MessageWindow(true); }
  ~OpenWindow() { PortRunStatus_MessageWindow(false); }
  OpenWindow(const OpenWindow&) = delete;
  OpenWindow& operator=(const OpenWindow&) = delete;
};

const char* Label(int kind) {
  switch (kind) {
  case kPortMessageProblem:
    return "PROBLEM";
  case kPortMessageWarning:
    return "WARNING";
  default:
    return "NOTE";
  }
}

SDL_MessageBoxFlags Look(int kind) {
  switch (kind) {
  case kPortMessageProblem:
    return SDL_MESSAGEBOX_ERROR;
  case kPortMessageWarning:
    return SDL_MESSAGEBOX_WARNING;
  default:
    return SDL_MESSAGEBOX_INFORMATION;
  }
}

void Print(int kind, const char* title, const char* text) {
  std::fprintf(stderr, "\n==== %s: %s ====\n%s\n\n", Label(kind), title, text);
  std::fflush(stderr);
}

} // namespace

void PortMessage_SetWindows(bool windows) { sWindows = windows; }

void PortMessage_Show(int kind, const char* title, const char* text) {
  Print(kind, title, text);
  if (!sWindows) return;
  const OpenWindow window;
  SDL_ShowSimpleMessageBox(Look(kind), title, text, nullptr);
}

bool PortMessage_Ask(int kind, const char* title, const char* text, const char* yes, const char* no,
                     bool default_answer) {
  constexpr int kYes = 1;
  constexpr int kNo = 0;
  Print(kind, title, text);
  const char* why_default = "No message windows";
  if (sWindows) {
    const SDL_MessageBoxButtonData buttons[] = {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, kYes, yes},
                                                {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, kNo, no}};
    const SDL_MessageBoxData box{.flags = Look(kind) | SDL_MESSAGEBOX_BUTTONS_LEFT_TO_RIGHT,
                                 .window = nullptr,
                                 .title = title,
                                 .message = text,
                                 .numbuttons = 2,
                                 .buttons = buttons,
                                 .colorScheme = nullptr};
    int chosen = -1;
    const OpenWindow window;
    if (SDL_ShowMessageBox(&box, &chosen) && (chosen == kYes || chosen == kNo)) {
      std::fprintf(stderr, "(Chosen: \"%s\".)\n", chosen == kYes ? yes : no);
      return chosen == kYes;
    }
    why_default = "Couldn't show the message window";
  }
  std::fprintf(stderr, "(%s: answering \"%s\".)\n", why_default, default_answer ? yes : no);
  return default_answer;
}
