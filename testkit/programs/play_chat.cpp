// Plays the chat app for scenes: play_chat SOCKET LOG. Every message that it gets becomes a line of the log.
#include "testkit/chat_app.h"

#include <cstdio>
#include <fstream>

int main(int count, char** arguments) {
  using testkit::ChatApp;
  constexpr std::chrono::milliseconds kPatience{60'000};
  if (count != 3) return std::fputs("usage: play_chat SOCKET LOG\n", stderr), 2;

  ChatApp app(arguments[1]);
  std::ofstream log(arguments[2], std::ios::app);
  while (app.Accept(kPatience)) {
    while (const auto message = app.Receive(kPatience)) {
      log << message->text << std::endl;
      if (message->opcode == ChatApp::kHandshake) {
        app.Send(ChatApp::kFrame, R"({"cmd":"DISPATCH","evt":"READY"})");
      } else {
        app.Send(ChatApp::kFrame, R"({"cmd":"SET_ACTIVITY"})");
      }
    }
  }
  return 0;
}
