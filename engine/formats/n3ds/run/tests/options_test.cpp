/*
 * Checks how words become options, which mode the options lead to, and what is found around the
 * program when the command line names nothing. The command lines are written as one text and split
 * at blanks, so no word in them can contain a blank.
 */
#include "engine/formats/n3ds/run/options.h"

#include "engine/formats/n3ds/fail.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <iterator>
#include <sstream>

namespace n3ds {
namespace {

Options options_of(const std::string& line) {
  std::istringstream in(line);
  return parse_options(std::vector<std::string>(std::istream_iterator<std::string>(in), {}));
}

TEST(HandheldOptions, ChooseTheMode) {
  const std::string usual = "--rom r --out o --zorv-disc d ";
  EXPECT_EQ(mode_of(options_of("--out o --version")), Mode::kVersion);
  EXPECT_EQ(mode_of(options_of("--rom r --out o --plan p --data-only")), Mode::kPlanFile);
  EXPECT_EQ(mode_of(options_of(usual + "--gen4-pack k --data-only")), Mode::kDataOnly);
  EXPECT_EQ(mode_of(options_of(usual + "--gen57-pack p")), Mode::kFull);
  // The word after --decimate is not read as an option, so --version has no effect here.
  EXPECT_EQ(mode_of(options_of(usual + "--decimate --version")), Mode::kModels);
  // The last line ends in an --out without its word, which fails although an earlier --out had
  // one.
  for (const std::string& line : {std::string(), std::string("--rom r --out o"), usual + "--out"}) {
    EXPECT_THROW(mode_of(options_of(line)), Fail) << line;
  }
}

TEST(HandheldOptions, TakeTheNextWordsAsTheyAre) {
  // The later --jobs wins, and "3x" counts as 3. --stage takes "--plan-only" as its value, and
  // "CRLF" in capitals does not turn `crlf` on.
  const Options options = options_of("--jobs 2 --unknown --jobs 3x --stage --plan-only --percent 10 -50 --eol CRLF");
  EXPECT_EQ(std::tuple(options.jobs, options.percent_from, options.percent_to), std::tuple(3, 10, -50));
  EXPECT_EQ(options.stage, "--plan-only");
  EXPECT_FALSE(options.plan_only || options.crlf);
  EXPECT_TRUE(options_of("--eol crlf").crlf);
  // "abc" begins with no number and gives 0; the repeated 25 appears once.
  EXPECT_THAT(number_set("25,,26,abc,25"), testing::ElementsAre(0, 25, 26));
}

TEST(HandheldOptions, FindWhatIsDeliveredAroundTheProgram) {
  const testkit::ScratchFolder dist;
  const auto program = dist / "nuvo_models/./nuvo_models";
  // Nothing has been delivered yet, so both stay empty.
  EXPECT_EQ(full_args({}, program).data + full_args({}, program).data_mods_exe, "");

  dist.Write("zorv_data_mods", "");
  // With this list beside it, the program's own folder becomes the data folder.
  dist.Write("nuvo_models/nuvo_gen4_plan.json", "");
  const FullArgs found = full_args({}, program);
  EXPECT_EQ(found.data, dist / "nuvo_models");
  EXPECT_EQ(found.data_mods_exe, dist / "zorv_data_mods");
  EXPECT_EQ(found.self_path, dist / "nuvo_models/nuvo_models");
  EXPECT_EQ(full_args(options_of("--data lists"), program).data, "lists");
}

} // namespace
} // namespace n3ds
