/*
 * Turns the reports of model jobs into entries for the packs. `read_model_results` goes through
 * the plan, picks the Gen 5-7 species and the forms, and has `read_whole_report` decide whether
 * report and model are complete. A pair that isn't gets an error report in its place and then
 * takes the same path as a job that failed. Species are filed by number but forms by item name, as
 * one species can have several.
 */
#include "engine/formats/n3ds/plan/model_results.h"

#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/dump/byte_file.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/plan/lists.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace n3ds {
namespace {

using cmr::Json;

const Json& figure_of(const Json& report, const char* key) {
  const Json* const figure = report.find(key);
  if (figure == nullptr) throw Fail("a model's report lacks \"" + std::string(key) + "\"");
  return *figure;
}

// Whether the whole model is there. A model alone has the size that its report names; an archive around it ends with
// its mark.
bool is_whole(const std::filesystem::path& model, std::int64_t size) {
  constexpr std::string_view kMark = "FSYS";
  const ByteFile file(model);
  if (model.extension() != ".fsys") return std::cmp_equal(file.size, size);
  // For a model of 1000 bytes the archive needs at least 1001, and its last four must be the mark.
  if (std::cmp_less_equal(file.size, size) || file.size < kMark.size()) return false;
  return std::ranges::equal(file.read(file.size - kMark.size(), kMark.size()), kMark);
}

Json lost_model_report() {
  Json report;
  report.set("error", "the model or its report is missing or damaged");
  return report;
}

void copy_figures(const Json& report, Json& result) {
  for (const char* key : {"tris", "size", "group"}) result.set(key, figure_of(report, key));
}

Json species_result(const Json& report, std::optional<int> model_number) {
  Json result;
  if (const Json* const error = report.find("error")) {
    result.set("error", *error);
    result.set("model_number", 0);
    return result;
  }
  copy_figures(report, result);
  result.set("model_number", model_number.value_or(0));
  result.set("gid", figure_of(report, "gid"));
  return result;
}

Json failed_form(const Json& error) {
  Json result;
  result.set("status", "error");
  result.set("error", error);
  return result;
}

Json skipped_form(const std::string& reason) {
  // Only these two reasons are a status of their own; another, such as "no model number for
  // species 700", becomes the text of an error.
  if (reason != "nogroup" && reason != "noshell") return failed_form(reason);
  Json result;
  result.set("status", reason);
  return result;
}

Json form_result(const Json& report) {
  if (const Json* const error = report.find("error")) return failed_form(*error);
  Json result;
  // A model of exactly `kLargestModelFile` bytes is still "ok".
  result.set("status", std::cmp_greater(figure_of(report, "size").integer, kLargestModelFile) ? "overcap" : "ok");
  copy_figures(report, result);
  return result;
}

} // namespace

std::optional<Json> read_whole_report(const std::filesystem::path& report, const std::filesystem::path& model) {
  try {
    Json told = Json::parse(text_or_empty(report));
    // A report of an error is whole by itself: its model isn't looked at, and no "size" is asked
    // for.
    if (told.find("error") || is_whole(model, figure_of(told, "size").integer)) return told;
    return std::nullopt;
  } catch (const cmr::DriveFailed&) {
    throw;
  } catch (const Fail&) {
    return std::nullopt;
  }
}

void read_model_results(const std::filesystem::path& out, const std::filesystem::path& data,
                        const std::vector<PlanItem>& items, ModelResults& results) {
  const ModelNumbers numbers(data);
  for (const PlanItem& item : items) {
    const bool is_form = item.pack == "form";
    if (!is_form && item.pack != "g57") continue;
    // A skipped form gets its entry from the plan alone, whatever report may lie in the folder.
    if (is_form && !item.skip_reason.empty()) {
      results.by_name[item.name] = skipped_form(item.skip_reason);
      continue;
    }
    const std::filesystem::path path = out / "gen57" / "reports" / (item.name + ".json");
    // No report means that the job hasn't run, which differs from a report that is there but
    // damaged: the first gives no entry, the second an error.
    if (!std::filesystem::exists(path)) continue;
    const std::filesystem::path model = out / "gen57" / "files" / ("pkx_" + item.name + ".fsys");
    const Json report = read_whole_report(path, model).value_or(lost_model_report());
    if (is_form) {
      results.by_name[item.name] = form_result(report);
    } else {
      results.by_nat[item.nat] = species_result(report, numbers.of_species(item.nat));
    }
  }
}

} // namespace n3ds
