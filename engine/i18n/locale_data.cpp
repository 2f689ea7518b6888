// Builds the catalogues of locales/ into the program as they are.
#include "engine/i18n/i18n.h"

#define CATALOGUE(code)                                                                                                \
  asm(".section .rodata\n"                                                                                             \
      "locale_" #code ": .incbin \"" LOCALES_DIR "/" #code ".txt\"\n"                                                  \
      "locale_" #code "_end:\n"                                                                                        \
      ".previous\n");                                                                                                  \
  extern const char locale_##code[] asm("locale_" #code);                                                              \
  extern const char locale_##code##_end[] asm("locale_" #code "_end");

namespace engine::i18n {
namespace {

CATALOGUE(de)
CATALOGUE(es)
CATALOGUE(fr)
CATALOGUE(it)
CATALOGUE(ja)

struct Locale {
  std::string_view code;
  const char* text;
  const char* end;
};
const Locale kEmbeddedLocales[] = {{"de", locale_de, locale_de_end},
                                   {"es", locale_es, locale_es_end},
                                   {"fr", locale_fr, locale_fr_end},
                                   {"it", locale_it, locale_it_end},
                                   {"ja", locale_ja, locale_ja_end}};

} // namespace

std::string_view EmbeddedLocaleText(std::string_view code) {
  for (const Locale& locale : kEmbeddedLocales) {
    if (locale.code == code) return {locale.text, static_cast<std::size_t>(locale.end - locale.text)};
  }
  return {};
}

} // namespace engine::i18n
