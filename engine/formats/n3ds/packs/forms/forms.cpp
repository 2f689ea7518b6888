/*
 * Runs the steps that add forms to a pack, in an order that matters: read the tables, prepare a
 * row for each form, settle its model, choose the items, then write. The vector of forms carries
 * the state; the early steps change its entries, and the writing steps take it as const. Rows,
 * notes and model figures therefore have to be complete before the first file is written.
 */
#include "engine/formats/n3ds/packs/forms/forms.h"

#include "engine/formats/n3ds/packs/forms/internal.h"
#include "engine/formats/n3ds/packs/zorv_tables.h"

#include <filesystem>

namespace n3ds {
namespace {

using cmr::Json;

// A coupon number in the list of forms wins over the one in the settings, and one of the two has
// to be there. The price is optional: 0 stands for none, and the item rows then leave it out.
forms::StoneSettings stone_settings(const Json& list, const Json& defaults) {
  const auto coupon = [&](std::string_view key) {
    return static_cast<int>(jget(list.find(key) ? list : defaults, key).integer);
  };
  const Json* price = list.find("stone_price");
  return {.copy = text_of(jget(list, "stone_copy")),
          .price = price ? static_cast<int>(price->integer) : 0,
          .stone_coupon = coupon("stone_coupon"),
          .charm_coupon = coupon("charm_coupon")};
}

} // namespace

void make_gen57_forms_data(const DataOptions& options, const Plan&, const ModelResults& results) {
  Nuvo dump(options.rom);
  const Json tables = read_json(options.data + "/gen57_tables.json");
  const Json list = read_json(options.data + "/gen57_forms.json");
  const ZorvTablesCache move_tables = load_zorv_tables(options.data_mods, options.zorv_disc, options.work);
  const Json& settings = jget(tables, "forms");
  // Holds references to `dump`, `tables` and `settings`, the last of which points into `tables`,
  // so all three have to stay alive and in place until the last step.
  const forms::Build build{.options = options,
                           .dump = dump,
                           .tables = tables,
                           .settings = settings,
                           .files = {std::filesystem::absolute(options.out), options.crlf},
                           .stones = stone_settings(list, settings)};

  const std::set<int> evolved = evolved_species(dump);
  const forms::TableLines table_lines = read_table_lines(build);
  // New model numbers go on from those in the pack's own table, which is why its lines are read
  // first.
  std::vector<forms::Prep> all =
      prepare_forms(build, {dump, move_tables, evolved}, jget(list, "forms"), table_lines.next_model_number());
  // Without converted models the forms keep a null `model`, and has_archive is false for them.
  if (results.models_made) {
    for (forms::Prep& form : all) settle_model(form, results);
  }
  // Has to come before the report, because it may add a note to a form, and before the language
  // files, which need its rows.
  const forms::FormItems items = choose_items(dump, all);

  write_language_files(build, all, items.rows);
  write_table_lines(build, table_lines, all);
  add_archives(build, all);
  add_abilities(build, all);
  write_forms_list(build, items.lines);
  update_description(build, all.size());
  write_report(build, all);
  write_patch_files(build);
}

} // namespace n3ds
