/*
 * Checks the way from literals in code to translated catalogues. Small made-up inputs test the
 * scanner and the rewriting of entries; then the real keys are held against the embedded catalogue
 * of each language, with the launcher's body font loaded to see whether it can draw them.
 */
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/style.h"
#include "testkit/texts/catalogue.h"

#include <gmock/gmock.h>

namespace testkit::texts {
namespace {

using testing::ElementsAre;

TEST(Keys, AreTheLiteralsThatGetTranslated) {
  // The quotes in '"' and the one in 1'000 must not open a literal, and neighbouring literals join
  // even across a comment.
  EXPECT_THAT(KeysInCode(R"code(
      // Tr("a comment")
      Fmt(Tr("one \"%s\"" /* goes on */ "\n" "a\\b"), "an argument", '"', 1'000, R"(Tr("raw"))");
      TrLbl(id == "a condition" ? "yes" : Has("a name") ? "maybe" : "no");
      {"id", i18n::TrLater("later")}, Tr(name + "##key"), NoTr("other");
      const Text reason("why");
      return Text("%d of %s", 1, Text("a name"), is_new ? "x" : "y"), settings.Text("an id"), Definition::Text("an id");
      )code"),
              ElementsAre("one \"%s\"\na\\b", "yes", "maybe", "no", "later", "why", "%d of %s", "a name"));
}

TEST(Catalogues, KeepTheirTranslationsWhenTheCodeChanges) {
  const std::vector<Key> keys = {{"new", "a.cpp"}, {"kept\n ", "a.cpp"}, {"%s", "b.cpp"}};
  // The entry "gone" has no key and is dropped, "new" gets an empty line to fill in, and ">%d\r\n"
  // comes out as "> %d\n".
  const std::string text = CatalogueText(keys, EntriesOf("= %s\n>%d\r\n= gone\n> weg\n= kept\\n \n> bleibt \n"));
  EXPECT_THAT(text, testing::EndsWith("\n# a.cpp\n= new\n>\n= kept\\n \n> bleibt \n\n# b.cpp\n= %s\n> %d\n"));
  // Writing what was just read must change nothing.
  EXPECT_EQ(CatalogueText(keys, EntriesOf(text)), text);
}

bool CanDraw(const ImFont& font, std::string_view text) {
  while (!text.empty()) {
    const auto [character, size] = base::NextCharacter(text);
    // The range is checked before the cast, since a 16-bit ImWchar would turn 0x1F600 into 0xF600
    // and find another glyph.
    if (size == 0 || character > IM_UNICODE_CODEPOINT_MAX) return false;
    if (font.FindGlyphNoFallback(static_cast<ImWchar>(character)) == nullptr) return false;
    text.remove_prefix(size);
  }
  return true;
}

void ExpectComplete(const char* language, const std::vector<Key>& keys, const ImFont& font) {
  SCOPED_TRACE(std::string(language) + ".txt; script/texts brings its entries up to date");
  Entries entries = EntriesOf(engine::i18n::EmbeddedLocaleText(language));
  for (const Key& key : keys) {
    const std::string escaped = Escaped(key.text);
    // A missing entry is added as an empty one here, so it's reported like an untranslated one.
    const std::string translation = entries[escaped];
    entries.erase(escaped);
    if (translation.empty()) {
      ADD_FAILURE() << "no translation of \"" << escaped << "\" (" << key.source << ")";
    } else if (engine::i18n::ParseForTest(EntryText(escaped, translation)) == 0) {
      ADD_FAILURE() << "other directives than in \"" << escaped << "\"";
    } else if (!CanDraw(font, translation)) {
      ADD_FAILURE() << "the fonts lack a character of the translation of \"" << escaped << "\"";
    }
  }
  // Each key has removed its entry, so what is left belongs to no text of the code.
  for (const auto& entry : entries) ADD_FAILURE() << "the code has no \"" << entry.first << "\"";
}

TEST(Catalogues, TranslateEveryTextOfTheCodeAndNoOther) {
  ImGui::CreateContext();
  // Without a name, ImGui neither reads nor writes a settings file.
  ImGui::GetIO().IniFilename = nullptr;
  const launcher::Fonts fonts = launcher::LoadFonts(1);
  // Glyphs can be looked up only once the atlas is built, and it has to be built after the fonts
  // are added.
  ImGui::GetIO().Fonts->Build();
  const std::vector<Key> keys = AllKeys();
  for (const char* language : kLanguages) ExpectComplete(language, keys, *fonts.body);
  ImGui::DestroyContext();
}

} // namespace
} // namespace testkit::texts
