/*
 * Checks that two trading sides don't end with one having traded while the other believes that
 * nothing changed. World passes messages between two sides by hand, and Search walks through the
 * orders in which presses, arrivals and a cut can happen. Further tests check single cases and
 * their texts, and the last ones trade over a Line that loses packets or breaks. After each call
 * that may produce messages, takeOutgoing() has to be emptied and its messages passed on.
 */
#include "engine/net/tests/line.h"
#include "engine/net/trade_session.h"

#include <gmock/gmock.h>
#include <unordered_set>

namespace zorvnet::trade {
namespace {

using State = TradeSession::State;
using Writer = base::LittleEndianWriter;

// The order matters: a search with n buttons tries the first n, so four stand for Ready, not
// ready, yes and no.
enum Button { kReady, kNotReady, kYes, kNo, kOfferSame, kOfferOther, kWithdraw, kLeave, kButtons };

// Holds two sides and the messages on their way to each.
struct World {
  std::array<TradeSession, 2> sides{TradeSession(true, {}), TradeSession(false, {})};
  // Indexed by the receiver, oldest message first.
  std::array<std::vector<base::Bytes>, 2> under_way;
  // Messages sent after the cut are dropped, but those already on their way can still arrive.
  bool cut = false;
  int presses = 0;

  void Send(std::size_t side) {
    for (base::Bytes& message : sides[side].takeOutgoing()) {
      if (!cut) under_way[1 - side].push_back(std::move(message));
    }
  }
  // Needs a waiting message. It's erased only after onMessage() has read it, and the answers go
  // out at once.
  void Receive(std::size_t side) {
    sides[side].onMessage(under_way[side].front());
    under_way[side].erase(under_way[side].begin());
    Send(side);
  }
  void ReceiveAll() {
    while (!under_way[0].empty() || !under_way[1].empty()) Receive(under_way[0].empty());
  }
  void Press(std::size_t side, int button) {
    TradeSession& session = sides[side];
    if (button == kReady || button == kNotReady) session.setReady(button == kReady);
    if (button == kYes || button == kNo) session.confirm(button == kYes);
    if (button == kOfferSame || button == kOfferOther) {
      // The same button gives the same bytes again, while the other one changes the offer: side 1
      // offers {1, 4} or {1, 5}.
      session.offer(base::Bytes{static_cast<std::uint8_t>(side), static_cast<std::uint8_t>(button)});
    }
    if (button == kWithdraw) session.withdraw();
    if (button == kLeave) session.cancel();
    Send(side);
  }
  // Both press before either hears of it, so their messages cross.
  void BothPress(Button button) {
    Press(0, button), Press(1, button);
    ReceiveAll();
  }

  // Has to cover everything that can influence what happens next. If a field were left out, Search
  // would take two different worlds for the same one and skip what follows from the second.
  std::size_t Hash() const {
    Writer out;
    out.U8(cut).U8(static_cast<std::uint8_t>(presses));
    for (const TradeSession& s : sides) {
      out.U32(static_cast<std::uint32_t>(s.state)).U32(static_cast<std::uint32_t>(s.outcome));
      out.U32(s.myOfferId).U32(s.friendOfferId).U32(s.friendVerdictFor).U32(s.confirmSentFor).U64(s.digest());
      for (const auto& pair : {s.myReady, s.friendReady, s.friendConfirm}) out.U32(pair.own).U32(pair.other);
      out.U64(s.friendDigest).U8(s.friendVerdict.ok).U8(s.iConfirmed).U8(s.friendConfirmed).U8(s.preparedReceived);
    }
    for (const auto& messages : under_way) {
      // The 1 before each message and the 0 after each mailbox keep apart worlds that differ only
      // in whom a message is for.
      for (const base::Bytes& message : messages) out.U8(1).Add(message);
      out.U8(0);
    }
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(out.bytes().data()), out.size()});
  }
};

World BothReady() {
  World world;
  world.BothPress(kOfferSame);
  world.BothPress(kReady);
  return world;
}

// Tries every order of presses, arrivals and one cut of the line.
struct Search {
  int buttons = 0;
  int presses = 0;
  std::unordered_set<std::size_t> seen;
  // Ends where both sides saved the same trade, and ends that must not happen.
  std::size_t traded = 0, one_sided = 0;

