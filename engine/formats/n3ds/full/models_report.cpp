/*
 * Gathers the results of conversion jobs and turns them into a JSON report and a plain text log.
 * add() counts a job as a failure or as a model, and stores its JSON entry and its log text at
 * once. json() and log() only read that shared state, so they can be called in either order, or
 * with nothing added. An "error" member decides whether a job counts as failed, even when model
 * figures stand beside it.
 */
#include "engine/formats/n3ds/full/models_report.h"

#include "base/text.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/run/options.h"

#include <algorithm>
#include <cinttypes>
#include <cmath>
#include <numeric>

namespace n3ds {
namespace {

using cmr::Json;

const char* status_of(const Json& report) { return report.find("error") ? "kept_zorv" : "converted"; }

Json entry_of(const PlanItem& item, const Json& report) {
  Json entry;
  entry.set("nat", item.nat);
  entry.set("name", item.label);
  entry.set("status", status_of(report));
  entry.set("group", item.group);
  if (const Json* const error = report.find("error")) {
    entry.set("error", *error);
  } else {
    // Copies just the figures that the report has, in this order whatever order the report had
    // them in.
    for (const char* key : {"tris", "size", "zorv_size", "scale"}) {
      if (const Json* const figure = report.find(key)) entry.set(key, *figure);
    }
    if (item.pack == "gen4") entry.set("standin", item.zorv_model);
  }
  const Json* const seconds = report.find("secs");
  entry.set("secs", seconds ? *seconds : Json(0));
  return entry;
}

std::string log_text_of(const PlanItem& item, const Json& report, const Json& seconds) {
  const Json* const error = report.find("error");
  // A number with a decimal point is kept as its text, so 1.5 stays "1.5", while an integer 2
  // becomes "2.0".
  const std::string took =
      seconds.kind == Json::Kind::number_text ? seconds.text : std::to_string(seconds.integer) + ".0";
  // The size is asked for only without an error, because a failed job may have none.
  std::string text = base::Fmt("\n== %s (#%d): %s, %" PRId64 " bytes, %s s\n", item.label.c_str(), item.nat,
                               status_of(report), error ? 0 : jget(report, "size").integer, took.c_str());
  if (const Json* const lines = report.find("log")) {
    for (const Json& line : lines->items) text += text_of(line) + '\n';
  }
  return error ? text + "REFUSED: " + text_of(*error) + '\n' : text;
}

// Rounds a mean half way between two numbers to the even one.
std::int64_t rounded_mean(const std::vector<int>& numbers) {
  // Starting from 0.0 sums as double, so large counts can't overflow an int. The list must not be
  // empty, which json() checks first. For 3 and 2 the mean is 2.5, which gives 2.
  return std::llrint(std::accumulate(numbers.begin(), numbers.end(), 0.0) / static_cast<double>(numbers.size()));
}

} // namespace

void ModelsReport::add(const PlanItem& item, Json job_report) {
  const bool has_model = job_report.find("tris") && job_report.find("size");
  // From here on a report has an error or both figures, and the steps below rely on that. One with
  // "tris" but neither "size" nor an error fails too.
  if (!has_model && !job_report.find("error")) job_report.set("error", "no report");

  if (const Json* const error = job_report.find("error")) {
    Json& failure = failed_.items.emplace_back();
    failure.set("nat", item.nat);
    failure.set("name", item.label);
    failure.set("error", *error);
  } else {
    triangles_.push_back(static_cast<int>(jget(job_report, "tris").integer));
    bytes_ += jget(job_report, "size").integer;
  }
  const Json& entry = species_.set(std::to_string(item.nat), entry_of(item, job_report));
  // Takes the time from the finished entry, where a missing "secs" is already 0.
  texts_[item.nat] = log_text_of(item, job_report, jget(entry, "secs"));
}

Json ModelsReport::json(const Plan& plan, double seconds, int threads) const {
  // The minimum, maximum and mean need at least one number, so a run without converted models
  // gives 0 for them.
  const bool none = triangles_.empty();
  Json report;
  report.set("version", kConverterVersion);
  report.set("seconds", Json::number(base::Fmt("%.1f", seconds)));
  report.set("jobs", threads);
  report.set("species_in_zorv", plan.species_in_zorv);
  report.set("converted", converted());
  report.set("failed", failed_);
  report.set("no_model_in_dump", jints(plan.no_model_in_dump));
  report.set("bytes", bytes_);
  report.set("tris_min", none ? 0 : std::ranges::min(triangles_));
  report.set("tris_max", none ? 0 : std::ranges::max(triangles_));
  report.set("tris_mean", none ? 0 : rounded_mean(triangles_));
  report.set("species", species_);
  Json& lookup = report.member("lookup");
  for (const auto& [nat, group] : plan.lookup) lookup.set(std::to_string(nat), group);
  return report;
}

std::string ModelsReport::log(double seconds, int threads) const {
  const std::size_t kept = failed_.items.size();
  std::string log =
      base::Fmt("nuvo_models %s: %zu models, %zu converted, %zu kept from ZORV, %" PRId64 " bytes, %.0f s, %d jobs\n",
                kConverterVersion, triangles_.size() + kept, triangles_.size(), kept, bytes_, seconds, threads);
  // The map is ordered by national number, so the log is too, while the species in the JSON keep
  // the order of add().
  for (const auto& [nat, text] : texts_) log += text;
  return log;
}

} // namespace n3ds
