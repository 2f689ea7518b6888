/*
 * Works out which row numbers in a save have to change. The current rows are indexed by label and
 * by key, then each saved row is looked up and gives a step, a problem or nothing. All of it
 * gathers in one plan, from which the numbers of one kind can be drawn.
 */
#include "engine/mods/remap.h"

#include <set>

namespace engine::mods {
namespace {

class Planner {
public:
  explicit Planner(const std::vector<LabelRow>& current) {
    for (const LabelRow& row : current) {
      // The indexes point into `current`, which must outlive the planner. A later row with the
      // same label or key takes the place of an earlier one.
      if (!row.label.empty()) by_label_[row.label] = &row;
      if (!row.key.empty()) by_key_[row.key] = &row;
    }
  }

  void Add(const LabelRow& saved) {
    const LabelRow* const now = CurrentRow(saved);
    if (now == nullptr) return AddProblem(saved.text.empty() ? saved.label : saved.text);
    const std::string& label = saved.label.empty() ? now->label : saved.label;
    if (label.empty()) {
      // Without a label on either side there is no kind to make a step for, so the row passes only
      // if its number is the same.
      if (now->number != saved.number) AddProblem(saved.text + " (it has another number now)");
      return;
    }
    const std::string kind = KindOf(label);
    if (kind.empty()) return AddProblem(saved.text.empty() ? label : saved.text);
    // The first label to claim a number of a kind keeps it. A second label on that number is a
    // problem, since one old number can't lead to two rows.
    const std::string& owner = owners_.try_emplace({kind, saved.number}, label).first->second;
    if (owner != label) {
      return AddProblem("two rows of the save (" + owner + " and " + label + ") have the same number " +
                        std::to_string(saved.number));
    }
    if (now->number != saved.number) plan_.steps.push_back({kind, label, saved.number, now->number});
  }

  RemapPlan Take() { return std::move(plan_); }

private:
  using Index = std::map<std::string, const LabelRow*>;

  const LabelRow* CurrentRow(const LabelRow& saved) const {
    const Index& index = saved.label.empty() ? by_key_ : by_label_;
    const auto found = index.find(saved.label.empty() ? saved.key : saved.label);
    return found == index.end() ? nullptr : found->second;
  }

  void AddProblem(const std::string& text) {
    if (told_.insert(text).second) plan_.problems.push_back(text);
  }

  Index by_label_;
  Index by_key_;
  std::map<std::pair<std::string, std::uint32_t>, std::string> owners_; // labels by kind and saved number
  std::set<std::string> told_;
  RemapPlan plan_;
};

} // namespace

// Look each old number up once: with 5 to 6 and 6 to 7, replacing step by step would carry 5 on to
// 7.
std::map<std::uint32_t, std::uint32_t> RemapPlan::Map(std::string_view kind) const {
  std::map<std::uint32_t, std::uint32_t> numbers;
  for (const RemapStep& step : steps) {
    if (step.kind == kind) numbers[step.from] = step.to;
  }
  return numbers;
}

RemapPlan PlanRemap(const std::vector<LabelRow>& saved, const std::vector<LabelRow>& current) {
  Planner planner(current);
  for (const LabelRow& row : saved) planner.Add(row);
  return planner.Take();
}

} // namespace engine::mods
