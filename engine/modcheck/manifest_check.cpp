// Judges `mod.json` key by key, where the game's own reader stops at the first fault.
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/modcheck/internal.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/labels.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <optional>

namespace engine::modcheck {
namespace {

using engine::json::Value;
using engine::mods::ValidModId;

// The order settles which key is the hint for a misspelled one.
const std::vector<std::string>& KnownKeys() {
  // Serves both as the list of accepted keys and as the source of hints, so a key that the port
  // learns has to be added here or CheckUnknownKeys will call it ignored.
  static const std::vector<std::string> kKnown = {
      "id",       "name",    "version",    "author",     "description", "game",    "requires",   "conflicts",
      "after",    "before",  "works_with", "recommends", "only_with",   "links",   "author_key", "label_namespace",
      "priority", "applies", "scripts",    "script_api", "format",      "updates", "homepage",   "license",
      "tags"};
  return kKnown;
}

// Keeps a value together with its line, so that a check that runs long after the reading can still
// point to the right place.
struct Text {
  std::string text;
  std::int32_t line = 0;
};

std::int32_t LineOf(const Value& value) { return static_cast<std::int32_t>(value.line); }

// Each dot must follow a digit and the text must end with one. So "1.2.0" passes, while "", ".1",
// "1..2" and "1." don't.
bool IsDottedNumbers(std::string_view text) {
  bool after_digit = false;
  for (const char c : text) {
    const bool is_digit = c >= '0' && c <= '9';
    if (!is_digit && (c != '.' || !after_digit)) return false;
    after_digit = is_digit;
  }
  return after_digit;
}

// Takes an id or a word, or both with "#" between them.
bool LooksLikeGame(std::string_view code) {
  // Without a "#" the whole code is the first half and the second test is skipped. "GQVE01#tessiv"
  // is split into "GQVE01" and "tessiv", and both must pass.
  const std::size_t hash = std::min(code.find('#'), code.size());
  return IsGameFolderName(code.substr(0, hash)) && (hash == code.size() || IsGameFolderName(code.substr(hash + 1)));
}

bool IsHttps(std::string_view address) { return base::AsciiLower(address).starts_with("https://"); }

// Goes on after a problem, so the author sees as many as possible in one run. The steps share what
// they have read through the members, which makes the order in Run matter. One object serves for
// one text.
class ManifestCheck {
public:
  // The report may already hold problems from elsewhere. Their number is kept so that
  // FoundNoProblem counts only those added since.
  ManifestCheck(const GameRules* rules, Report& report)
      : rules_(rules), report_(report), problems_before_(report.Count(Severity::problem)) {}

  void Run(std::string_view text) {
    // If the text isn't JSON or isn't a block, there are no keys to judge and each later step
    // would have nothing to work on.
    if (!Read(text)) return;
    // Must come before the checks of other mods' ids, since it sets own_id_, by which they notice
    // a mod that names itself.
    CheckId();
    for (const char* const key : {"name", "version", "author", "description", "homepage", "license"}) WantText(key);
    CheckGames();
    // Fills the three lists for CheckRequires, CheckConflicts and CheckAfter.
    ReadRelations();
    CheckOtherMods();
    CheckLinks();
    CheckAuthor();
    for (const char* const key : {"priority", "format", "script_api"}) WantWholeNumber(key);
    CheckScriptsAndApplies();
    // Must run before CheckConflicts, which looks up the ids gathered here.
    CheckRequires();
    CheckConflicts();
    CheckAfter();
    CheckVersionAndUpdates();
    CheckUnknownKeys();
    NoteMissingKeys();
    // Comes last because it speaks of the game's refusal only when none of the steps above has
    // found a problem.
    AskTheGame(text);
  }

private:
  void Problem(const char* code, std::int32_t line, std::string text) {
    report_.Problem(code, "mod.json", line, std::move(text));
  }
  void Warn(const char* code, std::int32_t line, std::string text) {
    report_.Warn(code, "mod.json", line, std::move(text));
  }
  void Note(const char* code, std::string text) { report_.Note(code, "mod.json", 0, std::move(text)); }

