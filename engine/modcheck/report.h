// Says what a check found out about a mod: its faults, its dangers and what it can do.
#pragma once

#include "engine/mods/games.h"
#include "engine/mods/manifest.h"

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

namespace engine::modcheck {

// The worst comes first, as in the report.
enum class Severity : std::int32_t { problem, warning, note };

// Findings are faults of the mod, or what could harm the player's computer.
enum class Category : std::int32_t { checks, safety };

struct Finding {
  Severity severity = Severity::note;
  std::string code;      // tells programs what was found, such as "zip-bomb"
  std::string path;      // inside the mod; empty for the mod as a whole
  std::int32_t line = 0; // 0 when it is about no line
  std::string text;      // an English sentence without its full stop
  Category category = Category::checks;
  std::size_t left_out = 0; // only of "and 12 more", which stands for so many findings of its file, weight and category
};

// Names something that the mod can do. By the codes, an update is compared with the installed mod.
struct Permission {
  std::string code;
  std::string text;
};

struct Report {
  std::filesystem::path folder;
  engine::mods::Manifest manifest; // empty without `has_manifest`
  bool has_manifest = false;
  bool loader_ran = false; // the game's loader tried the mod with a disc
  std::vector<Finding> findings;
  std::vector<Permission> permissions;
  std::vector<engine::mods::GameSupport> games;

  // Makes one line each of path and text. Beyond 100 findings of a file, or 10,000 of all, they are only counted.
  void Add(Severity severity, std::string code, std::string path, std::int32_t line, std::string text,
           Category category);
  void Problem(std::string code, std::string path, std::int32_t line, std::string text);
  void Warn(std::string code, std::string path, std::int32_t line, std::string text);
  void Note(std::string code, std::string path, std::int32_t line, std::string text);
  void Unsafe(Severity severity, std::string code, std::string path, std::int32_t line, std::string text);

  std::size_t Count(Severity severity) const;
  std::size_t Count(Severity severity, Category category) const;
  bool Has(std::string_view code) const;
  bool HasPermission(std::string_view code) const;

  // Gives 1 with a problem, 2 with a warning if those count too (`strict`), else 0.
  int ExitCode(bool strict) const;

  // Writes the report for people, in English.
  std::string Format() const;

private:
  void LeaveOut(Severity severity, const std::string& path, Category category);

  std::map<std::tuple<std::string, Severity, Category>, std::size_t> added_; // how many findings each path has
};

} // namespace engine::modcheck
