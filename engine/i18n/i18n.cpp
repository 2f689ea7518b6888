/*
 * Looks texts up in a table that is swapped as a whole when the language changes. SetLanguage
 * chooses a catalogue, Parse turns it into a table and Use publishes that through an atomic
 * pointer, which Tr reads without a lock. On the way in, MayStandFor drops translations that would
 * make printf take other arguments than the key does, so Tr needs no check of its own. A null
 * pointer means that there is nothing to look up, and Tr then gives the key without its
 * identifier.
 */
#include "engine/i18n/i18n.h"

#include "base/files.h"
#include "engine/i18n/text.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

namespace engine::i18n {
namespace {

constexpr std::uint64_t kLongestCatalogue = 64 << 20;
constexpr std::size_t kLongestTranslation = 8 << 10;
constexpr std::size_t kLongestLayout = 4; // the "-5.2" of "%-5.2f"; more digits could ask for gigabytes of blanks

// Together with std::equal_to<> this lets `find` take a string_view without making a string first.
struct TextHash {
  using is_transparent = void;
  std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>{}(text); }
};
using Table = std::unordered_map<std::string, std::string, TextHash, std::equal_to<>>;

// Texts of an earlier table may still be on the screen or with a worker, so tables are replaced, never changed or
// freed.
std::atomic<const Table*> sTable{nullptr};
// Only ever points to the literals that CodeOf returns, so it needs no owner.
std::atomic<const char*> sLanguage{"en"};
std::atomic<bool> sLog{false};

void Use(Table table) {
  static std::mutex lock;
  // Never destroyed, so that other threads can still read texts while the process ends. The lock
  // guards this list; readers use the atomic pointer alone.
  static auto& kept = *new std::vector<const Table*>;
  const std::lock_guard guard(lock);
  kept.push_back(new Table(std::move(table)));
  // An empty table counts as none, which also keeps Tr from logging every text as missing.
  sTable = kept.back()->empty() ? nullptr : kept.back();
}

const char* CodeOf(std::string_view code) {
  if (code == "de" || code == "ge") return "de";
  if (code == "fr") return "fr";
  if (code == "it") return "it";
  if (code == "es" || code == "sp") return "es";
  if (code == "ja" || code == "jp") return "ja";
  return "en";
}

// Knows only a backslash with "n" or with another backslash; before anything else, or at the end,
// it stays as it is. Both characters are consumed at once, so two backslashes and an "n" give a
// backslash and an "n", not a line break.
std::string Unescape(std::string_view text) {
  std::string out;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char next = i + 1 < text.size() ? text[i + 1] : '\0';
    if (text[i] == '\\' && (next == 'n' || next == '\\')) {
      out += next == 'n' ? '\n' : '\\';
      ++i;
    } else {
      out += text[i];
    }
  }
  return out;
}

struct Directive {
  std::size_t number = 0; // the 2 of "%2$s"; 0 without one
  std::string takes;      // each `*`, the length and the conversion
};

// Reads the text behind a percent sign, and moves on past the directive.
Directive ReadDirective(std::string_view& text) {
  const auto take_while = [&text](std::string_view characters) {
    const std::string_view taken = text.substr(0, text.find_first_not_of(characters));
    text.remove_prefix(taken.size());
    return taken;
  };
  Directive directive;
  if (text.size() > 1 && text[0] >= '1' && text[0] <= '9' && text[1] == '$') {
    directive.number = static_cast<std::size_t>(text[0] - '0');
    text.remove_prefix(2);
  }
  const std::string_view layout = take_while("-+ #0123456789.'*");
  if (layout.size() > kLongestLayout) return {.takes = "?"};
  // Flags, width and precision are dropped, so a translation may change them: "%5.1f" and "%.2f"
  // both take "f". Each `*` stays, because it takes an argument of its own: "%-*.*f" gives "**f".
  // The length stays too, as "%d" and "%ld" read different types.
  directive.takes.assign(static_cast<std::size_t>(std::ranges::count(layout, '*')), '*');
  directive.takes += take_while("hljztL");
  directive.takes += text.empty() ? '?' : text.front();
  text.remove_prefix(text.empty() ? 0 : 1);
  return directive;
}

// Tells what printf would take of each argument. Nothing when some directives are numbered and others aren't, or when
// there isn't one for each argument.
std::optional<std::vector<std::string>> Arguments(std::string_view text) {
  std::vector<Directive> directives;
  for (std::size_t at = text.find('%'); at != text.npos; at = text.find('%')) {
    text.remove_prefix(at + 1);
    Directive directive = ReadDirective(text);
    // "%%" prints a percent sign and takes no argument.
    if (directive.number != 0 || directive.takes != "%") directives.push_back(std::move(directive));
  }
  const bool numbered = std::ranges::any_of(directives, &Directive::number);
  // Unnumbered directives all have 0, and the stable sort keeps them in the order in which printf
  // takes their arguments.
  std::ranges::stable_sort(directives, {}, &Directive::number);
  std::vector<std::string> arguments;
  for (Directive& directive : directives) {
    // The sorted numbers have to be exactly 1, 2, 3 and so on. An unnumbered directive among them
    // sorts to the front with its 0 and fails, as do a gap and a number used twice.
    if (numbered && (directive.number != arguments.size() + 1 || directive.takes.starts_with('*'))) return std::nullopt;
    arguments.push_back(std::move(directive.takes));
  }
  return arguments;
}