  bool FoundNoProblem() const { return report_.Count(Severity::problem) == problems_before_; }

  // Fills top_ and tells whether the checks can go on. The reader's error holds its place as well
  // as its words, so it is split to give the report a line.
  bool Read(std::string_view text) {
    engine::json::Reader reader{text};
    if (!reader.Document(top_)) {
      std::string message;
      const std::int32_t line = SplitReaderError(reader.error, message);
      Problem("manifest-json", line, "mod.json is not valid JSON: " + message);
      return false;
    }
    if (top_.kind == Value::Object) return true;
    Problem("manifest-shape", LineOf(top_), "mod.json must be one { ... } block");
    return false;
  }

  // Finds a member's value. Null counts as no value.
  const Value* Find(std::string_view key) const {
    // Because null counts as absent, "id": null is reported as a missing id and not as one of the
    // wrong type.
    const Value* const value = engine::json::Find(top_, key);
    return value == nullptr || value->kind == Value::Null ? nullptr : value;
  }

  // Gives nothing both for a missing key and for a value of the wrong type, but reports only the
  // second. A caller that must tell them apart asks Find. Since each call reports anew, a key
  // should be read through here just once.
  std::optional<Text> WantText(const char* key) {
    const Value* const value = Find(key);
    if (value == nullptr) return std::nullopt;
    if (value->kind == Value::String) return Text{value->text, LineOf(*value)};
    Problem("manifest-type", LineOf(*value), Fmt("\"%s\" must be a text in quotes", key));
    return std::nullopt;
  }

  // Takes a single text as a list of one. On a wrong value it reports once and still returns the
  // texts before it: ["a", 5, "b"] gives a problem for the 5 and a list with only "a".
  std::vector<Text> WantTexts(const char* key) {
    const Value* const value = Find(key);
    if (value == nullptr) return {};
    if (value->kind == Value::String) return {{value->text, LineOf(*value)}};
    std::vector<Text> texts;
    // A value that isn't a list is itself the odd one; in a list, the loop below finds the first
    // item that isn't a text.
    const Value* odd = value->kind == Value::Array ? nullptr : value;
    for (const Value& item : value->items) {
      if (item.kind != Value::String) {
        odd = &item;
        break;
      }
      texts.push_back({item.text, LineOf(item)});
    }
    if (odd != nullptr) {
      Problem("manifest-type", LineOf(*odd), Fmt("\"%s\" must be a text or a list of texts, like [\"a\", \"b\"]", key));
    }
    return texts;
  }

  void WantWholeNumber(const char* key) {
    constexpr double kMost = 1'000'000;
    const Value* const value = Find(key);
    if (value == nullptr) return;
    const double number = value->number;
    // The kind is tested first, since the number means something only for a JSON number. Whole
    // values up to a million either way pass, so 2.0 is fine while 2.5 and 1000001 are not.
    if (value->kind == Value::Number && std::abs(number) <= kMost && number == std::floor(number)) return;
    Problem("manifest-type", LineOf(*value), Fmt("\"%s\" must be a whole number", key));
  }

  void CheckId() {
    // Asked apart from WantText, which returns nothing for a missing id and for one of the wrong
    // type alike. Only the missing one is reported here; WantText reports the other.
    if (Find("id") == nullptr) return Problem("manifest-missing", 0, "mod.json has no \"id\"");
    const std::optional<Text> id = WantText("id");
    if (!id) return;
    // Kept even if the id turns out to be invalid, so the later checks can still compare with what
    // the author wrote.
    own_id_ = id->text;
    if (ValidModId(id->text)) return;
    Problem("manifest-id", id->line,
            id->text.empty()
                ? "\"id\" is empty"
                : Fmt("\"id\" may only have letters, digits, '-', '_' and '.' (it is \"%s\")", id->text.c_str()));
  }

