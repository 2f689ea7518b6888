// Puts texts into the player's language. The English text is the key: `Tr` gives its translation, or the text itself
// where there is none. Everything here may be called from any thread, and every text that it returns stays valid to the
// process's end.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace engine::i18n {

// Takes de, es, fr, it, ja (and ge, sp, jp); anything else is English. True when the language has texts.
bool SetLanguage(std::string_view code);
const char* Language();

// Names the language in that language.
const char* LanguageName(std::string_view code);

// A label may carry "##" and an identifier: both belong to the key, neither is ever shown.
[[gnu::format_arg(1)]] const char* Tr(const char* text);
std::string Tr(const std::string& text);

// Marks a text that goes through `Tr` elsewhere, so that `script/texts` finds it.
[[gnu::format_arg(1)]] constexpr const char* TrLater(const char* text) { return text; }

// Gives a key without its "##" and identifier.
constexpr std::string_view PlainOf(std::string_view text) { return text.substr(0, text.find("##")); }

// Gives the catalogue that is built into the program; empty for other codes.
std::string_view EmbeddedLocaleText(std::string_view code);

// Replaces the texts in use and returns how many the catalogue holds.
std::size_t ParseForTest(std::string_view catalogue);

} // namespace engine::i18n
