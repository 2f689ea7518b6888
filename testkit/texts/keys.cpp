/*
 * Collects the texts that need a translation, from the source code and from the settings. For
 * code, TokensOf cuts a file into tokens, and KeysInCode picks string literals by the bracket they
 * stand in, as judged by BracketAt. It is a search by pattern and no C++ parser, so a new way to
 * mark a text must be added to BracketAt. AllKeys joins both sources and drops repeated texts.
 */
#include "testkit/texts/keys.h"

#include "base/files.h"
#include "engine/settings_ui/controls_panel.h"
#include "games/zorv/settings/zorv_settings.h"

#include <algorithm>
#include <set>
#include <stdexcept>

namespace testkit::texts {
namespace {

namespace fs = std::filesystem;

constexpr std::uint64_t kLongestSource = 1 << 20;
constexpr std::string_view kWordCharacters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_";

// A word, a number, one sign, or the text of neighbouring string literals.
struct Token {
  std::string text;
  bool is_string = false;

  // A string literal never matches, so the text "Tr" isn't taken for the word Tr.
  bool Is(std::initializer_list<std::string_view> any) const {
    return !is_string && std::ranges::find(any, text) != any.end();
  }
};

void SkipPast(std::string_view& code, std::string_view end) {
  const std::size_t found = code.find(end);
  // Without an end mark the rest of the code is dropped, so the loop in TokensOf still comes to
  // its end.
  code.remove_prefix(found == code.npos ? code.size() : found + end.size());
}

// Takes a string literal from its opening quotation mark on. Texts for players use no escapes with digits.
std::string TakeQuoted(std::string_view& code) {
  std::string text;
  std::size_t at = 1;
  for (; at < code.size() && code[at] != code.front(); ++at) {
    // The backslash is stepped over and the character behind it is kept, so an escaped quotation
    // mark doesn't end the text. Only `n` is changed, into a line break.
    const bool is_escape = code[at] == '\\' && ++at < code.size();
    if (at < code.size()) text += is_escape && code[at] == 'n' ? '\n' : code[at];
  }
  code.remove_prefix(std::min(at + 1, code.size()));
  return text;
}

std::string TakeWordOrSign(std::string_view& code) {
  const bool is_number = code.front() >= '0' && code.front() <= '9'; // a number may hold such a mark: 1'000
  // Without the extra mark, 1'000 would end at 1, and the rest would be read as a character
  // literal that swallows the code behind it.
  const std::size_t end = code.find_first_not_of(std::string(kWordCharacters) + (is_number ? "'" : ""));
  // For a sign the search stops at 0, and the maximum makes it one character. At least one is
  // always taken, or TokensOf would never end.
  const std::string_view word = code.substr(0, std::max<std::size_t>(end, 1));
  code.remove_prefix(word.size());
  return std::string(word);
}

std::vector<Token> TokensOf(std::string_view code) {
  std::vector<Token> tokens;
  while (!code.empty()) {
    if (code.front() == ' ' || code.front() == '\n') {
      code.remove_prefix(1);
    } else if (code.starts_with("//") || code.starts_with("/*")) {
      SkipPast(code, code[1] == '/' ? "\n" : "*/");
    } else if (code.starts_with("R\"")) {
      // The end mark is put together from the delimiter: R"x( ends at )x". This test comes before
      // the one for words, which would take the R alone. Raw strings leave no token.
      SkipPast(code, ")" + std::string(code.substr(2, code.find('(') - 2)) + "\"");
    } else if (code.front() == '\'') {
      TakeQuoted(code);
    } else if (code.front() == '"') {
      // Literals side by side become one token, as the compiler joins them: "Save " "now" is the
      // key "Save now". A comment between them doesn't part them.
      if (tokens.empty() || !tokens.back().is_string) tokens.push_back({.is_string = true});
      tokens.back().text += TakeQuoted(code);
    } else {
      tokens.push_back({TakeWordOrSign(code)});
    }
  }
  return tokens;
}

// The meaning of the literals in a bracket.
enum class Bracket { kOther, kKey, kKeyAndArguments };

// The kind of the bracket that opens at `i`.
Bracket BracketAt(const std::vector<Token>& tokens, std::size_t i) {
  if (tokens[i - 1].Is({"Tr", "TrLbl", "TrLater"})) return Bracket::kKey;
  if (i > 1 && tokens[i - 2].Is({"Text"})) return Bracket::kKeyAndArguments; // the bracket sets up a variable
  // Signs are single tokens, so `->` ends in ">".
  const bool is_member = i > 1 && tokens[i - 2].Is({".", ">"});
  // For the same reason, `Definition::Text(` has Definition four tokens before the bracket.
  const bool is_setting = i > 3 && tokens[i - 4].Is({"Definition"}); // a setting's texts have the type `Text`
  return tokens[i - 1].Is({"Text"}) && !is_member && !is_setting ? Bracket::kKeyAndArguments : Bracket::kOther;
}

std::set<fs::path> SourceFiles() {
  // The set sorts the paths, so the order of the keys doesn't depend on how the system lists a
  // folder.
  std::set<fs::path> files;
  for (const char* top : {"launcher", "engine", "games"}) {
    for (fs::recursive_directory_iterator entry(Repository() / top), end; entry != end; ++entry) {
      const fs::path& path = entry->path();
      if (path.filename() == "tests") entry.disable_recursion_pending();
      if (path.extension() == ".cpp" || path.extension() == ".h") files.insert(path);
    }
  }
  return files;
}

void AddKeysOfCode(std::vector<Key>& keys) {
  for (const fs::path& file : SourceFiles()) {
    std::error_code error;
    const std::optional<std::string> code = base::ReadTextFile(file, kLongestSource, error);
    // Skipping the file would lose its keys unnoticed, so a file that can't be read or is too long
    // stops the run.
    if (!code) throw std::runtime_error(file.string() + ": " + error.message());
    for (const std::string& text : KeysInCode(*code)) keys.push_back({text, file.lexically_relative(Repository())});
  }
}

// Whether a page has a row for the setting. Most settings of the controls have none: their texts are put together for
// each controller.
bool HasRow(const engine::settings::Definition& setting) {
  if (!setting.id.starts_with("keyboard") && !setting.id.starts_with("gamepad")) return !setting.testing;
  // A setting of the controls counts only when it is among the stick settings.
  const std::vector<std::string> shown = engine::settings_ui::StickSettings(0);
  return std::ranges::find(shown, setting.id) != shown.end();
}

void AddKeysOfSettings(std::vector<Key>& keys) {
  engine::settings::Registry registry;
  zorv_settings::Register(registry);
  for (const auto& entry : registry.entries) {
    const engine::settings::Definition& setting = entry.def;
    if (!HasRow(setting)) continue;
    const auto add = [&](const std::string& text) { keys.push_back({text, "the setting " + setting.id}); };
    add(setting.name);
    add(setting.help);
    for (const engine::settings::Choice& choice : setting.choices) add(choice.label);
    for (const auto& [number, name] : setting.int_names) add(name);
  }
}

} // namespace

fs::path Repository() { return REPOSITORY; }

std::vector<std::string> KeysInCode(std::string_view code) {
  const std::vector<Token> tokens = TokensOf(code);
  std::vector<std::string> keys;
  std::vector<Bracket> open;
  // The first and last tokens are left out, so `before` and `after` exist, and BracketAt can look
  // one token back.
  for (std::size_t i = 1; i + 1 < tokens.size(); ++i) {
    const Token &before = tokens[i - 1], &token = tokens[i], &after = tokens[i + 1];
    if (token.Is({"("})) open.push_back(BracketAt(tokens, i));
    if (token.Is({")"}) && !open.empty()) open.pop_back();
    if (!token.is_string || open.empty()) continue;
    // In Tr(on ? "On" : "Off") both literals are arms and become keys. In Tr(Name("x")) the
    // innermost bracket is Name's, so "x" isn't one.
    const bool is_arm = before.Is({"(", "?", ":"}) && after.Is({")", ":"});
    // Text("%d saves", "x") gives only the first literal; the others are arguments.
    const bool is_first = before.Is({"("}) && after.Is({")", ","});
    if (open.back() == Bracket::kKey ? is_arm : open.back() == Bracket::kKeyAndArguments && is_first) {
      keys.push_back(token.text);
    }
  }
  return keys;
}

std::vector<Key> AllKeys() {
  std::vector<Key> keys;
  AddKeysOfCode(keys);
  AddKeysOfSettings(keys);
  // The empty text counts as seen, which drops settings without a help text, for instance.
  std::set<std::string> seen = {""};
  // The first key with a text stays, so a text in both code and settings is listed under its
  // source file. The set is captured by reference, because the algorithm may copy the function.
  std::erase_if(keys, [&](const Key& key) { return !seen.insert(key.text).second; });
  return keys;
}

} // namespace testkit::texts