  void CheckGames() {
    const std::vector<Text> games = WantTexts("game");
    // Looked up again because an empty list from WantTexts may mean a missing key, a wrong type or
    // a list without items.
    const Value* const value = Find("game");
    if (value == nullptr) {
      Problem("manifest-missing", 0, "mod.json has no \"game\" (the game ID it is made for, e.g. \"GQVE01\")");
    } else if (games.empty() && FoundNoProblem()) {
      Problem("manifest-missing", LineOf(*value), "\"game\" is an empty list");
    }

    // The first round judges only the form of each code and needs no rules. The second compares it
    // with the discs of the chosen game.
    for (const Text& game : games) {
      if (LooksLikeGame(game.text)) continue;
      Warn("manifest-game", game.line,
           Fmt("\"%s\" is not a game ID: write the whole ID (\"GQVE01\") or its first 3 or 4 letters (\"GQV\" = every "
               "region)",
               game.text.c_str()));
    }
    // Without rules or codes there is nothing to compare with, so only the form has been judged.
    if (rules_ == nullptr || rules_->game_codes.empty()) return;
    for (const Text& game : games) {
      if (IsKnownGame(game.text)) continue;
      Warn("manifest-game", game.line,
           Fmt("\"%s\" is not a disc ID this port knows for %s (%s)", game.text.c_str(), rules_->name.c_str(),
               base::Join(rules_->game_codes, ", ").c_str()));
    }
  }

  // A code is known when the port has a name for it, when it equals one of the rules' codes, or
  // when it covers one of them as a shorter form.
  bool IsKnownGame(const std::string& game) const {
    const std::vector<std::string>& codes = rules_->game_codes;
    return !engine::mods::GameNameOf(game, false).empty() ||
           std::any_of(codes.begin(), codes.end(), [&](const std::string& code) {
             return game == code || engine::mods::GameCodeMatches(game, code);
           });
  }

  // Reads each list once and keeps it, so that a wrong type is reported a single time.
  void ReadRelations() {
    requires_ = WantTexts("requires");
    conflicts_ = WantTexts("conflicts");
    after_ = WantTexts("after");
  }

  // While no id could be read, nothing counts as the mod's own. Otherwise an empty entry would
  // equal the empty own_id_.
  bool IsOwnId(const std::string& id) const { return !own_id_.empty() && id == own_id_; }

  void CheckOtherMods() {
    constexpr const char* kKeys[] = {"before", "works_with", "recommends", "only_with"};
    std::vector<std::vector<Text>> lists;
    // The lists are stored in the order of kKeys, so the index below finds the key's name for the
    // message.
    for (const char* const key : kKeys) lists.push_back(WantTexts(key));
    for (std::size_t i = 0; i < lists.size(); ++i) {
      for (const Text& id : lists[i]) {
        // The form is judged first, so a wrong id gives one problem and isn't also reported as
        // naming the mod itself.
        if (!ValidModId(id.text)) {
          Problem("manifest-relation", id.line,
                  Fmt("\"%s\" has \"%s\", which isn't a mod id", kKeys[i], id.text.c_str()));
        } else if (IsOwnId(id.text)) {
          Problem("manifest-self", id.line, Fmt("\"%s\" names the mod itself", kKeys[i]));
        }
      }
    }
  }

  // A wrong shape, id or type is a problem, because the entry can't be used as written. An address
  // without https is only a warning, and it is looked at only once the entry itself is in order.
  void CheckLinks() {
    const Value* const links = Find("links");
    if (links == nullptr) return;
    if (links->kind != Value::Object) {
      return Problem("manifest-type", LineOf(*links),
                     "\"links\" must be a block like {\"other-mod\": \"https://.../other-mod.update.json\"}");
    }
    for (const auto& [id, address] : links->members) {
      if (!ValidModId(id) || address.kind != Value::String) {
        Problem("manifest-links", LineOf(address),
                Fmt("\"links\" has \"%s\": a mod id and an address in quotes are expected", id.c_str()));
      } else if (!IsHttps(address.text)) {
        Warn("manifest-links-not-https", LineOf(address),
             Fmt("the link for \"%s\" is not an https:// address; the launcher will refuse it", id.c_str()));
      }
    }
  }

