/*
 * Puts a job's outcome together as JSON text with format strings. A success takes its figures from
 * the plan item and the `JobFigures`; a failure keeps only the reason and what identifies the
 * item. Reasons and log lines go through `jesc` before they are put between quotes.
 */
#include "engine/formats/n3ds/run/job_report.h"

#include "base/text.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <charconv>

namespace n3ds {
namespace {

constexpr std::size_t kLongestReason = 300;

// Gives the shortest text that reads back the same, and not as an integer.
std::string scale_text(double scale) {
  // The shortest text of a double has at most 24 characters, so it fits. 2 gives "2" and becomes
  // "2.0", while 0.5 and 1e+30 stay. `write_model` has already refused a scale that isn't finite,
  // whose text would be no JSON number.
  char digits[32];
  const std::string text(digits, std::to_chars(std::begin(digits), std::end(digits), scale).ptr);
  return text.find_first_of(".e") == std::string::npos ? text + ".0" : text;
}

// Cuts neither within an escape nor within a character.
std::string escaped_start(std::string_view text) {
  std::string start;
  while (!text.empty()) {
    // At least one byte is taken each time, or a length of 0 would keep the loop from ending.
    const std::size_t length = std::max<std::size_t>(base::NextCharacter(text).second, 1);
    const std::string escaped = jesc(text.substr(0, length));
    // The limit counts bytes after escaping: an escape of two bytes no longer fits after 299.
    if (start.size() + escaped.size() > kLongestReason) break;
    start += escaped;
    text.remove_prefix(length);
  }
  return start;
}

} // namespace

std::string success_report(const PlanItem& item, const JobFigures& figures) {
  std::vector<std::string> roles;
  for (const auto& [role, frames] : figures.frames_by_role)
    roles.push_back(base::Fmt(R"("%s": %d)", role.c_str(), frames));
  std::string report = base::Fmt(
      R"({"tris": %d, "size": %zu, "group": %d, "step": %d, "scale": %s, "gid": %u, "nat": %d, )"
      R"("zorv_size": %zu, "secs": %.1f, "roles": {%s})",
      figures.info.triangles, figures.model_size, item.group, figures.info.step, scale_text(figures.info.scale).c_str(),
      item.gid, item.nat, figures.template_size, figures.seconds, base::Join(roles, ", ").c_str());
  if (!figures.log.empty()) report += R"(, "log": )" + quoted_list(figures.log);
  // The brace comes last because the log is there only when it has lines.
  return report + "}";
}

std::string error_report(const PlanItem& item, std::string_view reason) {
  return base::Fmt(R"({"error": "%s", "group": %d, "nat": %d})", escaped_start(reason).c_str(), item.group, item.nat);
}

std::string quoted_list(const std::vector<std::string>& texts) {
  std::vector<std::string> quoted;
  for (const std::string& text : texts) quoted.push_back('"' + jesc(text) + '"');
  return "[" + base::Join(quoted, ", ") + "]";
}

} // namespace n3ds
