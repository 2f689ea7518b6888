// Which moves machines and tutors teach.
#include "base/text.h"
#include "games/zorv/randomizer/passes/run.h"

namespace zorv::randomizer {
namespace {

constexpr std::uint32_t kMachineItem = 4;     // a kind of item
constexpr std::uint32_t kLastResort = 165;    // the move of a creature that has none left
constexpr std::uint32_t kKnockOutAtOnce = 38; // a move's sequence

// The moves come out in ascending order. Callers shuffle this list, so a change in its order or
// length gives other results for the same seed.
Numbers UsableMoves(const Tables& tables, const std::set<std::uint32_t>& taken, bool no_one_hit_ko) {
  Numbers moves;
  for (std::uint32_t move = 1; move < tables.Count(kMoveTable); ++move) {
    if (TmMoveUsable(tables, move) && !taken.contains(move) && !(no_one_hit_ko && OneHitKo(tables, move)))
      moves.push_back(move);
  }
  return moves;
}

} // namespace

bool TmMoveUsable(const Tables& tables, std::uint32_t move) {
  const auto has = [&](std::string_view field) { return tables.Get(kMoveTable, move, field) != 0; };
  return move != 0 && move != kLastResort && !has("darkWazaKind") && !has("hidenFlag") && has("pp") && has("name") &&
         tables.HasName("move", move);
}

bool OneHitKo(const Tables& tables, std::uint32_t move) {
  return tables.Get(kMoveTable, move, "seqId") == kKnockOutAtOnce;
}

TmMoves ReadTmMoves(const Tables& tables, bool no_one_hit_ko) {
  TmMoves moves;
  const std::uint32_t machines = tables.Count(kMachineTable);
  for (std::uint32_t item = 1; item < tables.Count(kItemTable); ++item) {
    const std::uint32_t machine = tables.Get(kItemTable, item, "buff");
    // `emplace` keeps the first entry, so if several items name the same machine, the lowest item
    // row counts.
    if (tables.Get(kItemTable, item, "kind") == kMachineItem && machine < machines)
      moves.machineItem.emplace(machine, item);
  }
  for (std::uint32_t machine = 0; machine < machines; ++machine) {
    const std::uint32_t move = tables.Get(kMachineTable, machine, "wazaID");
    // A machine without a move or without an item that teaches it is not real. Its move goes to
    // `keptMoves` below; a 0 there does no harm, as `UsableMoves` starts at 1.
    const bool is_real = move != 0 && moves.machineItem.contains(machine);
    const std::uint32_t description = is_real ? tables.Get(kItemTable, moves.machineItem[machine], "doc") : 0;
    // Recorded for machines that keep their move too. If two teach the same move, the description
    // of the lower one stays.
    if (description != 0) moves.machineDoc.emplace(move, description);
    if (is_real && move < tables.Count(kMoveTable) && tables.Get(kMoveTable, move, "hidenFlag") == 0) {
      moves.machines.push_back(machine);
    } else {
      moves.keptMoves.insert(move);
    }
  }
  // New machine moves must avoid both the kept ones and those of the tutors. The old moves of
  // changing machines are not in the set, so they can come back on another machine.
  std::set<std::uint32_t> taken = moves.keptMoves;
  for (std::uint32_t tutor = 0; tutor < tables.Count(kTutorTable); ++tutor)
    taken.insert(tables.Get(kTutorTable, tutor, "id"));
  moves.movePool = UsableMoves(tables, taken, no_one_hit_ko);
  return moves;
}

std::uint32_t TmDescription(const Tables& tables, const TmMoves& moves, std::uint32_t move) {
  const auto of_machine = moves.machineDoc.find(move);
  return of_machine != moves.machineDoc.end() ? of_machine->second : tables.Get(kMoveTable, move, "doc");
}

std::set<std::uint32_t> MachineMoves(const Tables& tables, const Result& result) {
  std::set<std::uint32_t> moves;
  for (std::uint32_t machine = 0; machine < tables.Count(kMachineTable); ++machine) {
    // Reads through the result, so `TutorMoves` avoids the new machine moves only if
    // `TmMovesRandom` has run before it.
    moves.insert(tables.Current(result, kMachineTable, machine, "wazaID"));
  }
  return moves;
}

std::string MachineName(std::uint32_t machine) { return base::Fmt("TM%02u", machine + 1); }

void TmMovesRandom(const Run& run) {
  const TmMoves moves = ReadTmMoves(run.tables, run.Switch("tm_moves") == kNoOneHitKo);
  // Each machine takes a move of its own from the pool, so a short pool changes nothing at all: 50
  // machines and 49 moves leave all 50 as they were. This also keeps `next` from running past the
  // end.
  if (moves.movePool.size() < moves.machines.size()) return;
  Numbers pool = moves.movePool;
  run.Stream("tm_moves").Shuffle(pool);
  for (auto next = pool.begin(); const std::uint32_t machine : moves.machines) {
    const std::uint32_t old = run.tables.Get(kMachineTable, machine, "wazaID"), now = *next++;
    run.result.Set(kMachineTable, machine, "wazaID", now);
    // The description belongs to the item and not to the machine, so it has to be changed along
    // with the move.
    run.result.Set(kItemTable, moves.machineItem.at(machine), "doc", TmDescription(run.tables, moves, now));
    run.Tell(MachineName(machine) + ": " + run.Change("move", old, now));
  }
  TmTexts(run, moves);
}

void TutorMoves(const Run& run) {
  const std::uint32_t tutors = run.tables.Count(kTutorTable);
  Numbers pool =
      UsableMoves(run.tables, MachineMoves(run.tables, run.result), run.Switch("tutor_moves") == kNoOneHitKo);
  // Counts the empty tutors too, though they take no move below, so the pool can't run out in the
  // loop.
  if (pool.size() < tutors) return;
  run.Stream("tutor_moves").Shuffle(pool);
  auto next = pool.begin();
  for (std::uint32_t tutor = 0; tutor < tutors; ++tutor) {
    const std::uint32_t old = run.tables.Get(kTutorTable, tutor, "id");
    // Must come before `next` moves on, so that an empty tutor uses up no move.
    if (old == 0) continue;
    const std::uint32_t now = *next++;
    run.result.Set(kTutorTable, tutor, "id", now);
    run.Tell(base::Fmt("Move tutor #%u: ", tutor + 1) + run.Change("move", old, now));
  }
}

} // namespace zorv::randomizer