  void CheckAuthor() {
    const std::optional<Text> key = WantText("author_key");
    // Exactly 64 characters, and capitals are refused: a key with "AB" in it fails although it is
    // hexadecimal.
    if (key && (key->text.size() != 64 || key->text.find_first_not_of("0123456789abcdef") != std::string::npos)) {
      Problem("manifest-author-key", key->line,
              "\"author_key\" must be 64 lower case hex digits (your public signing key)");
    }
    const std::optional<Text> ns = WantText("label_namespace");
    // "base" needs its own test, which gives it the same problem as a name of the wrong form.
    if (ns && (ns->text == "base" || !engine::mods::ValidNamespace(ns->text))) {
      Problem("manifest-label-namespace", ns->line,
              "\"label_namespace\" must be <author>.<pack>: lower case letters, digits, - and _, one dot between the "
              "two (\"base\" is for the game's own rows)");
    }
  }

  void CheckScriptsAndApplies() {
    const Value* const scripts = Find("scripts");
    if (scripts != nullptr && scripts->kind != Value::Bool) {
      Problem("manifest-type", LineOf(*scripts), "\"scripts\" must be true or false");
    }
    const std::optional<Text> applies = WantText("applies");
    // Only whether the word can be read matters here, so the parsed value is dropped.
    engine::mods::Applies ignored{};
    if (applies && !engine::mods::ParseApplies(applies->text, ignored)) {
      Problem("manifest-applies", applies->line,
              Fmt("\"applies\" must be \"any_time\", \"restart\" or \"new_playthrough\" (it is \"%s\")",
                  applies->text.c_str()));
    }
  }

  // Each requirement is an id and perhaps a condition for the version, as "other-mod >= 1.2".
  void CheckRequires() {
    constexpr std::string_view kOperators[] = {">", "<", "=", ">=", "<=", "=="};
    for (const auto& [entry, line] : requires_) {
      // For "other-mod >= 1.2" name_end is 10, op_end 12 and version_start 13, which gives the
      // name "other-mod " with its blank, the operator ">=" and the version "1.2". Without an
      // operator name_end is the entry's size, and the whole entry is the name.
      const std::size_t name_end = std::min(entry.find_first_of("<=>"), entry.size());
      std::string name = entry.substr(0, name_end);
      // Cuts the blanks before the operator. If the name is empty or all blanks, the search gives
      // npos, which plus 1 wraps to 0, so the name becomes empty and fails the id test below.
      name.resize(name.find_last_not_of(' ') + 1);
      if (name_end < entry.size()) {
        const std::size_t op_end = std::min(entry.find_first_not_of("<=>", name_end), entry.size());
        const std::size_t version_start = std::min(entry.find_first_not_of(' ', op_end), entry.size());
        const std::string_view op = std::string_view(entry).substr(name_end, op_end - name_end);
        // The operator was cut as a run of the three signs, so runs such as "=>" or "<>" get this
        // far and have to be refused here.
        const bool is_operator = std::find(std::begin(kOperators), std::end(kOperators), op) != std::end(kOperators);
        // version_start equals the size when nothing but blanks follows the operator, as in
        // "other-mod >=".
        if (!is_operator || version_start == entry.size()) {
          Problem("manifest-requires", line,
                  Fmt("\"requires\" has \"%s\": write a version condition like \"other-mod >= 1.2\"", entry.c_str()));
        } else if (!IsDottedNumbers(std::string_view(entry).substr(version_start))) {
          Warn("manifest-requires", line, Fmt("the version in \"%s\" is not dotted numbers like 1.2.0", entry.c_str()));
        }
      }
      // Runs whether or not the condition was in order, so one entry can give a problem for each
      // of its halves.
      if (!ValidModId(name)) {
        Problem("manifest-requires", line, Fmt("\"requires\" has \"%s\", which isn't a mod id", entry.c_str()));
        continue;
      }
      if (IsOwnId(name)) Problem("manifest-self", line, "the mod requires itself");
      // Keeps the bare name without its condition, so that "other-mod >= 1.2" is found again when
      // "conflicts" says "other-mod".
      required_ids_.insert(name);
    }
  }

