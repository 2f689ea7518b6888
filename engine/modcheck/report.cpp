/*
 * Collects findings, keeps their number bounded and turns them into text and an exit code.
 * `Problem`, `Warn`, `Note` and `Unsafe` all lead to `Add`, which makes path and text printable
 * and, beyond the limits, hands over to `LeaveOut`; that keeps a "more" finding with a count.
 * `Count` adds these counts in, so the totals in `Format` and the result of `ExitCode` stay right
 * though the list is cut.
 */
#include "engine/modcheck/report.h"

#include "base/printable.h"
#include "base/text.h"
#include "engine/modcheck/shared.h"

#include <algorithm>
#include <tuple>

namespace engine::modcheck {
namespace {

constexpr std::size_t kMostOfFile = 100, kMostOfAll = 10'000;
constexpr std::size_t kLongestPath = 500, kLongestText = 2047;

// All labels are seven characters wide, so that the places after them line up.
const char* Label(Severity severity) {
  switch (severity) {
  case Severity::problem:
    return "PROBLEM";
  case Severity::warning:
    return "warning";
  case Severity::note:
    break;
  }
  return "note   ";
}

std::string FindingLine(const Finding& finding) {
  std::string place = finding.path.empty() ? "(the mod)" : finding.path;
  if (finding.line > 0) place += " line " + std::to_string(finding.line);
  return std::string("  ") + Label(finding.severity) + "  " + place + ": " + finding.text + " [" + finding.code + "]\n";
}

std::string FindingLines(const std::vector<Finding>& findings, Category category, const char* if_none) {
  std::vector<const Finding*> lines;
  for (const Finding& finding : findings) {
    if (finding.category == category) lines.push_back(&finding);
  }
  if (lines.empty()) return if_none;

  // Problems lead because they have the lowest enum value. `left_out` comes before the line, so
  // that the "more" entry, whose line is 0, lands after the listed findings of its file and
  // severity.
  const auto key = [](const Finding* finding) {
    return std::tie(finding->severity, finding->path, finding->left_out, finding->line);
  };
  // Stable, so findings about the same place stay in the order they were added.
  std::stable_sort(lines.begin(), lines.end(), [&](const Finding* a, const Finding* b) { return key(a) < key(b); });
  std::string text;
  for (const Finding* finding : lines) text += FindingLine(*finding);
  return text;
}

std::string ManifestLine(const engine::mods::Manifest& manifest) {
  std::string line = "  " + manifest.name + " (" + manifest.id;
  if (!manifest.version.empty()) line += " " + manifest.version;
  line += ")";
  const std::string tag = engine::mods::GameTag(manifest);
  if (!tag.empty()) line += "  [" + tag + "]";
  return base::Printable(line, kLongestText) + "\n";
}

std::string GameLines(const std::vector<engine::mods::GameSupport>& games) {
  std::string lines = "  works with: " + base::Printable(engine::mods::SupportText(games, false), kLongestText) + "\n";
  for (const auto& game : games) {
    if (game.folders.empty()) continue;
    std::vector<std::string> folders;
    for (const std::string& folder : game.folders) folders.push_back("games/" + folder);
    lines += "    " + base::Printable(game.code) + ": own parts in " + base::Join(folders, ", ") + "\n";
  }
  return lines;
}

} // namespace

void Report::Add(Severity severity, std::string code, std::string path, std::int32_t line, std::string text,
                 Category category) {
  // The total limit comes first and drops the path, so beyond it `Add` grows the list by at most
  // one entry per severity and category, and `added_` not at all.
  if (findings.size() >= kMostOfAll) return LeaveOut(severity, "", category);
  // Must come before the count, so that `added_` and `LeaveOut` use the same form of the path that
  // the findings hold.
  path = base::Printable(path, kLongestPath);
  // Each severity and category of a path has its own limit: the 101st warning is left out, while a
  // first problem of the same file is still listed.
  if (++added_[{path, severity, category}] > kMostOfFile) return LeaveOut(severity, path, category);
  findings.push_back({severity, std::move(code), std::move(path), line, base::Printable(text, kLongestText), category});
}

void Report::LeaveOut(Severity severity, const std::string& path, Category category) {
  // `left_out` tells a "more" entry from a normal finding of the same path. An empty path serves
  // both the mod as a whole and the total limit, which therefore share an entry.
  const auto found = std::find_if(findings.rbegin(), findings.rend(), [&](const Finding& finding) {
    return finding.left_out > 0 && finding.severity == severity && finding.category == category && finding.path == path;
  });
  Finding& more =
      found != findings.rend()
          ? *found
          : findings.emplace_back(Finding{.severity = severity, .code = "more", .path = path, .category = category});
  // A new entry starts at 0 and becomes 1 here; left at 0, it would pass for a normal finding.
  more.text = "and " + std::to_string(++more.left_out) + " more";
}

void Report::Problem(std::string code, std::string path, std::int32_t line, std::string text) {
  Add(Severity::problem, std::move(code), std::move(path), line, std::move(text), Category::checks);
}

void Report::Warn(std::string code, std::string path, std::int32_t line, std::string text) {
  Add(Severity::warning, std::move(code), std::move(path), line, std::move(text), Category::checks);
}

void Report::Note(std::string code, std::string path, std::int32_t line, std::string text) {
  Add(Severity::note, std::move(code), std::move(path), line, std::move(text), Category::checks);
}

void Report::Unsafe(Severity severity, std::string code, std::string path, std::int32_t line, std::string text) {
  Add(severity, std::move(code), std::move(path), line, std::move(text), Category::safety);
}

// A new category has to be added here, or `ExitCode` would miss its problems.
std::size_t Report::Count(Severity severity) const {
  return Count(severity, Category::checks) + Count(severity, Category::safety);
}

std::size_t Report::Count(Severity severity, Category category) const {
  std::size_t count = 0;
  for (const Finding& finding : findings) {
    // A normal finding has 0 and counts as 1, while "and 12 more" counts as 12: with 100 listed
    // ones that gives 112.
    if (finding.severity == severity && finding.category == category)
      count += std::max<std::size_t>(finding.left_out, 1);
  }
  return count;
}

// Knows only the codes of listed findings; those left out are just "more".
bool Report::Has(std::string_view code) const {
  return std::any_of(findings.begin(), findings.end(), [&](const Finding& finding) { return finding.code == code; });
}

bool Report::HasPermission(std::string_view code) const {
  return std::any_of(permissions.begin(), permissions.end(),
                     [&](const Permission& permission) { return permission.code == code; });
}

int Report::ExitCode(bool strict) const {
  if (Count(Severity::problem) > 0) return 1;
  return strict && Count(Severity::warning) > 0 ? 2 : 0;
}

std::string Report::Format() const {
  std::string text = "Mod check: " + base::Printable(PathText(folder)) + "\n";
  if (has_manifest) text += ManifestLine(manifest);
  if (!games.empty()) text += GameLines(games);

  text += "\nSAFETY\n";
  text += FindingLines(findings, Category::safety,
                       "  Nothing dangerous found. This lowers the risk; it cannot prove a mod is harmless. Only "
                       "install mods from people you trust.\n");
  if (!permissions.empty()) text += "\nWHAT THIS MOD CAN DO\n";
  for (const Permission& permission : permissions) text += "  - " + permission.text + "\n";

  text += "\nCHECKS\n";
  text += FindingLines(findings, Category::checks, "  Nothing wrong found.\n");
  if (!loader_ran) text += "  (Without a disc, table and field names and number ranges are not checked.)\n";

  // Only problems decide between OK and NOT OK; warnings don't, even where `ExitCode` gives 2 for
  // them.
  const std::size_t problems = Count(Severity::problem);
  text +=
      Fmt("\n%zu problem(s), %zu warning(s), %zu note(s)", problems, Count(Severity::warning), Count(Severity::note));
  return text + (problems > 0 ? ": NOT OK\n" : ": OK\n");
}

} // namespace engine::modcheck
