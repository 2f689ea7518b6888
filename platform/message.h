// Shows message boxes. Their text goes to standard error too, so they get by without a window system.
#pragma once

enum PortMessageKind : int {
  kPortMessageProblem = 0,
  kPortMessageWarning = 1,
  kPortMessageNote = 2,
};

extern "C" {

// Turns message windows on or off. Without them, questions get their default answer. They are on at the start.
void PortMessage_SetWindows(bool windows);

void PortMessage_Show(int kind, const char* title, const char* text);

// Waits for the player's answer, and returns true for the yes button.
bool PortMessage_Ask(int kind, const char* title, const char* text, const char* yes, const char* no,
                     bool default_answer);
}
