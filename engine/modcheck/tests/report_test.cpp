/*
 * Fills Report objects by hand and checks the text, the exit code and the counts they give. Note,
 * Warn and Problem add findings to the checks, Unsafe adds them to the safety section, and Format
 * puts both in order and sums them up. The last test shows that the report bounds what it keeps
 * while its totals stay exact.
 */
#include "engine/modcheck/report.h"

#include <gmock/gmock.h>

namespace engine::modcheck {
namespace {

using testing::HasSubstr;
using testing::Not;

TEST(Report, SaysWhatWasAndWasNotChecked) {
  Report report;
  report.folder = "mods/good";
  // Compares the whole text, so each section of an empty report is fixed here, with the hint that
  // appears when no disc was used.
  EXPECT_EQ(report.Format(), "Mod check: mods/good\n"
                             "\nSAFETY\n"
                             "  Nothing dangerous found. This lowers the risk; it cannot prove a mod is harmless. Only "
                             "install mods from people you trust.\n"
                             "\nCHECKS\n"
                             "  Nothing wrong found.\n"
                             "  (Without a disc, table and field names and number ranges are not checked.)\n"
                             "\n0 problem(s), 0 warning(s), 0 note(s): OK\n");
}

TEST(Report, ListsTheWorstFirstAndThenByPlace) {
  Report report;
  report.has_manifest = true;
  report.manifest = {.id = "demo.good", .name = "Good", .version = "1.0", .game = {"zorv"}};
  report.games = {{.code = "zorv", .folders = {"ZORV", "GQVE01"}}};
  report.permissions = {{"scripts", "Runs scripts"}};
  // Added out of order on purpose. Problems must come before warnings, then paths are sorted with
  // the empty one first, then lines as numbers: 7 before 20, which would be the other way round as
  // text.
  report.Warn("w", "a.json", 1, "odd");
  report.Problem("p", "b.json", 9, "wrong");
  report.Problem("p", "a.json", 20, "wrong");
  report.Problem("p", "a.json", 7, "wrong");
  report.Problem("p", "", -1, "wrong");
  report.Unsafe(Severity::note, "n", "x", 0, "look");
  // Takes away the hint about the missing disc, so the findings follow the heading CHECKS and the
  // totals follow the findings.
  report.loader_ran = true;

  const std::string text = report.Format();
  EXPECT_THAT(text, HasSubstr("  Good (demo.good 1.0)  [ZORV]\n"));
  EXPECT_THAT(text, HasSubstr("    zorv: own parts in games/ZORV, games/GQVE01\n"));
  EXPECT_THAT(text, HasSubstr("\nSAFETY\n  note     x: look [n]\n\nWHAT THIS MOD CAN DO\n  - Runs scripts\n"));
  EXPECT_THAT(text, HasSubstr("\nCHECKS\n"
                              "  PROBLEM  (the mod): wrong [p]\n"
                              "  PROBLEM  a.json line 7: wrong [p]\n"
                              "  PROBLEM  a.json line 20: wrong [p]\n"
                              "  PROBLEM  b.json line 9: wrong [p]\n"
                              "  warning  a.json line 1: odd [w]\n"
                              "\n4 problem(s), 1 warning(s), 1 note(s): NOT OK\n"));
}

TEST(Report, GivesTheExitCodeOfTheWorst) {
  Report report;
  report.Note("n", "", 0, "");
  EXPECT_EQ(report.ExitCode(true), 0);
  report.Warn("w", "", 0, "");
  EXPECT_EQ(report.ExitCode(false), 0);
  // Warnings count when the argument is true and give 2. A problem gives 1 even when there are
  // warnings too.
  EXPECT_EQ(report.ExitCode(true), 2);
  report.Unsafe(Severity::problem, "p", "", 0, "");
  EXPECT_EQ(report.ExitCode(true), 1);
  // The problem came through Unsafe, so it is not counted among the checks.
  EXPECT_EQ(report.Count(Severity::problem, Category::checks), 0U);
}

TEST(Report, CountsWhatItHasNoRoomFor) {
  Report report;
  // All have the same code and file, so 100 are kept and one line stands for the other 150. With
  // the finding for the second file that makes 102. The long text is cut and ends in "...".
  for (int line = 1; line <= 250; ++line) report.Problem("odd", "a.json", line, std::string(5000, 'x'));
  // Line breaks in a path or a text come out as "?", so that a finding can't spread over several
  // lines of the report.
  report.Problem("odd", "b\n.json", 0, "one\nline");
  EXPECT_EQ(report.findings.size(), 102U);
  EXPECT_THAT(report.Format(), testing::HasSubstr("... [odd]\n  PROBLEM  a.json: and 150 more [more]\n"
                                                  "  PROBLEM  b?.json: one?line [odd]\n"));
  // Each note has its own file, so the limit for one file doesn't apply and the one for the whole
  // report must. The totals still count every finding, with the late warning among them: 250 + 1
  // problems, 1 warning and 20000 notes.
  for (int file = 0; file < 20'000; ++file) report.Note("odd", std::to_string(file), 0, "");
  report.Unsafe(Severity::warning, "late", "c", 0, "");
  EXPECT_LT(report.findings.size(), 10'010U);
  EXPECT_THAT(report.Format(), testing::EndsWith("251 problem(s), 1 warning(s), 20000 note(s): NOT OK\n"));
}

} // namespace
} // namespace engine::modcheck
