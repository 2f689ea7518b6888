/*
 * Looks up the picture, model and sound that each new creature's row names and reports those that
 * the mod lacks. CheckSpeciesFaces walks the rows under "add" in the data files and hands each to
 * CheckRow, which goes through the table of members. One NamedFiles serves all rows.
 */
#include "base/text.h"
#include "engine/modcheck/check.h"
#include "engine/mods/layout.h"
#include "games/zorv/modrules/checks.h"

namespace zorv::modrules {
namespace {

using engine::json::Value;

// A member of a new row that names a file of the mod.
struct FileMember {
  const char* name;
  const char* extension;
  const char* code;
  const char* what;
  const char* example;
};

constexpr FileMember kFileMembers[] = {
    {"face", ".png", "face-missing", "picture", "textures/faces/x.png"},
    {"model", ".pkx", "model-missing", "model file", "models/x.pkx"},
    {"cry", ".wav", "cry-missing", "sound file", "sounds/x.wav"},
};

// Writes a game's folder in capitals, as reports name games.
std::string PathToShow(const std::string& path) {
  // For example, games/gqve01/data/a.json becomes games/GQVE01/data/a.json, while data/a.json has
  // no game folder and comes back unchanged.
  std::string game;
  std::string rest;
  return engine::mods::SplitGameFolder(path, game, rest) ? "games/" + game + "/" + rest : path;
}

void CheckRow(NamedFiles& files, const std::string& path, const std::string& name, const Value& row, Report& report) {
  for (const FileMember& member : kFileMembers) {
    const Value* const value = FindOf(row, member.name, Value::String);
    // The ending is compared in small letters, so "gone.PNG" is looked up. A value with another
    // ending, such as "x.dat" for a cry, is passed over without a finding.
    if (value == nullptr || !base::AsciiLower(value->text).ends_with(member.extension)) continue;
    // The call matters even when it succeeds: it also takes back the report's "unknown-kind"
    // finding for that file.
    if (files.Find(value->text)) continue;
    report.Problem(member.code, path, static_cast<std::int32_t>(value->line),
                   std::string("the ") + member.name + " of \"" + name + "\" is " + value->text +
                       ", but the mod has no such " + member.what + " (the path starts inside the mod, like " +
                       member.example + ")");
  }
}

} // namespace

void CheckSpeciesFaces(const GameRules::Context& context, Report& report) {
  const std::filesystem::path& mod = context.options.folder;
  NamedFiles files(mod, report);
  for (const ModText& file : JsonFilesOf(mod, "data", true)) {
    Value top;
    if (!engine::json::Reader{file.text}.Document(top)) continue; // the check of data files tells
    const Value* const added = FindOf(top, "add", Value::Object);
    if (added == nullptr) continue;
    // A file may use several of these names at once, so a match doesn't end the loop.
    for (const char* const table : {"vorling", "species", "vorling_data"}) {
      const Value* const rows = FindOf(*added, table, Value::Object);
      if (rows == nullptr) continue;
      for (const auto& [name, row] : rows->members) {
        if (context.options.IsStopped()) return;
        CheckRow(files, PathToShow(file.path), name, row, report);
      }
    }
  }
}

} // namespace zorv::modrules
