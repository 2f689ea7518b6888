// Settles the name, the species row and the model of each form.
#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/packs/forms/internal.h"
#include "engine/formats/n3ds/plan/lists.h"

#include <algorithm>

namespace n3ds::forms {
namespace {

using cmr::Json;

// Each form of this species has a move of its own, which the dump's level-up lists lack.
constexpr int kSpeciesWithSignatureMoves = 479;

std::string text_or(const Json& object, std::string_view key, const char* otherwise) {
  const Json* member = object.find(key);
  return member ? text_of(*member) : otherwise;
}

// Puts the move into the first free place, at level 1.
void add_signature_move(Prep& form, const Json& settings) {
  // The settings hold one object for the species, named after its lower-case English name, as in
  // "mon0479_signature". Its keys are form numbers written as text.
  const Json& moves_of_forms = jget(settings, base::AsciiLower(form.base_name) + "_signature");
  const Json* listed = moves_of_forms.find(std::to_string(form.form));
  const std::optional<int> move = listed ? move_zorv(listed->integer) : std::nullopt;
  if (!move) return;
  const std::vector<int> known = ints_of(jget(form.row, "waza.dataId"));
  const auto free = std::ranges::find(known, 0);
  // Leaves the row alone when no place is free or when the species' own list already has the move.
  if (free == known.end() || std::ranges::count(known, *move) > 0) return;
  // Moves and levels are parallel lists, so both writes use the same place. With moves 33, 0, 0
  // the new one goes to place 1.
  cmr::list_at(form.row.member("waza.dataId").items, free - known.begin()) = *move;
  cmr::list_at(form.row.member("waza.level").items, free - known.begin()) = 1;
}

// The base name has to be read before the key, which is made from it. A missing label or model
// counts as empty text.
void describe(Prep& form, Nuvo& dump, const Json& entry) {
  form.record = record_of_listed_form(dump.garc(dump.found.personal), form.nat, form.form);
  form.base_name = dump.line("en", kSpeciesNames, form.nat);
  form.name = form_key(form.base_name, form.kind, form.form, form.nat, text_or(entry, "label", ""));
  form.model_code = form_model_code(text_or(entry, "model", ""), form.kind, form.form);
}

// Needs the record and the base name, so describe has to run first. The model number goes into the
// row here, before anyone knows whether the form has a model; settle_model may take it out again.
void add_row(Prep& form, const RowContext& rows, const Json& settings, int model_number) {
  RowBridge built = build_row_bridge(rows.dump, rows.tables, rows.evolved, form.nat, form.record, model_number, 0);
  form.row = std::move(built.row);
  form.summary = std::move(built.summary);
  form.notes = std::move(built.notes);
  form.row.set("copy", form.base_name);
  if (form.kind == "alt" && form.nat == kSpeciesWithSignatureMoves) add_signature_move(form, settings);
}

std::string why_no_model(const Prep& form, const std::string& status, const Json& result) {
  if (status == "nogroup") {
    return "no model group for " + form.base_name + " form " + form.model_code +
           ": the form keeps its base species model";
  }
  if (status == "noshell") return "no ZORV model shell for " + form.base_name + ": base model kept";
  if (status == "overcap") {
    const Json* size = result.find("size");
    return "model over the 614400-byte file cap (" + std::to_string(size ? size->integer : 0) +
           " bytes): base model kept";
  }
  return "model conversion failed (" + text_or(result, "error", "not made") + "): base model kept";
}

} // namespace

// The letter brings its own leading space, so form_key can append it directly: "Mon0006 (Mega X)"
// beside "Mon0003 (Mega)".
std::string_view mega_letter(int nat, int form) {
  if (nat != 6 && nat != 150) return "";
  return form == 1 ? " X" : " Y";
}

// The label counts only for kinds other than the three named here, and the kind stands in for an
// empty one: "Mon0479 (Heat)" with a label, "Mon0479 (alt)" without.
std::string form_key(const std::string& base_name, std::string_view kind, int form, int nat, std::string_view label) {
  if (kind == kMega) return base_name + " (Mega" + std::string(mega_letter(nat, form)) + ")";
  if (kind == kPrimal) return base_name + " (Primal)";
  if (kind == kRegional) return base_name + " (Isleth)";
  return base_name + " (" + std::string(label.empty() ? kind : label) + ")";
}

std::vector<Prep> prepare_forms(const Build& build, const RowContext& rows, const Json& entries, int first_model) {
  const std::set<std::string>& kinds = build.options.names;
  std::vector<Prep> forms;
  // As in the plan, every entry takes an id: the converted archives bear theirs inside.
  std::uint32_t archive_id = kFirstFormArchive;
  for (const Json& entry : entries.items) {
    Prep form;
    form.archive_id = archive_id++;
    form.nat = static_cast<int>(jget(entry, "nat").integer);
    form.form = static_cast<int>(jget(entry, "form").integer);
    form.kind = text_of(jget(entry, "kind"));
    // An empty set of kinds lets every entry through. The skip comes after the archive id is
    // taken, so leaving out a kind doesn't shift the ids of later entries.
    if (!kinds.empty() && !kinds.contains(form.kind)) continue;
    describe(form, build.dump, entry);
    // Model numbers count only the forms that are kept, so they run without gaps. If just the
    // fourth entry is kept, it gets first_model itself, yet its archive id is kFirstFormArchive +
    // 3.
    add_row(form, rows, build.settings, first_model + static_cast<int>(forms.size()));
    forms.push_back(std::move(form));
  }
  return forms;
}

// Matches a form with its result by the item name, such as "n3f_6_1". A failed form gets a note
// with the reason and falls back to the model of its base species.
void settle_model(Prep& form, const ModelResults& results) {
  const auto found = results.by_name.find(form_item_name(form.nat, form.form));
  const bool has_result = found != results.by_name.end();
  const Json result = has_result ? found->second : Json();
  // A result that names no status is a success, while a form without any result is an error, which
  // the note reports as "not made".
  const std::string status = text_or(result, "status", has_result ? "ok" : "error");
  if (status != "ok") {
    form.notes.push_back(why_no_model(form, status, result));
    form.keeps_base_model = true;
    // Without the number the row no longer points to a model of its own. The number isn't given to
    // another form, so the models after it keep theirs.
    std::erase_if(form.row.members, [](const auto& member) { return member.first == "pkxDataId"; });
    return;
  }
  form.model = Json::object();
  // Copies just the figures that the result has; others, such as "gid", stay out of the report.
  for (const char* key : {"tris", "size", "group"}) {
    if (const Json* figure = result.find(key)) form.model.set(key, *figure);
  }
}

} // namespace n3ds::forms
