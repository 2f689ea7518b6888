/*
 * Turns the JSON text of a `mod.json` into a `Manifest`, and compares the versions that mods ask
 * of each other. ParseManifest starts from a text and ReadManifest from a folder; both end in
 * Parse, which clears the output, reads the JSON and hands its top block to a ManifestReader. That
 * class copies the members into the manifest and checks them in one chain that stops at the first
 * broken rule, so the player gets one sentence about it. Conditions split out of "requires" are
 * answered later by VersionNeed::SatisfiedBy, which relies on CompareVersions.
 */
#include "engine/mods/manifest.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/json/json.h"
#include "engine/mods/labels.h"
#include "engine/mods/notice.h"

#include <algorithm>
#include <array>

namespace engine::mods {
namespace {

using base::IsDigit;
using i18n::Text;
using i18n::TrLater;

constexpr int kFormat = 1;
constexpr int kScriptApi = 1;
// Whole takes numbers from minus this to plus this. They fit into 32 bits, so its cast loses
// nothing.
constexpr std::int64_t kLargestNumber = 1000000;
constexpr std::size_t kLongestId = 64;
constexpr std::size_t kAuthorKeyLength = 64;
// Names and versions are repeated in every message and row of the mod, and lists are compared with those of other mods,
// so all have limits.
constexpr std::size_t kLongestWord = 256;
constexpr std::size_t kMostListed = 1000;

struct AppliesWord {
  const char* id;
  const char* name;
};
// The rows stand in the order of the values of Applies: WordOf uses the value as an index, and
// ParseApplies turns the index back into a value. A new value needs its row at the same place.
constexpr std::array<AppliesWord, 3> kApplies = {{
    {"any_time", TrLater("Any time")},
    {"restart", TrLater("On restart")},
    {"new_playthrough", TrLater("New playthrough only")},
}};

const AppliesWord& WordOf(Applies applies) {
  // A negative value becomes a huge index here, so it gets the last row, like other values outside
  // the table.
  const auto index = static_cast<std::size_t>(applies);
  return index < kApplies.size() ? kApplies[index] : kApplies.back();
}

bool IsIdCharacter(char c) {
  const char lower = base::AsciiLower(c);
  return (lower >= 'a' && lower <= 'z') || IsDigit(c) || c == '-' || c == '_' || c == '.';
}

bool IsAuthorKey(std::string_view text) {
  return text.size() == kAuthorKeyLength &&
         std::all_of(text.begin(), text.end(), [](char c) { return IsDigit(c) || (c >= 'a' && c <= 'f'); });
}

// Takes the first of the dotted parts off `version`.
std::string_view TakePart(std::string_view& version) {
  // From "1.2.0" this gives "1" and leaves "2.0". Without a dot it gives the whole text and leaves
  // nothing. An empty text gives an empty part, so CompareVersions can go on after the shorter
  // version has run out.
  const std::size_t dot = version.find('.');
  const std::string_view part = version.substr(0, dot);
  version = dot == std::string_view::npos ? std::string_view{} : version.substr(dot + 1);
  return part;
}

// An empty part counts as 0, which makes 1.2 equal to 1.2.0. A part with other characters, like
// "3b", or a number too big for 64 bits gives false, and the caller then compares the parts as
// text.
bool ReadNumber(std::string_view part, std::uint64_t& number) {
  number = 0;
  if (part.empty()) return true;
  const auto [stop, error] = std::from_chars(part.data(), part.data() + part.size(), number);
  return error == std::errc{} && stop == part.data() + part.size();
}

template <typename T>
int Compare(const T& a, const T& b) {
  return a < b ? -1 : a > b ? 1 : 0;
}

// Fills a manifest step by step. Each step returns false after a broken rule, with its sentence in `error`.
class ManifestReader {
public:
  ManifestReader(const json::Value& object, Manifest& out, Text& error) : object_(object), out_(out), error_(error) {}

  // ReadFields comes first because the later steps check what it has stored. SplitRequirements
  // must run before anybody uses `requires_` as ids, since until then its entries still hold their
  // version conditions.
  bool Read() {
    return ReadFields() && ReadScripts() && ReadApplies() && CheckFormat() && CheckId() && SplitRequirements() &&
           CheckIds("after", out_.after) && ReadLinks() && CheckNamespace() && CheckAuthorKey() &&
           CheckIds("before", out_.before) && CheckIds("works_with", out_.works_with) &&
           CheckIds("recommends", out_.recommends) && CheckIds("only_with", out_.only_with) &&
           CheckIds("conflicts", out_.conflicts) && CheckGame();
  }

private:
  bool Fail(Text sentence) { return i18n::Fail(error_, std::move(sentence)); }

