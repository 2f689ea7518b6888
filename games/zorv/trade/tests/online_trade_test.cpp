/*
 * Plays whole trades between two OnlineTrade objects over real UDP on this machine, and checks
 * above all that either both sides save or neither does. The test's own thread draws the frames of
 * both games, while a second thread passes the packets on. A test can stop one game's frames or
 * keep packets from one side, and so choose the moment at which things go wrong. The saves are
 * only flags, set by a made-up Writer. Most tests start from the point where one last exchange is
 * open.
 */
#include "games/zorv/trade/online_trade.h"

#include "engine/net/udp.h"
#include "games/zorv/trade/tests/player.h"

namespace zorv::trade {
namespace {

using testing::HasSubstr;
using zorvnet::Endpoint;
using State = zorvnet::trade::TradeSession::State;

// One side of the trade. The writer's functions point back at this object, so it has to stay where
// it is; the atomic member already rules out copying and moving.
struct Player {
  explicit Player(const testkit::MadeUpSave& save) : trader(TraderOf(save)) {}

  bool Is(State state) const { return trade->tradeSession() != nullptr && trade->tradeSession()->state == state; }

  Trader trader;
  // Staging fails when has_room is false, as on a full disk. The trade gets a copy of the writer,
  // but its functions still set the flags here.
  Writer writer = {.stage = [this](auto&, auto&) { return has_room; },
                   .commit = [this](auto&) { return saved = true; },
                   .drop = [this] { dropped = true; }};
  bool has_room = true, saved = false, dropped = false;
  bool updates = true; // its game goes on drawing frames
  // Declared after the trader and writer it is built from, so it also goes before them. A test can
  // reset it to make the player vanish.
  std::optional<OnlineTrade> trade{std::in_place, trader, writer, false};
  // Atomic because the relay's thread reads it while the test sets it.
  std::atomic<bool> hears = true;
};

// Two real connections on this machine. All their packets go through a relay, which can keep them from one side.
class Online : public testing::Test {
protected:
  // Each side knows only the relay's address and asks no helper server, so no packet can go around
  // the relay.
  void Start() {
    ASSERT_TRUE(relay_.open(0));
    for (Player* const player : {&alex_, &rose_}) {
      player->trade->config = {};
      player->trade->config.goBetween = false;
      player->trade->config.directAddresses = {Endpoint::v4(127, 0, 0, 1, relay_.localPort()).str()};
    }
    const std::string code = alex_.trade->StartHost();
    Endpoint alex;
    // Only Alex has started yet, so the first packet shows his address. It is taken with an empty
    // buffer and not passed on; his connection has to send again.
    ASSERT_TRUE(relay_.waitReadable(60000) && relay_.recvFrom(alex, {}) >= 0);
    pump_ = std::jthread([this, alex](const std::stop_token& stop) { Relay(alex, stop); });
    ASSERT_TRUE(rose_.trade->StartJoin(code));
  }

  void Relay(const Endpoint& alex, const std::stop_token& stop) {
    std::array<std::uint8_t, 2048> buffer;
    for (Endpoint from, rose; !stop.stop_requested();) {
      // The short wait lets the loop notice a stop request even when no packets come.
      const int size = relay_.waitReadable(5) ? relay_.recvFrom(from, buffer) : -1;
      if (size < 0) continue;
      // Whoever isn't Alex is Rose; her address is learned from her own packets.
      if (from != alex) rose = from;
      const base::ByteView packet(buffer.data(), static_cast<std::size_t>(size));
      // The receiver's flag decides. A withheld packet is lost without the sender being told.
      if ((from == alex ? rose_ : alex_).hears) relay_.sendTo(from == alex ? rose : alex, packet);
    }
  }

