/*
 * Runs the stages of a conversion in a fixed order over one shared Pass, where each stage reads
 * what earlier ones left. The body of the model comes first, then the actions are picked, sampled
 * and checked, and a failed check ends the pass without a result. A finished pass can be redone
 * with another weight step or key factor, which repeats only the stages concerned. Either way the
 * result is a copy, so the pass keeps its own model.
 */
#include "engine/formats/cmr/convert/pass.h"

#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/support/model_work.h"

namespace cmr {
namespace {

constexpr std::uint64_t kStepsPerCopiedByte = 2;

// Gives a line such as "slots: 0=wait 1=kime(role) 2=-", where the dash marks a slot without an
// action. `how` is asked only for filled slots, since others have no entry.
std::string slots_line(const Pass& pass) {
  std::vector<std::string> items;
  for (int slot = 0; const std::optional<int>& action : pass.picks.action) {
    const bool by_role = action && map_at(pass.picks.how, slot) == PickedBy::kRole;
    items.push_back(
        sf("%d=%s%s", slot++, action ? list_at(pass.sdr.actions, *action).name.c_str() : "-", by_role ? "(role)" : ""));
  }
  return "slots: " + base::Join(items, " ");
}

// The flames go onto a copy, so that the pass can be redone.
ConvertOut result_of(const Pass& pass) {
  for (const Image& image : pass.model.images) count_work(kStepsPerCopiedByte * image.data.size());
  ConvertOut out{pass.model, pass.pkx};
  std::vector<std::string> image_pass = pass.image_pass;
  const ConvertOptions& options = pass.options;
  if (options.graft_model && options.graft_regions) {
    graft_zorv_pieces(out.model, *options.graft_model, *options.graft_regions, pass.idle_slot, image_pass, pass.log,
                      options.weight_step);
  }
  out.model.labels = std::move(image_pass);
  pass.log(slots_line(pass));
  return out;
}

} // namespace

Pass::Pass(const sdr::Sdr& source, const Pkx& container, const Model& own, Log lines, ConvertOptions choices)
    : sdr(source), game_pkx(container), game(own), log(std::move(lines)), options(std::move(choices)),
      split(options.split.value_or(std::set<int>{})),
      eval(source, options.node_rule), pkx{.header = container.header,
                                           .sections = container.sections,
                                           .extra = container.extra} {
  eval.divide_translation = options.gen4 && options.gen4->translations_too;
}

TMap Pass::time_map_of(int action) const {
  const auto found = time_maps.find(action);
  return found == time_maps.end() ? TMap{.frames = eval.frames_of(action)} : found->second;
}

void build_body(Pass& pass) {
  build_skeleton(pass);
  build_pictures(pass);
  build_materials(pass);
  build_meshes(pass);
}

std::optional<ConvertOut> convert_pass(Pass& pass) {
  build_body(pass);

  pick_slot_actions(pass);
  keep_face_records(pass);
  sample_actions(pass);
  place_model(pass);
  if (!check_poses(pass)) return std::nullopt;
  remove_travel(pass);
  build_animations(pass);
  add_texture_scrolls(pass);

  carry_joint_roles(pass);
  adjust_face_records(pass);
  // All stages have run by now, so only the copying of the result is saved.
  if (pass.options.stats && pass.options.stats->stop) throw StopConversion();
  return result_of(pass);
}

ConvertOut redo_pass(Pass& pass, double weight_step, double key_factor) {
  pass.log = [](const std::string&) {};
  // The exchange stores the new step before the comparison, so build_meshes already sees it. An
  // equal step leaves the meshes alone.
  if (std::exchange(pass.options.weight_step, weight_step) != weight_step) build_meshes(pass);
  if (std::exchange(pass.options.key_factor, key_factor) != key_factor) build_animations(pass);
  add_texture_scrolls(pass);
  return result_of(pass);
}

} // namespace cmr
