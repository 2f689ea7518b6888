// nuvo_models: makes models and packs for the game from the player's dump of the handheld game.
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/full/full_run.h"
#include "engine/formats/n3ds/run/modes.h"
#include "engine/formats/n3ds/support/output.h"
#include "platform/disc/disc_lease.h"
#include "platform/player_data.h"
#include "platform/program_places.h"

#include <csignal>
#include <string>
#include <vector>

namespace {

void Run(const n3ds::Options& options, const char* program) {
  switch (n3ds::mode_of(options)) {
  case n3ds::Mode::kVersion:
    return n3ds::say(std::string("version ") + n3ds::kConverterVersion);
  case n3ds::Mode::kPlanFile:
    return n3ds::run_plan_file(options);
  case n3ds::Mode::kDataOnly:
    return n3ds::run_data_only(options);
  case n3ds::Mode::kModels:
    return n3ds::run_models(options);
  case n3ds::Mode::kFull:
    return n3ds::run_full(n3ds::full_args(options, program));
  }
}

int Report(const std::exception& failure, int status) {
  n3ds::say_error(failure.what());
  return status;
}

} // namespace

int main(int argc, char** argv) {
  // A parent that ignores this signal passes that on, and then the end of no started program can be told.
  std::signal(SIGCHLD, SIG_DFL);
  UsePlacesOfGame();
  const port_disc::DiscLease lease = port_disc::DiscLease::Take();
  n3ds::use_deterministic_maths();
  try {
    n3ds::Options options = n3ds::parse_options(std::vector<std::string>(argv + 1, argv + argc));
    options.holds_player_data = [](const auto& folder) { return PlayerData::Of("Vorling ZORV").LiesIn(folder); };
    Run(options, argv[0]);
    return 0;
  } catch (const n3ds::Fail& failure) {
    return Report(failure, failure.code);
  } catch (const std::exception& failure) {
    return Report(failure, n3ds::kFaultyData);
  }
}