  // A member that is null counts as missing.
  const json::Value* Given(const char* key) const {
    const json::Value* const value = json::Find(object_, key);
    return value != nullptr && value->kind != json::Value::Null ? value : nullptr;
  }

  bool CheckLength(const char* key, const std::string& word) {
    return word.size() <= kLongestWord || Fail(Text("\"%s\" has a text of more than %zu bytes", key, kLongestWord));
  }

  // These four leave the field alone when the member is missing.
  bool TextOf(const char* key, std::string& out) {
    const json::Value* const value = Given(key);
    if (value == nullptr) return true;
    if (value->kind != json::Value::String) return Fail(Text("\"%s\" must be a text in quotes", key));
    out = value->text;
    return true;
  }

  // Parse has cleared the manifest, so the field is still empty when the member is missing, and
  // the length check passes.
  bool Word(const char* key, std::string& out) { return TextOf(key, out) && CheckLength(key, out); }

  bool Texts(const char* key, std::vector<std::string>& out) {
    const json::Value* const value = Given(key);
    if (value == nullptr) return true;
    // A single text stands for a list of one, so "after": "other-mod" means the same as "after":
    // ["other-mod"].
    if (value->kind == json::Value::String) {
      out = {value->text};
      return CheckLength(key, value->text);
    }
    const auto is_text = [](const json::Value& item) { return item.kind == json::Value::String; };
    // An empty list passes this test; for "game" it is CheckGame that refuses it later.
    if (value->kind != json::Value::Array || !std::all_of(value->items.begin(), value->items.end(), is_text)) {
      return Fail(Text("\"%s\" must be a text or a list of texts, like [\"a\", \"b\"]", key));
    }
    if (value->items.size() > kMostListed) return Fail(Text("\"%s\" has more than %zu entries", key, kMostListed));
    out.clear();
    for (const json::Value& item : value->items) out.push_back(item.text);
    return std::ranges::all_of(out, [&](const std::string& word) { return CheckLength(key, word); });
  }

  bool Whole(const char* key, std::int32_t& out) {
    const json::Value* const value = Given(key);
    if (value == nullptr) return true;
    const bool is_whole = value->kind == json::Value::Number && value->integer.has_value();
    // `integer` may be empty, so it is read only after `is_whole` has been tested.
    if (!is_whole || *value->integer < -kLargestNumber || *value->integer > kLargestNumber) {
      return Fail(Text("\"%s\" must be a whole number", key));
    }
    out = static_cast<std::int32_t>(*value->integer);
    return true;
  }

  // Copies the members as they are; what they contain is checked by later steps. "id" needs no
  // length check here because CheckId allows far fewer bytes than Word would.
  bool ReadFields() {
    return TextOf("id", out_.id) && Word("name", out_.name) && Word("version", out_.version) &&
           TextOf("author", out_.author) && TextOf("description", out_.description) && Texts("game", out_.game) &&
           Texts("requires", out_.requires_) && Texts("conflicts", out_.conflicts) && Texts("after", out_.after) &&
           Texts("before", out_.before) && Texts("works_with", out_.works_with) &&
           Texts("recommends", out_.recommends) && Texts("only_with", out_.only_with) &&
           TextOf("updates", out_.updates) && TextOf("author_key", out_.author_key) &&
           Word("label_namespace", out_.label_namespace) && Whole("priority", out_.priority) &&
           Whole("format", format_);
  }

  bool ReadScripts() {
    if (const json::Value* const value = Given("scripts")) {
      if (value->kind != json::Value::Bool) return Fail(Text("\"scripts\" must be true or false"));
      out_.scripts = value->boolean;
    }
    if (!Whole("script_api", out_.script_api)) return false;
    // Lower numbers pass too, so mods made for an older script interface are still taken.
    if (out_.script_api <= kScriptApi) return true;
    return Fail(Text("made for a newer script interface than this port has (script_api %d)", out_.script_api));
  }

  bool ReadApplies() {
    std::string word;
    if (!TextOf("applies", word)) return false;
    // An empty word counts as a missing one: `applies` stays at NewPlaythrough and `applies_given`
    // stays false.
    if (word.empty()) return true;
    out_.applies_given = ParseApplies(word, out_.applies);
    if (out_.applies_given) return true;
    return Fail(
        Text("\"applies\" must be \"any_time\", \"restart\" or \"new_playthrough\" (it is \"%s\")", Shown(word)));
  }