  // Unlike "requires", an entry here has no version condition: the whole text must be an id.
  // Relies on required_ids_ being filled to find a mod that is both needed and refused.
  void CheckConflicts() {
    for (const auto& [id, line] : conflicts_) {
      if (!ValidModId(id)) {
        Problem("manifest-conflicts", line, Fmt("\"conflicts\" has \"%s\", which isn't a mod id", id.c_str()));
        continue;
      }
      if (IsOwnId(id)) Problem("manifest-self", line, "the mod conflicts with itself, so it could never be used");
      if (required_ids_.contains(id)) {
        Problem("manifest-contradiction", line,
                Fmt("\"%s\" is in both \"requires\" and \"conflicts\": the mod could never be used", id.c_str()));
      }
    }
  }

  void CheckAfter() {
    for (const auto& [id, line] : after_) {
      if (!ValidModId(id)) {
        Problem("manifest-after", line, Fmt("\"after\" has \"%s\", which isn't a mod id", id.c_str()));
      } else if (IsOwnId(id)) {
        Problem("manifest-self", line, "\"after\" names the mod itself");
      }
    }
  }

  void CheckVersionAndUpdates() {
    // Uses Find and not WantText, because Run has already read "version" that way and a wrong type
    // would be reported twice.
    const Value* const version = Find("version");
    const bool has_version = version != nullptr && version->kind == Value::String;
    if (has_version && !IsDottedNumbers(version->text)) {
      Warn("version-format", LineOf(*version),
           Fmt("the version \"%s\" is not dotted numbers like 1.2.0; the port compares versions number by number, so "
               "other forms compare as plain text",
               version->text.c_str()));
    }

    const std::optional<Text> updates = WantText("updates");
    // A missing version is only a note while the mod has no updates. With "updates" set it becomes
    // the warning below, as versions are what an update is compared by.
    if (!updates) {
      if (!has_version)
        Note("no-version", "mod.json has no \"version\"; add one so players can tell which one they have");
      return;
    }
    const std::string& address = updates->text;
    if (!has_version) {
      Warn("updates-no-version", updates->line,
           "\"updates\" is set but there is no \"version\": the launcher can't tell whether an update is newer");
    }
    if (address.find_first_of(" \t\r\n") != std::string::npos || address.find("://") == std::string::npos) {
      Warn("updates-url", updates->line,
           Fmt("\"updates\" (\"%s\") does not look like a web address (https://...)", address.c_str()));
    } else if (!IsHttps(address)) {
      Warn("updates-not-https", updates->line,
           Fmt("\"updates\" (\"%s\") is not an https:// address; updates must come over https", address.c_str()));
    }
  }

  // A key that begins with "_" is the author's own remark.
  void CheckUnknownKeys() {
    const std::vector<std::string>& known = KnownKeys();
    for (const std::string& key : top_.keys) {
      // The comparison heeds case, so "Name" is reported as unknown, with "name" as the hint.
      if (key.empty() || key[0] == '_' || std::find(known.begin(), known.end(), key) != known.end()) continue;
      // Searches top_ directly, because the member Find gives nullptr for a key that is set to
      // null, and the result is dereferenced here.
      Warn("manifest-unknown-field", LineOf(*engine::json::Find(top_, key)),
           Fmt("\"%s\" is not a field the port knows; it is ignored%s", key.c_str(), DidYouMean(key, known).c_str()));
    }
  }