  void Visit(const World& world) {
    // Entered before going deeper, so each world is followed only once, however many orders lead
    // to it.
    if (!seen.insert(world.Hash()).second) return;
    if (world.sides[0].HasEnded() && world.sides[1].HasEnded()) return Judge(world);
    // Each step works on a copy, so the branches don't disturb each other.
    const auto next = [&](const auto& step) {
      World changed = world;
      step(changed);
      Visit(changed);
    };
    if (!world.cut) next([](World& w) { w.cut = true; });
    for (const std::size_t side : {0U, 1U}) {
      if (world.sides[side].HasEnded()) continue;
      const bool has_mail = !world.under_way[side].empty();
      if (has_mail) next([&](World& w) { w.Receive(side); });
      // After a cut, a side may notice at any moment, even with mail still on its way. Without
      // one, the line ends only when the other side has ended and its mail has been read.
      if (world.cut || (!has_mail && world.sides[1 - side].HasEnded()))
        next([&](World& w) { w.sides[side].onDisconnected(); });
      // Both sides share the limit on presses. Buttons are also pressed when they make no sense,
      // since a player can do that too.
      for (int button = 0; button < buttons && world.presses < presses; ++button) {
        next([&](World& w) { w.Press(side, button), ++w.presses; });
      }
    }
  }

  void Judge(const World& world) {
    // Sorting spares a check for each side. It relies on Done coming before the other outcomes
    // that an ended side can have.
    const auto [first, second] = std::minmax(world.sides[0].outcome, world.sides[1].outcome);
    if (first != Outcome::Done) return;
    const bool same_trade = second == Outcome::Done && world.sides[0].digest() == world.sides[1].digest();
    traded += same_trade;
    // Two sides that are Done with different digests count as one-sided too. The one exception is
    // a cut that leaves the other side with DroppedWhileFinishing, which doesn't claim that
    // nothing changed.
    one_sided += !same_trade && !(world.cut && second == Outcome::DroppedWhileFinishing);
  }
};

void ExpectNoOneSidedTrade(int buttons) {
  Search search{.buttons = buttons, .presses = 5};
  search.Visit(BothReady());
  std::printf("%zu states\n", search.seen.size());
  // Without this, a search in which no trade ever completes would pass as well.
  EXPECT_GT(search.traded, 0U);
  EXPECT_EQ(search.one_sided, 0U);
}

TEST(TradeSearch, FindsNoOneSidedTradeWithFourButtons) { ExpectNoOneSidedTrade(kNo + 1); }
// This test takes a minute.
TEST(TradeSearch, DISABLED_FindsNoOneSidedTradeWithAllButtons) { ExpectNoOneSidedTrade(kButtons); }

TEST(TradeSession, AYesThatWasTakenBackCanBeGivenAgain) {
  World world = BothReady();
  // Both messages are on their way before side 1 reads either.
  world.Press(0, kYes), world.Press(0, kNo);
  world.ReceiveAll();
  EXPECT_EQ(world.sides[1].status(), "Press Ready when you are happy with the trade.");
  // Taking back the yes also took back Ready, so a new yes needs both to be Ready again.
  world.BothPress(kReady);
  world.BothPress(kYes);
  for (const TradeSession& side : world.sides) EXPECT_EQ(side.status(), "The trade is done.");
}

TEST(TradeSession, TellsBothSidesWhatAGameRefuses) {
  // Takes any arguments, so it fits each of the three hooks.
  const auto refuse = [](auto&...) { return Verdict::No("No room."); };
  const auto play = [](Hooks hooks) {
    World world;
    world.sides[0].hooks = std::move(hooks);
    for (const Button button : {kOfferSame, kReady, kYes}) world.BothPress(button);
    return world.sides[0].status() + "|" + world.sides[1].status();
  };
  EXPECT_EQ(play({.judge = refuse}), "Can't take it: No room.|Your friend's game can't take it: No room.");
  // A refusal to prepare comes before either side has saved, so both can say that nothing was
  // changed.
  EXPECT_EQ(play({.prepare = refuse}), "The trade can't be finished on this PC: No room. Nothing was changed.|"
                                       "Your friend's game can't finish the trade: No room. Nothing was changed.");
  // By the time of commit the friend has the final word and saves too, so this failure can't be
  // undone and the text has to say so.
  EXPECT_EQ(play({.commit = refuse}), "The trade was agreed but saving failed on this PC: No room. Your friend's game "
                                      "may have saved; check your Vorling.|The trade is done.");
}

