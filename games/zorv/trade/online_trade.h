// A trade over the internet, as the game's trade screen drives it: `Update` once a frame, the rest when the player
// presses something. All on one thread.
#pragma once

#include "engine/net/connection.h"
#include "games/zorv/trade/trader.h"

#include <memory>

namespace zorv::trade {

class OnlineTrade {
public:
  enum class State : std::int32_t { NotStarted, Connecting, Trading, Over };

  // The trader must outlive this. With `use_defaults`, `config` doesn't count.
  OnlineTrade(Trader& trader, Writer writer, bool use_defaults);
  OnlineTrade(const OnlineTrade&) = delete;
  OnlineTrade& operator=(const OnlineTrade&) = delete;

  // Both start a new trade with the save that the trader has loaded; after a trade it has none. `StartHost` returns the
  // code to tell the friend.
  std::string StartHost();
  bool StartJoin(std::string_view code);

  void Update();
  // Does nothing while the trade is being finished: go on calling `Update`.
  void Leave();

  // When one of these returns false, `tradeSession()->error` may tell why.
  bool Offer(int index);
  bool Withdraw();
  bool Ready(bool ready);
  bool Answer(bool yes);

  State state() const { return state_; }
  const std::string& roomCode() const { return room_code_; }
  const std::vector<Entry>& entries() const { return entries_; }
  int offeredIndex() const { return offered_index_; } // -1: none
  std::string connectionText() const;
  Card friendCard() const;
  // There is a connection from the start on, and a session once the friend is there. Before that they are null.
  const zorvnet::Connection* connection() const { return connection_.get(); }
  const zorvnet::trade::TradeSession* tradeSession() const { return session_.get(); }

  zorvnet::ConnectionConfig config = zorvnet::Connection::defaultConfig();
  bool tessiv = false; // the running game
  std::function<void(const std::string& line)> log;

private:
  void Begin(std::string_view code);
  void MeetFriend(const zorvnet::ConnectionStatus& status);
  Verdict Prepare(const base::Bytes& mine, const base::Bytes& theirs);
  void Exchange(const zorvnet::ConnectionStatus& status, std::uint64_t now);
  void ReadMessages();
  void SendQueue();
  void CloseWhenHeard(std::uint64_t now);
  void Log(const std::string& line) const;

  Trader& trader_;
  Writer writer_;
  bool use_defaults_;
  std::string problem_; // takes the place of the connection's sentence
  std::unique_ptr<zorvnet::Connection> connection_;
  std::unique_ptr<zorvnet::trade::TradeSession> session_;
  std::vector<Entry> entries_;
  std::string room_code_;
  State state_ = State::NotStarted;
  int offered_index_ = -1;
  std::optional<std::uint64_t> over_at_; // set while the connection is still to be closed
};

} // namespace zorv::trade