  void NoteMissingKeys() {
    if (!top_.members.contains("name")) Note("no-name", "mod.json has no \"name\"; the id is shown instead");
    if (!top_.members.contains("author")) Note("no-author", "mod.json has no \"author\"");
    if (!top_.members.contains("description")) Note("no-description", "mod.json has no \"description\"");
  }

  // Lets the game's own parser have the last word. Only a manifest it accepts reaches the report,
  // together with has_manifest. Its refusal is passed on only if this check found no problem, as
  // it would most likely repeat one already told.
  void AskTheGame(std::string_view text) {
    engine::mods::Manifest manifest;
    std::string error;
    if (engine::mods::ParseManifest(text, manifest, error)) {
      report_.manifest = std::move(manifest);
      report_.has_manifest = true;
    } else if (FoundNoProblem()) {
      Problem("manifest-engine", 0, "the game would refuse mod.json: " + error);
    }
  }

  // May be null when no game's rules were given; CheckGames then skips the comparison with known
  // discs.
  const GameRules* rules_;
  Report& report_;
  std::size_t problems_before_;
  Value top_;
  std::string own_id_;
  std::vector<Text> requires_;
  std::vector<Text> conflicts_;
  std::vector<Text> after_;
  std::set<std::string> required_ids_;
};

// Counts how many letters have to be added, left out or changed to make one word of the other.
std::size_t EditDistance(std::string_view a, std::string_view b) {
  // One row of the usual table is enough. After i letters of a, row[j] holds the cost of turning
  // them into the first j letters of b. At the start that is j, since from nothing each letter has
  // to be added.
  std::vector<std::size_t> row(b.size() + 1);
  for (std::size_t j = 0; j < row.size(); ++j) row[j] = j;
  for (std::size_t i = 0; i < a.size(); ++i) {
    // Holds the value of the row before at the column to the left, which row[0] is about to lose.
    std::size_t diagonal = row[0];
    row[0] = i + 1;
    for (std::size_t j = 0; j < b.size(); ++j) {
      const std::size_t changed = diagonal + (a[i] == b[j] ? 0 : 1);
      // Saves the old value before the next line overwrites it. There, diagonal + 1 stands for
      // leaving out a[i] and row[j] + 1 for adding b[j]. For "ab" and "b" the row goes from 0 1 to
      // 1 1 and then 2 1, so the distance is 1.
      diagonal = row[j + 1];
      row[j + 1] = std::min({changed, diagonal + 1, row[j] + 1});
    }
  }
  return row.back();
}

} // namespace

// Adds its findings to the report, and fills the report's manifest only if the game's parser
// accepts the text.
void CheckManifest(const Options& options, Report& report, std::string_view text) {
  ManifestCheck(options.rules, report).Run(text);
}

// Finds the candidate at most two changes away, without regard to case, and returns it in its own
// spelling: "autor" gives "author", "requries" gives "requires". Returns an empty text when
// nothing is that near.
std::string Closest(std::string_view word, const std::vector<std::string>& candidates) {
  constexpr std::size_t kTooFar = 3;
  const std::string lower = base::AsciiLower(word);
  std::size_t best = kTooFar;
  std::string closest;
  for (const std::string& candidate : candidates) {
    // Words that differ so much in length can't be close, and the word may be as long as a file.
    if (std::max(lower.size(), candidate.size()) - std::min(lower.size(), candidate.size()) >= kTooFar) continue;
    const std::size_t distance = EditDistance(lower, base::AsciiLower(candidate));
    // An equal distance doesn't replace the earlier find, so the first of two equally near
    // candidates wins.
    if (distance >= best) continue;
    best = distance;
    closest = candidate;
  }
  return closest;
}

// Gives a piece to hang at the end of a message, with its own leading blank, or an empty text, so
// callers can append it without a test.
std::string DidYouMean(std::string_view word, const std::vector<std::string>& candidates) {
  const std::string closest = Closest(word, candidates);
  return closest.empty() ? "" : " (did you mean \"" + closest + "\"?)";
}

} // namespace engine::modcheck
