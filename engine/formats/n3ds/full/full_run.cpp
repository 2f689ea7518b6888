/*
 * Prepares a full run and decides which stages have work to do. The FullRun constructor settles
 * the arguments, opens the dump and the disc and takes the fingerprints of the inputs. run_full
 * then compares these with what earlier runs left, and makes the models mod and the Gen 4 pack
 * only if something doesn't match. The Gen 5-7 pack follows, because it is built against the Gen 4
 * pack.
 */
#include "engine/formats/n3ds/full/full_run.h"

#include "engine/formats/n3ds/full/internal.h"
#include "engine/formats/n3ds/full/stamps.h"
#include "engine/formats/n3ds/packs/gen57/gen57.h"
#include "engine/formats/n3ds/plan/lists.h"
#include "engine/formats/n3ds/support/fingerprint.h"
#include "engine/formats/n3ds/support/output.h"

#include <algorithm>
#include <thread>

namespace n3ds {
namespace {

namespace fs = std::filesystem;

constexpr unsigned kMostThreads = 8;

FullArgs settled(FullArgs args) {
  // hardware_concurrency may return 0 when the number is unknown, which becomes 1 here; 16 becomes
  // 8. A number given by the user is not limited.
  if (args.jobs < 1) args.jobs = static_cast<int>(std::clamp(std::thread::hardware_concurrency(), 1U, kMostThreads));
  args.data = find_lists(args.data);
  make_absolute({&args.rom, &args.zorv_disc, &args.data, &args.zorv_exe, &args.data_mods_exe, &args.gen4_builder,
                 &args.self_path});
  return args;
}

// Fingerprints the contents of the dump, and of the disc's files that models are made with: these are the same in an
// image of another format.
std::string read_contents(const FullRun& run) {
  try {
    std::string hashes = contents_fingerprint(run.dump.rom.file, run.args.jobs);
    for (const auto& [species, model] : run.disc.side.models) hashes += sha1_hex(run.disc.source->read(model.archive));
    return sha1_hex(base::Bytes(hashes.begin(), hashes.end()));
  } catch (const cmr::DriveFailed&) {
    return kUnreadContents; // no model may need that place
  }
}

// The deferred future hashes the contents only when its result is first asked for, as that means
// reading much data. Its lambda keeps a reference to the run, which therefore must stay alive and
// in its place.
Inputs inputs_of(const FullRun& run) {
  return {.dump = dump_fingerprint(run.args.rom),
          .lists = lists_fingerprint(run.args.data),
          .contents = std::async(std::launch::deferred, [&run] { return read_contents(run); })};
}

} // namespace

OutputFolders::OutputFolders(const FullArgs& args)
    : models(args.out, {"mod.json", std::string(R"("id": ")") + kModelsModId + '"'}, args.holds_player_data) {
  std::vector<cmr::OutputFolder> all = {models};
  if (!args.gen4_pack.empty()) {
    all.push_back(gen4.emplace(args.gen4_pack, cmr::kGen4PackWork, args.holds_player_data));
  }
  if (!args.gen57_pack.empty()) {
    all.push_back(gen57.emplace(args.gen57_pack, kGen57PackWork, args.holds_player_data));
  }
  const Destinations others = destinations_of(args);
  // The outputs get emptied or replaced, so they are checked against the inputs and the other
  // destinations here, before a stage runs.
  cmr::check_apart(all, {args.rom, args.zorv_disc, args.data, args.zorv_exe, others.entries, others.pictures});
}

// Members are initialised in the order of their declaration, not of this list. `args` must come
// first, since the others read the settled arguments from it.
FullRun::FullRun(const FullArgs& given)
    : args(settled(given)), claims({args.out, args.gen4_pack, args.gen57_pack}), folders(args),
      destinations(destinations_of(args)), dump(args.rom), disc(args.zorv_disc), inputs(inputs_of(*this)) {}

void FullRun::need_plan(const std::set<std::string>& packs) {
  // A plan that has items is kept whatever packs are asked for now. The first caller must
  // therefore name all that later stages need, as run_full does with its four.
  if (!plan.items.empty()) return;
  plan = make_plan(dump.rom, dump.detected, dump.models, disc.side,
                   {.dump = args.rom, .data = args.data, .packs = packs, .only = number_set(args.only)});
}

void run_full(const FullArgs& args) {
  FullRun run(args);
  const OutputFolders& folders = run.folders;
  // When a Gen 5-7 pack follows, this stage gets the first 8 percent of the progress and the
  // tables go on from there.
  say_stage("base", 0, folders.gen57 ? 8 : 100);
  const bool already_made = !fs::exists(folders.reports()) && models_are_current(folders.models.path(), run.inputs) &&
                            gen4_pack_is_current(folders.gen4_path(), run.args.data, run.inputs);
  if (already_made) {
    say_progress(1, 1, "models and Gen 4 pack are already made");
  } else {
    if (folders.gen57) require_gen57_lists(run.args.data); // the earlier pack fits only what is replaced now
    run.need_plan({"nuvo", "gen4", "g57", "form"});
    make_models_mod(run);
    if (folders.gen4) make_gen4_pack(run);
  }
  if (!folders.gen57) return say_done(0, 0, 0);
  make_gen57_pack(run);
}

} // namespace n3ds