  bool CheckFormat() {
    if (format_ <= kFormat) return true;
    return Fail(Text("made for a newer version of the port (mod.json format %d)", format_));
  }

  bool CheckId() {
    if (out_.id.empty()) return Fail(Text("has no \"id\""));
    if (!ValidModId(out_.id)) {
      return Fail(Text("\"id\" may only have letters, digits, '-', '_' and '.' (\"%s\")", Shown(out_.id)));
    }
    // Compared in small letters, so "TexPack-mine" is refused as well.
    if (!base::AsciiLower(out_.id).starts_with(kTexturePackId)) return true;
    return Fail(Text("has an \"id\" that begins with \"%s\", as only those of texture packs do", kTexturePackId));
  }

  bool SplitRequirements() {
    for (std::string& entry : out_.requires_) {
      // Each entry adds exactly one need, even when it has no condition. That keeps `needs` in
      // step with `requires_`, so both can be read with the same index.
      if (!SplitRequirement(entry, out_.needs.emplace_back())) return false;
    }
    return true;
  }

  // Splits "other-mod >= 1.2" into the id, which stays in `entry`, and the version that it needs.
  bool SplitRequirement(std::string& entry, VersionNeed& need) {
    constexpr std::string_view kOperatorBytes = "<>=";
    constexpr std::array<std::string_view, 6> kOperators = {">=", ">", "<=", "<", "=", "=="};
    // In "other-mod >= 1.2" the operator starts at 10 and ends at 12, which gives ">=", "1.2" and
    // the id "other-mod". Without an operator `start` is the length of the entry, and `need` stays
    // empty, which accepts every version.
    const std::size_t start = std::min(entry.find_first_of(kOperatorBytes), entry.size());
    if (start < entry.size()) {
      // Takes the whole run of operator bytes, so a mistake like "=>" arrives in one piece and
      // isn't found among the operators.
      const std::size_t end = std::min(entry.find_first_not_of(kOperatorBytes, start), entry.size());
      need.op = entry.substr(start, end - start);
      // When only blanks or nothing follow the operator, the search finds no place and the version
      // becomes empty, which the next test refuses.
      need.version = entry.substr(std::min(entry.find_first_not_of(' ', end), entry.size()));
      if (std::find(kOperators.begin(), kOperators.end(), need.op) == kOperators.end() || need.version.empty()) {
        return Fail(Text("\"requires\" has \"%s\": write a version condition like \"other-mod >= 1.2\"", Shown(entry)));
      }
    }
    const std::string_view before_operator = std::string_view(entry).substr(0, start);
    // If nothing but blanks stands before the operator, the search gives npos, and adding 1 wraps
    // it to 0. The id is then empty and ValidModId refuses it.
    const std::string id(before_operator.substr(0, before_operator.find_last_not_of(' ') + 1));
    if (!ValidModId(id)) return Fail(Text("\"requires\" has \"%s\", which isn't a mod id", Shown(entry)));
    // Done last, because the messages above show the entry as the mod's author wrote it.
    entry = id;
    return true;
  }

  bool CheckIds(const char* key, const std::vector<std::string>& ids) {
    const auto bad = std::find_if_not(ids.begin(), ids.end(), ValidModId);
    if (bad == ids.end()) return true;
    return Fail(Text("\"%s\" has \"%s\", which isn't a mod id", key, Shown(*bad)));
  }

  bool ReadLinks() {
    const json::Value* const links = Given("links");
    if (links == nullptr) return true;
    if (links->kind != json::Value::Object) {
      return Fail(Text("\"links\" must be a block like {\"other-mod\": \"https://...\"}"));
    }
    for (const auto& [id, address] : links->members) {
      if (!ValidModId(id) || address.kind != json::Value::String) {
        return Fail(Text("\"links\" has \"%s\": a mod id and an address in quotes are expected", Shown(id)));
      }
      out_.links[id] = address.text;
    }
    return true;
  }

  bool CheckNamespace() {
    const std::string& ns = out_.label_namespace;
    if (ns.empty() || (ValidNamespace(ns) && ns != "base")) return true;
    return Fail(Text("\"label_namespace\" must be <author>.<pack> (lower case letters, digits, - and _; one dot), and "
                     "not \"base\""));
  }

