// Decides what plays in each animation slot, the face's slots included, and in which poses.
#include "base/text.h"
#include "engine/formats/cmr/battle/frames.h"
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace cmr {
namespace {

// The action for each of the container's first three part records.
constexpr std::array<std::string_view, 3> FACE_ACTIONS = {"tx_sleep", "tx_wakeup", "tx_wink"};

// The first byte of a part record.
enum PartUse : std::uint8_t { kUnused = 0, kWholeModel = 1, kSomeJoints = 2 };

// One of the container's part records, which may be constant.
auto part_record(auto& pkx, std::size_t index) {
  const std::size_t at = Pkx::kPartRecordsAt + index * Pkx::kPartRecordSize;
  return std::span(&list_at(pkx.header, at), &list_at(pkx.header, at + Pkx::kPartRecordSize - 1) + 1);
}

Timing timing_of(const sdr::Action& action) { return {action.marks[1], action.length}; }

void record_picks(const Pass& pass, StandinStats& stats) {
  for (const auto& [slot, how] : pass.picks.how) {
    const sdr::Action& action = list_at(pass.sdr.actions, *list_at(pass.picks.action, slot));
    stats.slot_actions[slot] = action.name;
    stats.slot_timing[slot] = timing_of(action);
  }
}

// An action that plays in several slots gets the timing of the first.
void take_standin_timing(Pass& pass, const Gen4Info& gen4) {
  for (const auto& [slot, how] : pass.picks.how) {
    const auto timing = gen4.slot_timing.find(slot);
    if (how != PickedBy::kName || timing == gen4.slot_timing.end()) continue;
    const int action = *list_at(pass.picks.action, slot);
    pass.time_maps.emplace(action, stretch(timing_of(list_at(pass.sdr.actions, action)), timing->second));
  }
}

// Finds the slot of the first motion of section 0.
int find_idle_slot(const Pass& pass) {
  if (pass.game_pkx.sections.empty()) return 0;
  for (const auto& [used, slot] : pass.game_pkx.section_motions(0)) {
    if (used != 0 && slot < pass.slot_lengths.size()) return static_cast<int>(slot);
  }
  return 0;
}

// A slot without poses of its own still gets a box for each of the game's frames.
void check_slot_frames(const Pass& pass) {
  std::size_t all_frames = 0;
  for (int slot = 0; const std::optional<int>& action : pass.picks.action) {
    int frames = action ? pass.time_map_of(*action).frames : 0;
    if (!action || pass.face_slots.contains(slot)) frames = std::max(frames, list_at(pass.slot_lengths, slot));
    check_frames(frames, 1);
    all_frames += static_cast<std::size_t>(frames);
    ++slot;
  }
  check_frame_values(all_frames, kValuesPerNode * pass.model.joints.size());
}

} // namespace

void pick_slot_actions(Pass& pass) {
  for (const Animation& animation : pass.game.animations) pass.slot_lengths.push_back(length_in_frames(animation));
  const Gen4Info* gen4 = pass.options.gen4;
  pass.picks = gen4
                   ? pick_actions_named(pass.sdr, pass.game_pkx, pass.slot_lengths.size(), gen4->slot_actions, pass.log)
                   : pick_actions(pass.sdr, pass.game_pkx, pass.slot_lengths, pass.log);
  if (pass.options.stats) record_picks(pass, *pass.options.stats);
  if (gen4) take_standin_timing(pass, *gen4);
}

void keep_face_records(Pass& pass) {
  const auto animated_materials =
      std::ranges::count_if(pass.sdr.materials, [](const sdr::Material& material) { return !material.anims.empty(); });
  if (animated_materials == 0) return;

  std::vector<std::string_view> kept;
  for (std::size_t k = 0; k < FACE_ACTIONS.size(); ++k) {
    const base::ByteView record = part_record(pass.game_pkx, k);
    const std::uint8_t slot = record[Pkx::kPartSlotAt];
    const auto action = std::ranges::find(pass.sdr.actions, FACE_ACTIONS[k], &sdr::Action::name);
    if (record[0] == kUnused || action == pass.sdr.actions.end() || slot >= pass.slot_lengths.size()) continue;
    pass.picks.action[slot] = static_cast<int>(action - pass.sdr.actions.begin());
    pass.picks.how[slot] = PickedBy::kFace;
    pass.face_slots.insert(slot);
    pass.face_kept.insert(k);
    kept.push_back(FACE_ACTIONS[k]);
  }
  pass.log(sf("INFO: eyes: %d material(s) animated; face records kept: %s", static_cast<int>(animated_materials),
              kept.empty() ? "none" : base::Join(kept, ", ").c_str()));
}

void sample_actions(Pass& pass) {
  pass.idle_slot = find_idle_slot(pass);
  if (!pass.picks.action.empty()) pass.idle_action = list_at(pass.picks.action, pass.idle_slot);

  check_slot_frames(pass);
  for (const std::optional<int>& action : pass.picks.action) {
    if (!action || pass.action_poses.contains(*action)) continue;
    const TMap map = pass.time_map_of(*action);
    pass.action_poses[*action] = pass.eval.sample(*action, map.frames, map.time);
  }
}

// The joints that a record names are those of the game's own skeleton.
void adjust_face_records(Pass& pass) {
  for (std::size_t k = 0; k < Pkx::kPartRecords; ++k) {
    const std::span<std::uint8_t> record = part_record(pass.pkx, k);
    if (!pass.face_kept.contains(k)) record[0] = kUnused;
    if (record[0] != kSomeJoints) continue;
    record[0] = kWholeModel;
    record[1] = 0;
    std::fill(&record[2], &record[Pkx::kPartSlotAt], 0xFF);
    pass.log(sf("face record %d: part kind -> whole model (slot %d)", static_cast<int>(k), record[Pkx::kPartSlotAt]));
  }
}

} // namespace cmr
