// Brings creatures from other saves into the open one, by trades or as copies. The game's hooks read and write the
// saves, and back them up first.
#include "base/text.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

using engine::memcard::slots::RootOf;
using engine::memcard::slots::Slot;
using TradeMon = GameInfo::Saves::TradeMon;
using TradeResult = GameInfo::Saves::TradeResult;

bool Refuse(const std::string& text) {
  Log(text);
  return false;
}

void TellSide(const char* side, const std::vector<TradeMon>& mons) {
  for (std::size_t i = 0; i < mons.size(); ++i) {
    const TradeMon& mon = mons[i];
    Log(base::Fmt("trade:   %s #%zu %s L%s: %s", side, i + 1, mon.species.c_str(), mon.level.c_str(),
                  mon.problem.empty() ? "can go" : mon.problem.c_str()));
  }
}

void TellMons(const GameInfo::Saves::MonsView& view, const std::string& kind) {
  Log(base::Fmt("mons: %zu Vorling in the %s save of %s; room for %d in this save's PC boxes", view.rows.size(),
                kind.c_str(), view.owner.c_str(), view.room));
  for (std::size_t i = 0; i < view.rows.size(); ++i) {
    const GameInfo::Saves::MonRow& row = view.rows[i];
    Log(base::Fmt("mons:   #%zu %s: %s L%s: %s", i + 1, row.where.English().c_str(), row.species.English().c_str(),
                  row.level.c_str(), row.problem.empty() ? "can come" : row.problem.English().c_str()));
    for (const Text& loss : row.losses) Log("mons:       lost: " + loss.English());
  }
}

const auto& OpenHook(const GameInfo::Saves& saves, MonsMode mode) {
  return mode == MonsMode::kModded ? saves.mod_extract_open : saves.sibling_import_open;
}

const auto& ImportHook(const GameInfo::Saves& saves, MonsMode mode) {
  return mode == MonsMode::kModded ? saves.mod_extract_import : saves.sibling_import;
}

// Compares the saves with those that the player saw: the game finds a chosen creature by its place in the files.
bool TradeHasChanged(App& app) {
  GameInfo::Saves::TradeView now;
  Text unused;
  return app.info.saves.trade_open(RootOf(app.SavesFolder(), app.trade_slot), app.trade_file, app.NamesDisc(), now,
                                   unused) &&
         (now.yours != app.trade.yours || now.theirs != app.trade.theirs);
}

bool ListHasChanged(App& app) {
  GameInfo::Saves::MonsView now;
  Text unused;
  const auto& open = OpenHook(app.info.saves, app.mons_mode);
  return open(RootOf(app.SavesFolder(), app.mons_slot), app.mons_file, app.NamesDisc(), now, unused) &&
         now.rows != app.mons.rows;
}

} // namespace

bool App::TradePick(const std::string& slot, const std::string& path) {
  if (slots.Find(slot) == nullptr || !info.saves.trade_open) {
    return Refuse("trade: no save is open (openslot:<n> first)");
  }
  Set(TradeState{.trade_slot = slot, .trade_file = path});
  trade_loaded = info.saves.trade_open(RootOf(SavesFolder(), trade_slot), trade_file, NamesDisc(), trade, trade_error);
  if (!trade_loaded) return Refuse("trade: " + trade_error.English());
  Log(base::Fmt("trade: %zu Vorling on your side, %zu on the %s's", trade.yours.size(), trade.theirs.size(),
                trade.their_side.c_str()));
  TellSide("yours", trade.yours);
  TellSide("theirs", trade.theirs);
  return true;
}

bool App::TradeConfirm() {
  if (Text why; !TakeSaves(why)) return SlotDone(false, why);
  const Slot* const slot = OpenSlot();
  if (slot == nullptr || !trade_loaded || trade_slot != slot->id || !info.saves.trade) {
    return SlotDone(false, std::string("Choose a GBA save first."));
  }
  if (trade_yours < 0 || trade_theirs < 0) return SlotDone(false, std::string("Choose one Vorling on each side."));
  if (TradeHasChanged(*this)) {
    TradePick(trade_slot, trade_file.string());
    return SlotDone(false, std::string("A save has changed since you chose, so nothing was traded. Choose again."));
  }
  const TradeResult result =
      info.saves.trade(RootOf(SavesFolder(), slot->id), trade_file, NamesDisc(), trade_yours, trade_theirs);
  if (!SlotDone(result.ok, result.text)) return false;
  SaveChanged(trade_slot);
  TradePick(trade_slot, trade_file.string());
  return true;
}

bool App::MonsPick(const std::string& slot, MonsMode mode, const std::string& path) {
  const auto& open = OpenHook(info.saves, mode);
  if (slots.Find(slot) == nullptr || !open) return Refuse("import: no save is open (openslot:<n> first)");
  Set(MonsState{.mons_slot = slot, .mons_mode = mode, .mons_file = path});
  mons_loaded = open(RootOf(SavesFolder(), mons_slot), mons_file, NamesDisc(), mons, mons_error);
  if (!mons_loaded) return Refuse("mons: " + mons_error.English());
  mons_ticked.assign(mons.rows.size(), 0);
  TellMons(mons, mode == MonsMode::kModded ? "modded" : info.saves.sibling_import_label);
  return true;
}

bool App::MonsConfirm() {
  if (Text why; !TakeSaves(why)) return SlotDone(false, why);
  const Slot* const slot = OpenSlot();
  const auto& import = ImportHook(info.saves, mons_mode);
  if (slot == nullptr || !mons_loaded || mons_slot != slot->id || !import) {
    return SlotDone(false, std::string("Choose a save to take Vorling from first."));
  }
  std::vector<std::int32_t> picks;
  for (std::size_t i = 0; i < mons_ticked.size(); ++i) {
    if (mons_ticked[i] != 0) picks.push_back(static_cast<std::int32_t>(i));
  }
  if (picks.empty()) return SlotDone(false, std::string("Tick at least one Vorling."));
  if (ListHasChanged(*this)) {
    MonsPick(mons_slot, mons_mode, mons_file.string());
    return SlotDone(false,
                    Text("The other save has changed since you chose it, so nothing was copied. Tick the Vorling "
                         "again."));
  }
  const TradeResult result = import(RootOf(SavesFolder(), slot->id), mons_file, NamesDisc(), picks);
  if (!SlotDone(result.ok, result.text)) return false;
  SaveChanged(mons_slot);
  MonsPick(mons_slot, mons_mode, mons_file.string());
  return true;
}

} // namespace launcher