// "Speedrun 100% checklist" is no format, though printf would find a directive in it.
bool IsFormat(std::string_view key) {
  for (std::size_t i = key.find('%'); i != key.npos; i = key.find('%', i + 1)) {
    // A percent sign before a blank or at the end doesn't make a format, but "%%" does.
    if (i + 1 < key.size() && key[i + 1] != ' ') return true;
  }
  return false;
}

// Tells whether the translation may stand for the key. A zero byte would hide the directives behind it from printf.
bool MayStandFor(std::string_view key, std::string_view translation) {
  if (translation.empty() || translation.size() > kLongestTranslation) return false;
  if (translation.find('\0') != translation.npos) return false;
  // Order may change if the numbers say so: "%s: %d" and "%2$d %1$s" both give "s", "d". For a key
  // that is no format, percent signs in the translation don't matter.
  return !IsFormat(key) || Arguments(key) == Arguments(translation);
}

// A line with "= " sets the key and the next line with ">" its translation; lines of other kinds
// are passed over, even between the two. When a key comes twice, the later translation wins, but
// `count` goes up for both.
Table Parse(std::string_view catalogue, std::size_t& count) {
  Table table;
  count = 0;
  std::optional<std::string> key;
  while (!catalogue.empty()) {
    const std::size_t end = catalogue.find('\n');
    std::string_view line = catalogue.substr(0, end);
    catalogue.remove_prefix(end == catalogue.npos ? catalogue.size() : end + 1);
    if (line.ends_with('\r')) line.remove_suffix(1);

    if (line.starts_with("= ")) {
      key = Unescape(line.substr(2));
    } else if (line.starts_with('>') && key) {
      // The blank behind ">" is optional. A ">" alone gives an empty translation, which is
      // refused, so the text stays in English.
      line.remove_prefix(line.starts_with("> ") ? 2 : 1);
      std::string translation = Unescape(line);
      if (MayStandFor(*key, translation)) {
        table.insert_or_assign(std::move(*key), std::move(translation));
        ++count;
      }
      // Ends the pair whether or not the translation was taken, so a second ">" line without a new
      // key is ignored.
      key.reset();
    }
  }
  return table;
}

// Reads the catalogue that a translator works on, in place of the built-in one.
std::optional<std::string> CatalogueFile(const char* code) {
  const char* const folder = std::getenv("ZORV_LOCALE_DIR");
  if (folder == nullptr || *folder == '\0') return std::nullopt;
  std::error_code error;
  return base::ReadTextFile(std::string(folder) + "/" + code + ".txt", kLongestCatalogue, error);
}

} // namespace

bool SetLanguage(std::string_view code) {
  const char* const language = CodeOf(code);
  sLanguage = language;
  sLog = std::getenv("ZORV_LOCALE_LOG") != nullptr;
  // The keys are the English texts, so English needs no table.
  if (std::string_view(language) == "en") {
    sTable = nullptr;
    return false;
  }
  std::size_t count = 0;
  const std::optional<std::string> file = CatalogueFile(language);
  Use(Parse(file ? std::string_view(*file) : EmbeddedLocaleText(language), count));
  // The language stays set even when its catalogue had no usable text; only the result tells.
  return count > 0;
}

const char* Language() { return sLanguage; }

const char* LanguageName(std::string_view code) {
  const std::string_view language = CodeOf(code);
  if (language == "de") return "Deutsch";
  if (language == "es") return "Español";
  if (language == "fr") return "Français";
  if (language == "it") return "Italiano";
  if (language == "ja") return "日本語";
  return "English";
}

// Returns the argument itself when there is no "##", so the result then lives as long as the
// caller's text. Otherwise each distinct key gets one copy that is never freed. Entries of a
// std::map don't move, so earlier pointers outlast later insertions.
const char* PlainCstr(const char* text) {
  const std::string_view whole = text;
  const std::string_view plain = PlainOf(whole);
  if (plain.size() == whole.size()) return text;
  static std::mutex lock;
  static auto& sPlain = *new std::map<std::string, std::string, std::less<>>;
  const std::lock_guard guard(lock);
  const auto known = sPlain.find(whole);
  return (known != sPlain.end() ? known : sPlain.emplace(whole, plain).first)->second.c_str();
}

const char* Tr(const char* text) {
  if (text == nullptr) return "";
  // Read once, because another thread may swap the table between the check and the search. The old
  // table stays readable.
  const Table* const table = sTable;
  if (table == nullptr) return PlainCstr(text);
  const auto found = table->find(std::string_view(text));
  if (found != table->end()) return found->second.c_str();
  if (sLog) std::fprintf(stderr, "[locale] no %s text for: %s\n", Language(), text);
  return PlainCstr(text);
}

// Gives a copy, and unlike the other overload doesn't log a missing text.
std::string Tr(const std::string& text) {
  const Table* const table = sTable;
  if (table != nullptr) {
    const auto found = table->find(text);
    if (found != table->end()) return found->second;
  }
  return std::string(PlainOf(text));
}

// Leaves the language's code as it was; the table stays in use until the next one replaces it.
std::size_t ParseForTest(std::string_view catalogue) {
  std::size_t count = 0;
  Use(Parse(catalogue, count));
  return count;
}

} // namespace engine::i18n
