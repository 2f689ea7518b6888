// A trader with a made-up save.
#pragma once

#include "games/zorv/trade/trader.h"
#include "testkit/trades.h"

#include <gmock/gmock.h>

namespace zorv::trade {

// Species 2 has no name here on purpose: a card then shows "Vorling #2".
inline const GameNames kNames = {.species = {{1, "Mossling"}, {4, "Tidewisp"}, {5, "Flutkäfer"}},
                                 .moves = {{1, "Tackle"}}};

// The rules and names outlive every test, so the trader can be returned by value with its pointers
// to them.
inline Trader TraderOf(const testkit::MadeUpSave& save) {
  Trader trader;
  trader.rules = &testkit::TradeRules();
  trader.names = &kNames;
  std::string error;
  EXPECT_TRUE(trader.Load(testkit::MakeSaveData(save), error)) << error;
  return trader;
}

inline testkit::MadeUpSave Alex() { return testkit::TradeSave(u"ALEX", 1); }
inline testkit::MadeUpSave Rose() { return testkit::TradeSave(u"ROSE", 2); }

} // namespace zorv::trade