  // Draws a frame for both games, then looks. The condition may also be a press, which is then
  // tried until it is accepted. It gives up after 20000 frames of at least 2 ms, so after 40
  // seconds or more.
  bool Until(const std::function<bool()>& reached) {
    for (int frame = 0; frame < 20000; ++frame) {
      for (Player* const player : {&alex_, &rose_}) {
        if (player->updates) player->trade->Update();
      }
      if (reached()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return false;
  }

  // Alex has said Yes, and his game stands still; Rose has said Yes too, and waits for his last word.
  void UpToTheLastExchange() {
    Start();
    for (Player* const player : {&alex_, &rose_}) ASSERT_TRUE(Until([&] { return player->trade->Offer(0); }));
    EXPECT_EQ(alex_.trade->offeredIndex(), 0);
    for (Player* const player : {&alex_, &rose_}) ASSERT_TRUE(Until([&] { return player->trade->Ready(true); }));
    ASSERT_TRUE(Until([&] { return alex_.trade->Answer(true); }));
    ASSERT_TRUE(Until([&] { return rose_.trade->tradeSession()->friendConfirmed; }));
    // From here on her Yes lies unread on his side, and his last word can't come before a test
    // lets him go on.
    alex_.updates = false;
    ASSERT_TRUE(rose_.trade->Answer(true) && rose_.Is(State::Finishing));
    // Her Yes has left her queue, so what a test does to her now can't hold it back.
    ASSERT_TRUE(Until([&] { return rose_.trade->connection()->status().bytesQueued == 0; }));
  }

  Player alex_{Alex()}, rose_{Rose()};
  zorvnet::UdpSocket relay_;
  std::jthread pump_;
};

TEST_F(Online, NeitherLeavingNorASlowLastPacketMakesItOneSided) {
  ASSERT_NO_FATAL_FAILURE(UpToTheLastExchange());
  // Has no effect, as her trade is being finished: she has given her word and must wait for his.
  rose_.trade->Leave();
  rose_.hears = false;
  alex_.updates = true;
  ASSERT_TRUE(Until([&] { return alex_.saved; }));
  // Twice the 1200 ms after which Alex may close once his queue is empty. His last word is still
  // queued, so he has to stay longer.
  const std::uint64_t later = zorvnet::nowMs() + 2400;
  // Only lets the time pass while both games go on; the result doesn't matter.
  Until([&] { return zorvnet::nowMs() > later; });
  rose_.hears = true;
  EXPECT_TRUE(Until([&] { return rose_.saved && alex_.trade->connection()->status().HasEnded(); }));
  EXPECT_EQ(rose_.trade->friendCard().trainer, "ALEX");
}

TEST_F(Online, AFullDiskOnOneSideKeepsBothFromSaving) {
  // His staging fails after both have said Yes, so he sends a refusal in place of his last word.
  alex_.has_room = false;
  ASSERT_NO_FATAL_FAILURE(UpToTheLastExchange());
  alex_.updates = true;
  ASSERT_TRUE(Until([&] { return alex_.Is(State::Over) && rose_.Is(State::Over); }));
  EXPECT_FALSE(alex_.saved || rose_.saved);
  EXPECT_TRUE(rose_.dropped);
  EXPECT_EQ(rose_.trade->tradeSession()->status(),
            "Your friend's game can't finish the trade: The save could not be written. Nothing was changed.");
}

TEST_F(Online, AGameThatStoodStillSavesWhenTheLastWordCameMeanwhile) {
  ASSERT_NO_FATAL_FAILURE(UpToTheLastExchange());
  rose_.updates = false;
  alex_.updates = true;
  ASSERT_TRUE(Until([&] { return alex_.saved && rose_.trade->connection()->status().HasEnded(); }));
  // Pretend that her last frame was that long ago.
  const_cast<zorvnet::trade::TradeSession*>(rose_.trade->tradeSession())->lastHeardMs -=
      zorvnet::trade::kFinishingWaitMs;
  // Her time is up by the clock, but his word is waiting in the connection. This single frame must
  // read it before it checks the time, or he alone would have saved.
  rose_.trade->Update();
  EXPECT_TRUE(rose_.saved) << rose_.trade->tradeSession()->status();
}

TEST_F(Online, NobodySavesWhoseFriendIsAlreadyGone) {
  ASSERT_NO_FATAL_FAILURE(UpToTheLastExchange());
  // Must come before the reset, because Until would otherwise update a trade that no longer
  // exists.
  rose_.updates = false;
  rose_.trade.reset();
  ASSERT_TRUE(Until([&] { return alex_.trade->connection()->status().HasEnded(); }));
  // His first frame since she said Yes. Even if he reads her Yes now, his word can't reach her any
  // more, so he must not save.
  alex_.trade->Update();
  EXPECT_TRUE(alex_.Is(State::Over));
  EXPECT_FALSE(alex_.saved);
}

TEST_F(Online, TheFriendHearsThatOneHasLeft) {
  Start();
  ASSERT_TRUE(Until([&] { return alex_.Is(State::Choosing) && rose_.Is(State::Choosing); }));
  // Below the list, the Shadow Vorling that can't be traded, and past the last of six entries.
  for (const int index : {-1, 3, 6}) EXPECT_FALSE(alex_.trade->Offer(index));
  EXPECT_EQ(alex_.trade->offeredIndex(), -1);
  alex_.trade->Leave();
  ASSERT_TRUE(Until([&] { return rose_.Is(State::Over); }));
  EXPECT_EQ(rose_.trade->tradeSession()->status(), "Your friend left the trade. Nothing was changed.");
}

TEST_F(Online, PlayersOfTheTwoGamesAreBothToldSo) {
  // Set before the start, since the tag sent to the friend is made there.
  rose_.trade->tessiv = true;
  rose_.updates = false;
  Start();
  ASSERT_TRUE(Until([&] { return rose_.trade->connection()->status().HasEnded(); }));
  // Alex has left before her game looked even once. The connection still knows his tag, so she
  // gets the reason and not just a lost connection.
  rose_.trade->Update();
  EXPECT_THAT(alex_.trade->connectionText(),
              HasSubstr("Your friend plays Vorling Tessiv; you play Vorling ZORV. ZORV"));
  EXPECT_THAT(rose_.trade->connectionText(),
              HasSubstr("Your friend plays Vorling ZORV; you play Vorling Tessiv. ZORV"));
}

} // namespace
} // namespace zorv::trade