TEST(TradeSession, IsNotFooledByWhatAFriendSends) {
  // The first five must change nothing: an empty message, an offer with id 0, one that is shorter
  // than it says, one of 1,001 bytes, and a message of type 3 with a digest that doesn't match.
  const std::pair<base::Bytes, const char*> cases[] = {
      {{}, "Both Ready"},
      {Writer().U8(1).U32(0).U16(0).Take(), "Both Ready"},
      {Writer().U8(1).U32(9).U16(2).U8(1).Take(), "Both Ready"},
      {Writer().U8(1).U32(9).U16(1001).Zeros(1001).Take(), "Both Ready"},
      {Writer().U8(3).U64(0).Take(), "Both Ready"},
      {Writer().U8(1).U32(1).U16(1).U8(66).Take(), "Your friend is Ready."}, // another creature under the old id
      {Writer().U8(5).U64(1).Take(), "The two games disagree"},
      {Writer().U8(6).Text(std::string(999, 'x')).Take(), "Your friend's game can't finish"},
  };
  for (const auto& [message, status] : cases) {
    TradeSession side = BothReady().sides[0];
    side.onMessage(message);
    EXPECT_THAT(side.status(), testing::StartsWith(status));
    // The refusal of 999 letters has to be shortened before it's shown.
    EXPECT_LT(side.status().size(), 400U);
  }
}

TEST(TradeSession, WaitsFifteenSecondsForTheLastWordWhateverElseTheFriendSays) {
  World world = BothReady();
  world.Press(1, kYes);
  const base::Bytes yes = world.under_way[0].front();
  // Side 0 now has both yeses and is finishing, so leaving has no effect any more. Its messages
  // are never delivered to side 1, so the last word can't come.
  world.Receive(0), world.Press(0, kYes), world.Press(0, kLeave);
  // The first tick starts the wait, which therefore lasts until 16000. The repeated yes at 9000
  // must not extend it.
  world.sides[0].tick(1000);
  world.sides[0].tick(9000);
  world.sides[0].onMessage(yes);
  world.sides[0].tick(16000);
  EXPECT_EQ(world.sides[0].state, State::Finishing);
  world.sides[0].tick(16001);
  EXPECT_EQ(world.sides[0].outcome, Outcome::DroppedWhileFinishing);
}

// Lets two eager players trade on a bad line, which is cut after so many packets. Gives their outcomes in order.
std::pair<Outcome, Outcome> TradeOver(Line& line, std::size_t cut_after) {
  EXPECT_TRUE(line.Connect());
  // The two sessions disagree on lowerSide(), so exactly one side becomes the host.
  std::array sides{TradeSession(line.a.lowerSide(), {}), TradeSession(line.b.lowerSide(), {})};
  for (TradeSession& side : sides) side.offer(base::Bytes{side.host});
  // Leaves the handshake out of the count for `cut_after`.
  line.sent.clear();
  const auto step = [&] {
    if (line.sent.size() >= cut_after) line.loss = 100;
    for (std::size_t i = 0; i < 2; ++i) {
      Session& session = i == 0 ? line.a : line.b;
      sides[i].tick(line.now);
      sides[i].NudgeLastWord(session.bytesQueued());
      for (base::Bytes message; session.receive(message);) sides[i].onMessage(message);
      // Comes after the mail has been read, so that a last word which arrived before the end still
      // counts.
      if (session.state() == Session::State::Closed) sides[i].onDisconnected();
      // Presses Ready in every step until it holds, then yes in every step.
      sides[i].iAmReady() ? sides[i].confirm(true) : sides[i].setReady(true);
      for (const base::Bytes& message : sides[i].takeOutgoing()) session.sendReliable(message);
    }
    return sides[0].HasEnded() && sides[1].HasEnded();
  };
  EXPECT_TRUE(line.RunUntil(step, 600000)); // a lost offer may take its time
  return std::minmax(sides[0].outcome, sides[1].outcome);
}

TEST(TradeSession, OnABadLineBothSave) {
  for (unsigned seed = 0; seed < 5000; ++seed) {
    Line line(seed);
    line.loss = 30;
    line.delay = 150;
    line.jitter = 400;
    // SIZE_MAX packets are never reached, so this line loses a lot but isn't cut.
    EXPECT_EQ(TradeOver(line, SIZE_MAX), std::pair(Outcome::Done, Outcome::Done)) << seed;
  }
}

TEST(TradeSession, OnACutLineNobodyIsToldWrong) {
  for (unsigned seed = 0; seed < 40; ++seed) {
    Line cut(seed);
    cut.delay = 200;
    // The seed is also the number of packets before the cut, so the 40 runs break off after 0 to
    // 39 packets.
    const auto [first, second] = TradeOver(cut, seed);
    EXPECT_NE(first, Outcome::None) << seed;
    // Done on one side and DroppedWhileFinishing on the other is allowed, because the second side
    // is told that it can't be sure.
    EXPECT_FALSE(first == Outcome::Done && second == Outcome::NothingChanged) << seed;
  }
}

} // namespace
} // namespace zorvnet::trade
