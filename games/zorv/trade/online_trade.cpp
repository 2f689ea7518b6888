#include "games/zorv/trade/online_trade.h"

#include "engine/net/basics.h"

namespace zorv::trade {
namespace {

using zorvnet::trade::TradeSession;

constexpr std::uint64_t kShortestLingerMs = 1200;
constexpr std::uint64_t kLongestWritingMs = zorvnet::trade::kFinishingWaitMs - 5000; // the rest is for the line

// Tells the friend which game we play, and that it is in its trade screen.
base::Bytes TagOf(bool tessiv) { return base::BigEndianWriter().Text(tessiv ? "TST2" : "ZVT2").Take(); }

} // namespace

OnlineTrade::OnlineTrade(Trader& trader, Writer writer, bool use_defaults)
    : trader_(trader), writer_(std::move(writer)), use_defaults_(use_defaults) {}

std::string OnlineTrade::StartHost() {
  Begin(zorvnet::newRoomCode());
  return room_code_;
}

bool OnlineTrade::StartJoin(std::string_view code) {
  Begin(code);
  return state_ == State::Connecting;
}

void OnlineTrade::Begin(std::string_view code) {
  entries_ = trader_.List();
  offered_index_ = -1;
  problem_.clear();
  over_at_.reset();
  session_.reset();
  connection_ = std::make_unique<zorvnet::Connection>();

  zorvnet::ConnectionConfig settings = use_defaults_ ? zorvnet::Connection::defaultConfig() : config;
  settings.info = TagOf(tessiv);
  const bool started = connection_->start(code, settings);
  state_ = started ? State::Connecting : State::Over;
  room_code_ = started ? connection_->status().roomCode : std::string(code);
}

void OnlineTrade::Update() {
  if (connection_ == nullptr) return;
  const zorvnet::ConnectionStatus status = connection_->status();
  if (state_ == State::Connecting) MeetFriend(status);
  if (session_ != nullptr) Exchange(status, zorvnet::nowMs());
}

void OnlineTrade::MeetFriend(const zorvnet::ConnectionStatus& status) {
  if (status.phase != zorvnet::Phase::Connected && !status.HasEnded()) return;
  // Such a friend leaves at once, and may be gone before we look.
  if (status.friendInfo == TagOf(!tessiv)) {
    problem_ = tessiv ? "Your friend plays Vorling ZORV; you play Vorling Tessiv. "
                      : "Your friend plays Vorling Tessiv; you play Vorling ZORV. ";
    problem_ += "ZORV and Tessiv players cannot trade with each other.";
  }
  if (status.HasEnded()) {
    state_ = State::Over;
    return Log("[trade] connection ended: " + status.message);
  }
  if (status.friendInfo != TagOf(tessiv)) {
    Log("[trade] the friend is not in the trade screen (other fingerprint)");
    return Leave();
  }
  zorvnet::trade::Hooks hooks = {
      .judge = [this](const base::Bytes& theirs) { return trader_.CheckIncoming(theirs); },
      .prepare = [this](const base::Bytes& mine, const base::Bytes& theirs) { return Prepare(mine, theirs); },
      .commit = [this](const base::Bytes&, const base::Bytes&) { return trader_.Commit(writer_); }};
  session_ = std::make_unique<TradeSession>(status.lowerSide, std::move(hooks));
  state_ = State::Trading;
  Log("[trade] connected; trade session started");
}

Verdict OnlineTrade::Prepare(const base::Bytes& mine, const base::Bytes& theirs) {
  if (const Verdict built = trader_.Prepare(mine, theirs); !built.ok) return built;
  const std::uint64_t started = zorvnet::nowMs();
  const Verdict staged = trader_.Stage(writer_);
  // The friend may be waiting for our word already. Were it to reach him too late, we alone would save.
  const bool is_late = zorvnet::nowMs() - started > kLongestWritingMs;
  return staged.ok && is_late ? Verdict::No("Writing the new save took too long.") : staged;
}

void OnlineTrade::Exchange(const zorvnet::ConnectionStatus& status, std::uint64_t now) {
  // After a long frame the friend's last word may be waiting here, and he has saved: the time isn't up then.
  if (session_->state == TradeSession::State::Finishing) ReadMessages();
  session_->tick(now);
  session_->NudgeLastWord(status.bytesQueued);
  ReadMessages();
  if (status.HasEnded()) session_->onDisconnected();

  if (state_ == State::Trading && session_->HasEnded()) {
    state_ = State::Over;
    over_at_ = now;
    if (session_->outcome != zorvnet::trade::Outcome::Done) writer_.drop();
    Log("[trade] over: " + session_->endText);
  }
  CloseWhenHeard(now);
}

// Our word that we will save must be on its way before the message is read that lets us save.
void OnlineTrade::ReadMessages() {
  SendQueue();
  for (base::Bytes message; connection_->receive(message); SendQueue()) session_->onMessage(message);
}

void OnlineTrade::SendQueue() {
  for (const base::Bytes& message : session_->takeOutgoing()) {
    if (!connection_->send(message, true)) return session_->onDisconnected();
  }
}

// The friend may still be waiting for our last message, and saves only when it comes.
void OnlineTrade::CloseWhenHeard(std::uint64_t now) {
  if (!over_at_ || now - *over_at_ <= kShortestLingerMs) return;
  if (connection_->status().bytesQueued != 0 && now - *over_at_ <= zorvnet::trade::kFinishingWaitMs) return;
  connection_->close();
  over_at_.reset();
}

void OnlineTrade::Leave() {
  if (session_ != nullptr) {
    if (session_->state == TradeSession::State::Finishing) return;
    session_->cancel();
    SendQueue();
  }
  if (connection_ != nullptr) connection_->close();
  state_ = State::Over;
}

bool OnlineTrade::Offer(int index) {
  if (session_ == nullptr || index < 0 || index >= std::ssize(entries_)) return false;
  const Entry& entry = entries_[static_cast<std::size_t>(index)];
  if (!entry.tradable || !session_->offer(entry.wire)) return false;
  offered_index_ = index;
  return true;
}

bool OnlineTrade::Withdraw() {
  if (session_ == nullptr || !session_->withdraw()) return false;
  offered_index_ = -1;
  return true;
}

bool OnlineTrade::Ready(bool ready) { return session_ != nullptr && session_->setReady(ready); }

bool OnlineTrade::Answer(bool yes) { return session_ != nullptr && session_->confirm(yes); }

std::string OnlineTrade::connectionText() const {
  if (!problem_.empty() || connection_ == nullptr) return problem_;
  const zorvnet::ConnectionStatus status = connection_->status();
  return status.detail.empty() ? status.message : status.message + " " + status.detail;
}

Card OnlineTrade::friendCard() const {
  return session_ != nullptr ? trader_.DescribeWire(session_->friendOffer) : Card{};
}

void OnlineTrade::Log(const std::string& line) const {
  if (log) log(line);
}

} // namespace zorv::trade
