// Gives the views of many species: stored ones where they still fit, and the others worked out on several threads.
#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/support/workers.h"
#include "engine/formats/n3ds/convert/species.h"
#include "engine/formats/n3ds/faces/internal.h"
#include "engine/formats/n3ds/support/files.h"

#include "engine/formats/cmr/drive_failed.h"

#include <mutex>

namespace n3ds {
namespace {

namespace fs = std::filesystem;

constexpr const char* kNoHead = "no head bone";
constexpr std::size_t kLongestReason = 130;
constexpr std::size_t kLongestLine = 199;

// A view, or the reason why there is none.
struct Outcome {
  std::optional<FaceView> view;
  std::string reason;
};

fs::path model_file(const FacesArgs& args, int species) {
  const auto extra = args.extra.find(species);
  if (extra != args.extra.end()) return extra->second.path;
  return fs::path(args.pack) / "files" / base::Fmt("pkx_n3_%d.fsys", species);
}

// Gives nothing when none is stored for this very model file.
std::optional<Outcome> stored_outcome(const JV* stored_views, int species, const fs::path& file, bool wide) {
  const JV* const stored = stored_views != nullptr ? stored_views->get(std::to_string(species)) : nullptr;
  const JV* const key = stored != nullptr ? stored->get("key") : nullptr;
  // The key is made from the species, the hash of the model file and the kind of view, so an entry
  // for another model doesn't match and the view is worked out again.
  if (key == nullptr || key->text != view_key(species, short_hash(bytes_or_empty(file)), wide)) return std::nullopt;
  const JV* const view = stored->get("view");
  // A stored null is an answer too: there is no head in this model, and the search isn't repeated.
  if (view == nullptr || view->kind == JV::kNull) return Outcome{.reason = kNoHead};
  return Outcome{.view = view_of(*view)};
}

Outcome work_out(const FacesArgs& args, int species, bool wide) {
  try {
    const auto group = args.groups.find(species);
    if (group == args.groups.end()) cmr::fail("no model group in the dump");
    const KqModel model = load_model_only(*args.garc, group->second);
    const base::Bytes pkx = fsys_pkx(read_bytes(model_file(args, species)));
    FaceView view;
    if (!face_view(model, pkx, species, wide, &view, args.extra.contains(species))) return {.reason = kNoHead};
    return {.view = view};
  } catch (const cmr::DriveFailed&) {
    // A failing drive has to end the whole run. The next handler would turn it into a reason for
    // this one species, which is all that other errors cost.
    throw;
  } catch (const std::exception& failure) {
    return {.reason = (std::string("camera: ") + failure.what()).substr(0, kLongestReason)};
  }
}

std::string gen4_line(int species, const Outcome& outcome) {
  // Without a view the line shows zeros, with the reason in the brackets.
  const FaceView view = outcome.view.value_or(FaceView{.how = outcome.reason});
  return base::Fmt("Gen 4 face view %d: %.3f %.3f %.3f r %.3f (%s)", species, view.x, view.y, view.z, view.r,
                   view.how.c_str())
      .substr(0, kLongestLine);
}

} // namespace

// Puts each species into views or why. One without a file or with a fitting stored entry is
// settled at once, and only the rest go to the threads.
void Faces::views_parallel(const std::vector<int>& species, bool wide, Views& views, Reasons& why) const {
  // Takes no lock itself, so the jobs below must hold one when they call it.
  const auto keep = [&](int number, const Outcome& outcome) {
    if (outcome.view) {
      views[number] = *outcome.view;
    } else {
      why[number] = outcome.reason;
    }
  };

  const JV* const stored_views = speed_numbers.get(wide ? "wide" : "views");
  std::vector<int> todo;
  int done = 0;
  for (const int number : species) {
    const fs::path file = model_file(args, number);
    if (!fs::exists(file)) {
      why[number] = "model not in the pack";
    } else if (const std::optional<Outcome> stored = stored_outcome(stored_views, number, file, wide)) {
      keep(number, *stored);
      ++done;
    } else {
      todo.push_back(number);
    }
  }
  // Species without a file are in neither count. With two stored and one to work out, progress
  // starts at 2 of 3.
  const int total = done + static_cast<int>(todo.size());
  if (done > 0) args.progress(done, total, "face cameras");

  std::mutex results;
  cmr::run_jobs(todo.size(), args.jobs, [&](std::size_t i) {
    const Outcome outcome = work_out(args, todo[i], wide);
    // Taken after the slow part, so that cameras are worked out side by side. It guards both maps
    // and the count, and keeps each log line together with its progress.
    const std::lock_guard lock(results);
    keep(todo[i], outcome);
    if (args.extra.contains(todo[i])) args.log(gen4_line(todo[i], outcome));
    args.progress(++done, total, "face cameras");
  });
}

} // namespace n3ds
