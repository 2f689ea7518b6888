// Tells the files that describe the whole pack of the forms, and writes their report.
#include "engine/formats/cmr/pack/archives.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/packs/abilities.h"
#include "engine/formats/n3ds/packs/forms/internal.h"
#include "engine/formats/n3ds/packs/model_files.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <ranges>

namespace n3ds::forms {
namespace {

using cmr::Json;

constexpr std::string_view kModelLine = "pkx ";

// Each byte becomes the code point of the same value, as Latin-1 defines it: 0xE9 turns into
// U+00E9, two bytes in UTF-8. The cast to unsigned char matters where char is signed, since a byte
// from 0x80 on would otherwise widen into a huge code point.
std::string from_latin1(std::string_view bytes) {
  std::u32string codes;
  for (const char byte : bytes) codes += static_cast<unsigned char>(byte);
  return to_utf8(codes);
}

long number_at(const std::string& line, std::size_t start) { return std::strtol(line.c_str() + start, nullptr, 10); }

std::set<int> new_abilities_of(const std::vector<Prep>& forms) {
  std::set<int> abilities;
  for (const Prep& form : forms) {
    for (const int ability : ints_of(jget(form.row, "tokuseiDataId"))) {
      if (ability >= kFirstNewAbility) abilities.insert(ability);
    }
  }
  return abilities;
}

} // namespace

// Starts one below the model number of the first Gen 5 species, so a pack without model lines
// still gets a number from that range. The lines need not be in order: with 838 before 600 the
// result is 839.
int TableLines::next_model_number() const {
  constexpr long kHighest = 0xFFFF; // what a species row can hold
  long last = gen57_model_number(kFirstGen57Species) - 1;
  for (const std::string& line : models) last = std::max(last, number_at(line, kModelLine.size()));
  if (last >= kHighest) throw Fail("tables.txt leaves no model number for the forms");
  return static_cast<int>(last + 1);
}

// Leaves out the head lines, because write_table_lines puts kTablesHead in their place. The order
// within the models and within the other lines is kept.
TableLines read_table_lines(const Build& build) {
  const std::string text = read_lines_lf(build.path_of("tables.txt"));
  TableLines lines;
  for (std::string& line : split_lines(build.files.crlf ? from_latin1(text) : text)) {
    if (py_strip(line).empty() || line.starts_with("format") || line.starts_with("pkxcount")) continue;
    (line.starts_with(kModelLine) ? lines.models : lines.others).push_back(std::move(line));
  }
  return lines;
}

void write_table_lines(const Build& build, const TableLines& lines, const std::vector<Prep>& forms) {
  std::vector<std::string> models = lines.models;
  for (const Prep& form : forms) {
    // settle_model has taken pkxDataId out of such a row, so the lookup below would find no
    // number.
    if (form.keeps_base_model) continue;
    // A form without a converted archive still gets its model line, with zeros after the number,
    // as in "pkx 839 0 0".
    const auto archive = form.has_archive() ? std::optional(form.archive_id) : std::nullopt;
    models.push_back(model_line(jget(form.row, "pkxDataId").integer, archive));
  }
  build.files.write("tables.txt", kTablesHead + text_of_lines(models) + text_of_lines(lines.others), /*keep_lf=*/false,
                    /*latin1=*/true);
}

void add_archives(const Build& build, const std::vector<Prep>& forms) {
  std::vector<cmr::ListedArchive> archives;
  for (const Prep& form : forms) {
    if (form.has_archive()) archives.emplace_back(form.archive_id, "pkx_" + form_item_name(form.nat, form.form));
  }
  // Without converted archives the table of contents is not even looked for, so such a pack need
  // not have one.
  if (archives.empty()) return;
  for (const auto& [id, name] : archives) copy_model_archive(build.options.models, name, build.files);
  const std::string toc = "files/" + toc_name_in(build.files.root);
  build.files.write_bytes(toc, cmr::pack_extend_toc(read_bytes(build.path_of(toc)), archives));
}

void add_abilities(const Build& build, const std::vector<Prep>& forms) {
  const std::string path = build.path_of("abilities.txt");
  std::vector<std::string> lines = split_lines(std::filesystem::exists(path) ? read_lines_lf(path) : "");
  // Gives a missing or empty file its head line, which the drop(1) below then passes over.
  if (lines.empty()) lines = {"format 1"};
  std::set<int> needed = new_abilities_of(forms);
  // An ability that the file already describes keeps its line. Only the number at the start
  // counts, so "151\tKNOWN" strikes out 151.
  for (const std::string& line : lines | std::views::drop(1)) needed.erase(static_cast<int>(number_at(line, 0)));
  if (needed.empty()) return;

  const auto added = split_lines(ability_lines(build.dump, build.tables, {needed.begin(), needed.end()}, {}));
  // The first of the new lines is a head of their own, and the file has one already.
  std::ranges::copy(added | std::views::drop(1), std::back_inserter(lines));
  build.files.write("abilities.txt", text_of_lines(lines));
}

// Works on the description that the pack already has, so members such as "species" stay as they
// were and only the two about forms change.
void update_description(const Build& build, std::size_t form_count) {
  Json description = read_json(build.path_of("gen57.json"));
  description.set("forms", form_count);
  description.set("forms_version", 1);
  build.files.write("gen57.json", description.dump(1, true));
}

// Entries stand in the order of the forms. The model stays null for a form to which settle_model
// gave no figures.
void write_report(const Build& build, const std::vector<Prep>& forms) {
  Json report = Json::array();
  for (const Prep& form : forms) {
    Json& entry = report.items.emplace_back();
    entry.set("key", form.name);
    entry.set("record", form.record);
    entry.set("kind", form.kind);
    for (const char* key : {"types", "abilities", "bst"}) entry.set(key, jget(form.summary, key));
    entry.set("notes", jstrs(form.notes));
    entry.set("model", form.model);
  }
  build.files.write("forms_report.json", report.dump(1, true));
}

} // namespace n3ds::forms
