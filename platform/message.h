// Message boxes that leave their text on standard error too, and get by without a window system.
#pragma once

enum PortMessageKind : int {
  kPortMessageProblem = 0,
  kPortMessageWarning = 1,
  kPortMessageNote = 2,
};

extern "C" {

// Without windows, questions get their default answer. Windows are on at the start.
void PortMessage_SetWindows(bool windows);

void PortMessage_Show(int kind, const char* title, const char* text);

// True for the yes button. Blocks until the player has answered.
bool PortMessage_Ask(int kind, const char* title, const char* text, const char* yes, const char* no,
                     bool default_answer);
}
