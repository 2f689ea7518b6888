/*
 * Compares whole JSON strings, so the order of the members and the escaping are pinned along with
 * the values.
 */
#include "engine/presence/messages.h"

#include <gtest/gtest.h>

namespace engine::presence {
namespace {

TEST(PresenceMessages, HoldWhatIsSet) {
  EXPECT_EQ(BuildHandshake("12\"3"), R"({"v":1,"client_id":"12\"3"})");
  EXPECT_EQ(BuildClearActivity(42, 7), R"({"cmd":"SET_ACTIVITY","args":{"pid":42},"nonce":"7"})");
  // The newline and the \x01 each come out as a space, and a `large_text` that stands alone leaves
  // no "assets".
  EXPECT_EQ(BuildSetActivity({.state = "a\"\\\n\x01\xC3\xA9", .large_text = "alone"}, 1, 2),
            "{\"cmd\":\"SET_ACTIVITY\",\"args\":{\"pid\":1,\"activity\":{\"state\":\"a\\\"\\\\  "
            "\xC3\xA9\"}},\"nonce\":\"2\"}");
  EXPECT_EQ(BuildSetActivity({.details = "d", .small_image = "s", .start = 5}, 1, 2),
            R"({"cmd":"SET_ACTIVITY","args":{"pid":1,"activity":{"details":"d","timestamps":{"start":5},)"
            R"("assets":{"small_image":"s"}}},"nonce":"2"})");
}

TEST(PresenceMessages, AreCutBetweenCharacters) {
  // The cut falls within the three bytes of the last character before "tail", so that character
  // goes as a whole and 119 bytes stay.
  const std::string text = std::string(119, 'x') + "\xE2\x82\xAC" + "tail";
  const std::string message = BuildSetActivity({.state = text}, 1, 2);
  EXPECT_NE(message.find("\"" + std::string(119, 'x') + "\""), message.npos) << message;
}

} // namespace
} // namespace engine::presence
