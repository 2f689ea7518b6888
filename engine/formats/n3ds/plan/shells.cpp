#include "engine/formats/n3ds/plan/shells.h"

#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/fail.h"

#include <algorithm>
#include <cstdlib>

namespace n3ds {
namespace {

constexpr int kLastShell = 251;
constexpr int kFairyOld[] = {35, 36, 39, 40, 122, 173, 174, 175, 176, 183, 184, 209, 210, 468};

} // namespace

bool can_be_shell(int nat) { return nat <= kLastShell && std::ranges::count(kFairyOld, nat) == 0; }

void add_shell(ShellsByType& shells, int nat, const PersonalRec& record) {
  if (const std::optional<int> type = type_zorv(record.type1)) shells[*type].emplace_back(record.height, nat);
}

int pick_from(const ShellsByType& shells, const PersonalRec& record) {
  const int type = type_zorv(record.type1).value_or(type_zorv(record.type2).value_or(0));
  const auto candidates = shells.contains(type) ? shells.find(type) : shells.find(0);
  if (candidates == shells.end()) {
    throw Fail("no model of the ZORV disc image can be the template for a missing one: the image lacks models, or the "
               "species table of the 3DS dump is damaged");
  }
  const auto distance_then_number = [&](const std::pair<int, int>& shell) {
    return std::pair(std::abs(shell.first - record.height), shell.second);
  };
  return std::ranges::min(candidates->second, {}, distance_then_number).second;
}

} // namespace n3ds
