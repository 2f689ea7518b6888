#include "engine/formats/cmr/rows/texts.h"

#include "base/split.h"
#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/names.h"

#include <algorithm>

namespace cmr {
namespace {

const LangRow kMachineLabel = {"tm_label", "TM", {"MT", "CT", "TM", "MT", "わざマシン"}};
const LangRow kNotBuiltYetRow = {"sys",
                                 kNotBuiltYet,
                                 {"Aún no creado: no hace nada.", "Pas encore créé : sans effet.",
                                  "Noch nicht gebaut: ohne Wirkung.", "Non ancora creato: nessun effetto.",
                                  "まだ\u3000ない\u3000こうかなし"}};

std::optional<std::string> wrapped_doc(const PackContent& content, const std::string& move, std::size_t width,
                                       std::size_t max_lines) {
  if (content.docs.empty()) return std::nullopt;
  const auto found = content.docs.find(move);
  if (found == content.docs.end()) throw Fail("no description for the move " + move);
  return wrap(found->second, width, max_lines);
}

} // namespace

const Translations* gen4_lang_row(const PackContent& content, std::string_view group, std::string_view key) {
  if (content.lang_rows.empty()) return nullptr;
  const auto matches = [&](const LangRow& row) { return row.key == key && row.group == group; };
  for (const LangRow* own : {&kMachineLabel, &kNotBuiltYetRow}) {
    if (matches(*own)) return &own->texts;
  }
  const auto found = std::ranges::find_if(content.lang_rows, matches);
  if (found == content.lang_rows.end()) throw Fail("no translation row " + std::string(group) + " " + std::string(key));
  return &found->texts;
}

void gen4_add_lang_fields(Json& object, std::initializer_list<LangField> fields) {
  for (std::size_t language = 0; language < kLangCodes.size(); ++language) {
    for (const LangField& field : fields) {
      if (field.texts == nullptr) continue;
      object.set(std::string(field.name) + "." + std::string(kLangCodes[language]), (*field.texts)[language]);
    }
  }
}

std::string gen4_tm_name(int language, int number) {
  constexpr std::uint32_t kFullWidthZero = 0xFF10;
  std::string name = list_at(kMachineLabel.texts, language);
  const std::string digits = base::Fmt("%02d", number);
  if (list_at(kLangCodes, language) != "jp") return name + digits;
  for (const char digit : digits) base::AppendUtf8(kFullWidthZero + static_cast<std::uint32_t>(digit - '0'), name);
  return name;
}

std::string gen4_move_name_text(std::string_view name) { return upper_case(name); }

std::optional<std::string> gen4_move_doc(const PackContent& content, const std::string& move) {
  return wrapped_doc(content, move, 28, 2);
}

std::optional<std::string> gen4_item_doc(const PackContent& content, const std::string& move) {
  return wrapped_doc(content, move, 19, 3);
}

std::string wrap(std::string_view text, std::size_t width, std::size_t max_lines) {
  std::vector<std::string> lines(1);
  for (const std::string& word : base::Split(text, ' ')) {
    std::string& line = lines.back();
    if (line.empty()) {
      line = word;
    } else if (line.size() + 1 + word.size() <= width) {
      line += ' ' + word;
    } else {
      lines.push_back(word);
    }
  }
  if (std::ranges::any_of(lines, [&](const std::string& line) { return line.size() > width; })) {
    throw Fail("a move description line is too long: " + std::string(text));
  }
  if (lines.size() > max_lines) throw Fail("a move description has too many lines: " + std::string(text));
  return base::Join(lines, "{00}");
}

} // namespace cmr