  bool CheckAuthorKey() {
    if (out_.author_key.empty() || IsAuthorKey(out_.author_key)) return true;
    return Fail(Text("\"author_key\" must be 64 lower case hex digits (the author's public key)"));
  }

  bool CheckGame() {
    return !out_.game.empty() || Fail(Text("has no \"game\" (the game ID it is made for, e.g. \"GQVE01\")"));
  }

  const json::Value& object_;
  Manifest& out_;
  Text& error_;
  // A file without "format" keeps this value and so passes CheckFormat.
  std::int32_t format_ = kFormat;
};

bool Parse(std::string_view text, Manifest& out, Text& error) {
  // The reader leaves fields alone when their members are missing and appends to `needs`, so
  // anything left from an earlier use of `out` would mix with this mod's data.
  out = {};
  json::Reader reader{text};
  json::Value value;
  if (!reader.Document(value)) {
    return i18n::Fail(error, Text("is not valid JSON (%s)", Shown(reader.error)));
  }
  if (value.kind != json::Value::Object) {
    return i18n::Fail(error, Text("must be one { ... } block"));
  }
  if (!ManifestReader(value, out, error).Read()) return false;
  // CheckId has already refused an empty id, so a manifest that was read successfully has a name
  // to show.
  if (out.name.empty()) out.name = out.id;
  return true;
}

} // namespace

const char* AppliesId(Applies applies) { return WordOf(applies).id; }
const char* AppliesName(Applies applies) { return WordOf(applies).name; }

bool ParseApplies(std::string_view word, Applies& out) {
  // The word must match exactly, capitals included. "restart" is found in row 1 and gives
  // Applies::Restart; when nothing matches, `out` keeps its value.
  const auto found = std::find_if(kApplies.begin(), kApplies.end(), [&](const auto& row) { return row.id == word; });
  if (found == kApplies.end()) return false;
  out = static_cast<Applies>(found - kApplies.begin());
  return true;
}

int CompareVersions(std::string_view a, std::string_view b) {
  // Runs until both texts are used up. For 1.10 and 1.9 the first parts are equal, then 10 against
  // 9 gives 1; compared as text, 1.10 would wrongly come out older.
  while (!a.empty() || !b.empty()) {
    const std::string_view part_a = TakePart(a);
    const std::string_view part_b = TakePart(b);
    std::uint64_t number_a = 0;
    std::uint64_t number_b = 0;
    const bool are_numbers = ReadNumber(part_a, number_a) && ReadNumber(part_b, number_b);
    const int order = are_numbers ? Compare(number_a, number_b) : Compare(part_a, part_b);
    if (order != 0) return order;
  }
  return 0;
}

bool VersionNeed::SatisfiedBy(std::string_view have) const {
  if (op.empty()) return true;
  const int order = CompareVersions(have, version);
  if (op == ">") return order > 0;
  if (op == "<") return order < 0;
  if (op == ">=") return order >= 0;
  if (op == "<=") return order <= 0;
  // What remains is "=" and "==", as SplitRequirement lets no other operators through.
  return order == 0;
}

bool ValidModId(std::string_view id) {
  return !id.empty() && id.size() <= kLongestId && id != "." && id != ".." &&
         std::all_of(id.begin(), id.end(), IsIdCharacter);
}

bool ContainsId(const std::vector<std::string>& ids, std::string_view id) {
  return std::any_of(ids.begin(), ids.end(), [&](const auto& other) { return base::SameIgnoringCase(other, id); });
}

bool ParseManifest(std::string_view text, Manifest& out, std::string& error) {
  Text fault;
  return Parse(text, out, fault) || base::Fail(error, fault.Words());
}

bool ReadManifest(const std::filesystem::path& folder, Manifest& out, std::string& error) {
  Text fault;
  return ReadManifest(folder, out, fault) || base::Fail(error, fault.Words());
}

bool ReadManifest(const std::filesystem::path& folder, Manifest& out, Text& error) {
  std::error_code read_error;
  const auto text = base::ReadTextFile(folder / kManifestFile, kLargestManifest, read_error);
  // Only Parse clears `out`, so when the file can't be read, `out` stays as the caller passed it.
  if (text) return Parse(*text, out, error);
  return i18n::Fail(error,
                    read_error == std::errc::file_too_large ? Text("is bigger than 1 MB") : Text("can't be read"));
}

} // namespace engine::mods
