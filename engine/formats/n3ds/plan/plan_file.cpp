#include "engine/formats/n3ds/plan/plan_file.h"

#include "base/files.h"
#include "base/split.h"
#include "base/text.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/n3ds/fail.h"

#include <cstdlib>

namespace n3ds {
namespace {

constexpr std::uint64_t kLargestPlanFile = 16 << 20;

std::string plan_line(const PlanItem& item) {
  if (!item.skip_reason.empty()) return "# skipped " + item.name + ": " + item.skip_reason + "\n";
  return base::Fmt("%s\t%d\t%s%d\t%g\t%d\t%u\t%u\t%s\n", item.name.c_str(), item.group, kDiscSourcePrefix,
                   item.zorv_model, item.scale, item.step, item.gid, item.file_id, item.conversion_mode().c_str());
}

PlanItem parse_line(const std::string& line) {
  std::vector<std::string> columns = base::Split(line, '\t');
  if (line.ends_with('\t')) columns.pop_back();
  if (columns.size() < 7) throw Fail("a plan line has fewer than 7 columns: " + line);
  if (!cmr::is_plain_file_name(columns[0])) throw Fail("a plan line's name is not a file name: " + line);
  return {.pack = "plan",
          .name = columns[0],
          .label = columns.size() > 7 ? columns[7] : "g57",
          .group = cmr::leading_number(columns[1]),
          .scale = std::atof(columns[3].c_str()),
          .step = cmr::leading_number(columns[4]),
          .gid = static_cast<std::uint32_t>(std::atoll(columns[5].c_str())),
          .file_id = static_cast<std::uint32_t>(std::atoll(columns[6].c_str())),
          .source = columns[2]};
}

} // namespace

std::string plan_text(const std::vector<PlanItem>& items) {
  std::string text;
  for (const PlanItem& item : items) text += plan_line(item);
  return text;
}

std::vector<PlanItem> parse_plan(std::string_view text) {
  std::vector<PlanItem> items;
  for (std::string& line : base::Split(text, '\n')) {
    if (line.ends_with('\r')) line.pop_back();
    if (!line.empty() && !line.starts_with('#')) items.push_back(parse_line(line));
  }
  return items;
}

std::vector<PlanItem> read_plan_file(const std::filesystem::path& path) {
  std::error_code error;
  const std::optional<std::string> text = base::ReadTextFile(path, kLargestPlanFile, error);
  if (!text) throw Fail("cannot read the plan " + path.string());
  return parse_plan(*text);
}

} // namespace n3ds
