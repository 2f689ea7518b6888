#include "engine/formats/n3ds/plan/model_results.h"

#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/plan/lists.h"
#include "engine/formats/n3ds/support/files.h"

#include <utility>

namespace n3ds {
namespace {

using cmr::Json;

const Json& figure_of(const Json& report, const char* key) {
  const Json* const figure = report.find(key);
  if (figure == nullptr) throw Fail("a model's report lacks \"" + std::string(key) + "\"");
  return *figure;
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
  if (reason != "nogroup" && reason != "noshell") return failed_form(reason);
  Json result;
  result.set("status", reason);
  return result;
}

Json form_result(const Json& report) {
  if (const Json* const error = report.find("error")) return failed_form(*error);
  Json result;
  result.set("status", std::cmp_greater(figure_of(report, "size").integer, kLargestModelFile) ? "overcap" : "ok");
  copy_figures(report, result);
  return result;
}

} // namespace

void read_model_results(const std::filesystem::path& out, const std::filesystem::path& data,
                        const std::vector<PlanItem>& items, ModelResults& results) {
  const ModelNumbers numbers(data);
  for (const PlanItem& item : items) {
    const bool is_form = item.pack == "form";
    if (!is_form && item.pack != "g57") continue;
    if (is_form && !item.skip_reason.empty()) {
      results.by_name[item.name] = skipped_form(item.skip_reason);
      continue;
    }
    const std::filesystem::path path = out / "gen57" / "reports" / (item.name + ".json");
    if (!std::filesystem::exists(path)) continue;
    const Json report = Json::parse(read_all(path));
    if (is_form) {
      results.by_name[item.name] = form_result(report);
    } else {
      results.by_nat[item.nat] = species_result(report, numbers.of_species(item.nat));
    }
  }
}

} // namespace n3ds
