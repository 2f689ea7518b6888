/*
 * Passes JSON texts to CheckDataFile and looks at its two results: the findings in the report and
 * the DataSummary of what the data would change. The longer Check fills a summary that the caller
 * keeps, so several texts can add to it; the shorter one drops it for tests about faults alone.
 * The path is always "d", which makes an expected place look like "data-text d:1".
 */
#include "engine/modcheck/internal.h"
#include "engine/modcheck/tests/findings.h"

#include <gmock/gmock.h>

namespace engine::modcheck {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

Report Check(const std::string& text, DataSummary& summary) {
  // Stands in for the game's own text check: it refuses a text with a brace in it. The return
  // value decides, since the error is filled in either way.
  const GameRules rules = {.check_text = [](const std::string& message, std::string& error) {
    error = "no such code";
    return message.find('{') == std::string::npos;
  }};
  Report report;
  CheckDataFile(&rules, report, "d", text, summary);
  return report;
}

Report Check(const std::string& text) {
  DataSummary summary;
  return Check(text, summary);
}

TEST(DataCheck, SumsUpWhatTheFilesDo) {
  DataSummary summary;
  // The empty key and the one that starts with an underscore are passed over, whatever their
  // values are.
  EXPECT_THAT(Places(Check(R"({"format": 1, "_remark": 5, "": 5})", summary)), IsEmpty());
  EXPECT_FALSE(summary.changes_tables || summary.adds_rows || summary.changes_text || summary.adds_story);
  // Uses the summary of the first call again. A null inside a list passes here, while a bare null
  // as a value is a fault in the next test.
  EXPECT_THAT(Places(Check(R"({"moves": {"#1": {"pp": [5, null, "x"], "on": true}}, "text": {"0x1F": "Hi"},
                               "add": {"vorling": {"Moss": {"copy": 1, "text": {"name": "MOSS"}}}, "flags": {}}})",
                           summary)),
              IsEmpty());
  EXPECT_TRUE(summary.changes_tables && summary.adds_rows && summary.changes_text && summary.adds_story);
  // Sorted by name, and "flags" counts although no row is added to it.
  EXPECT_THAT(summary.added_tables, ElementsAre("flags", "vorling"));
}

TEST(DataCheck, TellsEveryFaultWithItsLine) {
  const std::pair<std::string, std::string> cases[] = {
      {"", "data-json d:1"},
      {"[]", "data-shape d:1"},
      {R"({"format": "1"})", "data-format d:1"},
      {R"({"text": 1})", "data-text d:1"},
      {"{\"text\": {\n\"#12a\": \"x\"}}", "data-text-key d:2"},
      {R"({"text": {"#": "x"}})", "data-text-key d:1"},
      {R"({"text": {"#1": 5}})", "data-text d:1"},
      {R"({"text": {"#1": "{zz}"}})", "data-text d:1"},
      {R"({"text": {"#1": ")" + std::string(4001, '{') + "\"}}", "data-text-long d:1"},
      {R"({"moves": 1})", "data-table d:1"},
      {R"({"moves": {"#1": 1}})", "data-entry d:1"},
      {R"({"moves": {"#1": {"pp": 4294967296}}})", "data-number d:1"},
      {R"({"moves": {"#1": {"pp": [[1]]}}})", "data-value d:1"},
      {R"({"moves": {"#1": {"pp": null}}})", "data-value d:1"},
      {R"({"add": {"vorling": 5}})", "data-add d:1"},
      {"{\"add\": {\"vorling\": {\"A\": {\n\"copy\":\ntrue}}}}", "data-add d:3"},
      {R"({"add": {"vorling": {"A": {"text": "x"}}}})", "data-add d:1"},
  };
  for (const auto& [text, place] : cases) EXPECT_THAT(Places(Check(text)), ElementsAre(place)) << text;
  // The number is shown as it was read and not squeezed into an integer first, where 1e20 has no
  // room.
  EXPECT_THAT(TextOf(Check(R"({"moves": {"#1": {"pp": 1e20}}})"), "data-number"),
              HasSubstr("\"pp\" of \"#1\" is 1e+20: "));
  EXPECT_THAT(TextOf(Check(R"({"moves": {"#1": {"pp": -1}}})"), "data-number"), HasSubstr(" is -1: "));
}

} // namespace
} // namespace engine::modcheck
