#include "engine/presence/client.h"

#include "testkit/chat_app.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::presence {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testkit::ChatApp;

// Only a limit for messages that should come; a passing test goes on as soon as they do.
constexpr std::chrono::milliseconds kSoon = 5s;
constexpr const char* kReady = R"({"evt":"READY"})";
constexpr const char* kAnswer = R"({"cmd":"SET_ACTIVITY"})";

class PresenceClient : public testing::Test {
protected:
  void Start(std::chrono::milliseconds min_send_interval = 0ms) {
    // The other settings keep their defaults: after ten failures in a row the client waits 300
    // seconds, so a test must not leave the app away for long.
    client_.Start({.client_id = "77",
                   .test_endpoint = socket_,
                   .min_send_interval = min_send_interval,
                   .retry = 100ms,
                   .io_timeout = 500ms});
  }

  // Gives what the next message says, "" for none.
  std::string Next(std::chrono::milliseconds wait = kSoon) {
    // An empty text and no message at all look the same to the caller.
    const auto message = app_->Receive(wait);
    return message ? message->text : "";
  }

  void Welcome() {
    ASSERT_TRUE(app_->Accept(kSoon));
    EXPECT_EQ(Next(), R"({"v":1,"client_id":"77"})");
    app_->Send(ChatApp::kFrame, kReady);
  }

  testkit::ScratchFolder scratch_;
  std::string socket_ = scratch_ / "app";
  std::optional<ChatApp> app_{std::in_place, socket_};
  // Declared last and so destroyed first: the client stops while the app and the folder still
  // exist.
  Client client_;
};

TEST_F(PresenceClient, ShowsTheStatusAndClearsItAtTheEnd) {
  // There is no worker yet, so this is lost, and the first message below has nonce 1.
  client_.Set({.state = "nobody hears this"});
  Start();
  client_.Set({.state = "in the launcher"});
  Welcome();
  EXPECT_THAT(Next(), HasSubstr(R"("activity":{"state":"in the launcher"}},"nonce":"1"})"));
  // The ping arrives while the client waits for its answer, and must be returned without ending
  // that wait.
  app_->Send(ChatApp::kPing, "are you there?");
  app_->Send(ChatApp::kFrame, kAnswer);
  const auto pong = app_->Receive(kSoon);
  ASSERT_TRUE(pong);
  EXPECT_EQ(pong->opcode, ChatApp::kPong);
  EXPECT_EQ(pong->text, "are you there?");
  EXPECT_TRUE(client_.Connected());

  // An equal activity is not due, even with an interval of 0.
  client_.Set({.state = "in the launcher"});
  EXPECT_EQ(Next(500ms), "");
  client_.Stop();
  EXPECT_FALSE(client_.Running());
  // The clearing takes the next nonce, which shows that nothing was sent in between.
  EXPECT_THAT(Next(), testing::EndsWith(R"(},"nonce":"2"})"));
}

TEST_F(PresenceClient, SurvivesRestartsOfTheApp) {
  app_.reset();
  Start();
  client_.Set({.state = "s"});
  for (int i = 0; i < 2; ++i) {
    app_.emplace(socket_);
    Welcome();
    // The wish was set once, yet each new connection has to get it.
    EXPECT_THAT(Next(), HasSubstr(R"("state":"s")"));
    app_->Send(ChatApp::kFrame, kAnswer);
    app_.reset();
  }
  // An app that talks nonsense is left alone for a while.
  app_.emplace(socket_);
  Welcome();
  EXPECT_THAT(Next(), HasSubstr(R"("state":"s")"));
  // One byte more than a frame may hold, so the client gives up the connection.
  app_->Send(ChatApp::kFrame, std::string(65537, 'x'));
  EXPECT_EQ(Next(), "");
  EXPECT_FALSE(app_->connected());
}

TEST_F(PresenceClient, SendsTheLastOfQuickChanges) {
  Start(1s);
  Welcome();
  client_.Set({.state = "a"});
  client_.Clear();
  // Nothing has been shown on this connection, so the clearing isn't due either.
  EXPECT_EQ(Next(300ms), "");
  client_.Set({.state = "b"});
  EXPECT_THAT(Next(), HasSubstr(R"("state":"b")"));
  app_->Send(ChatApp::kFrame, kAnswer);
  // The message with "b" has started the interval of one second, so "c" waits and is then replaced
  // by "d" without ever being sent.
  client_.Set({.state = "c"});
  EXPECT_EQ(Next(500ms), "");
  client_.Set({.state = "d"});
  EXPECT_THAT(Next(), HasSubstr(R"("state":"d")"));
}

} // namespace
} // namespace engine::presence
