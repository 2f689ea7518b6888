// The parts of a file with battle definitions.
#include "games/zorv/battle/internal.h"

namespace zorv::battle {
namespace {

constexpr std::size_t kMostEntries = 10'000; // a part can have no more: even an empty entry takes hundreds of bytes

using ParseEntry = void (*)(const Ctx& ctx, const std::string& name, const Value& value);

// The names here are repeated in ParsePart's message, so a new part has to be added in both
// places.
ParseEntry ReaderOf(std::string_view part) {
  if (part == "moves") return ParseMove;
  if (part == "abilities") return ParseAbility;
  if (part == "rule_sets") return ParseRuleSet;
  if (part == "hidden_abilities") return ParseHiddenAbility;
  return nullptr;
}

void ParsePart(const Ctx& ctx, const std::string& part, const Value& value) {
  const ParseEntry parse = ReaderOf(part);
  if (parse == nullptr) {
    ctx.Problem(value.line, "unknown part \"" + part + "\" (moves, abilities, rule_sets, hidden_abilities)");
    return;
  }
  if (value.kind != Value::Object) {
    ctx.Problem(value.line, "\"" + part + "\" must be an object");
    return;
  }
  if (value.keys.size() > kMostEntries) {
    ctx.Problem(value.line, "\"" + part + "\" has more than " + std::to_string(kMostEntries) + " entries");
    return;
  }
  // The name comes from the object's own keys, so Find has a value to return.
  for (const std::string& name : value.keys) parse(ctx, name, *Find(value, name));
}

} // namespace

// Adds to `defs` without clearing it, so several files can be read into one; Finish then settles
// the moves and ability numbers that clash.
void ParseFile(const std::string& source, const std::string& file, const std::string& text, const Lookup& lookup,
               Defs& defs) {
  engine::json::Reader reader{text};
  Value document;
  // The whole text is read before the first part, so broken JSON anywhere leaves nothing in `defs`
  // but the problem.
  if (!reader.Document(document)) {
    defs.problems.push_back(source + ": " + file + ": " + reader.error);
    return;
  }
  if (document.kind != Value::Object) {
    defs.problems.push_back(source + ": " + file + ": the file must hold one { } object");
    return;
  }
  const Ctx ctx{source, file, lookup, defs};
  for (const std::string& part : document.keys) {
    // A part that is refused doesn't keep the ones after it from being read.
    if (part != "_note") ParsePart(ctx, part, *Find(document, part));
  }
}

} // namespace zorv::battle
