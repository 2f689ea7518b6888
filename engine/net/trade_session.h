// Runs the protocol by which two games swap one creature each, so that either both saves change or neither does.
//
// Both offer, both are Ready for that pair of offers, both say Yes. Then each writes its new save beside the old one
// and says so, and puts it in place once the other has said the same. Only a line or a game that ends in that last
// exchange can leave one side saved alone.
//
// It is a plain state machine, which knows nothing of saves, sockets or clocks. It relies on its messages arriving once
// and in order.
#pragma once

#include "base/bytes.h"

#include <functional>
#include <string>
#include <vector>

namespace zorvnet::trade {

struct Verdict {
  bool ok = true;
  std::string text;

  static Verdict No(std::string why) { return {false, std::move(why)}; }
};

// An empty hook agrees.
struct Hooks {
  std::function<Verdict(const base::Bytes& theirs)> judge;
  std::function<Verdict(const base::Bytes& mine, const base::Bytes& theirs)> prepare; // does all that can fail
  std::function<Verdict(const base::Bytes& mine, const base::Bytes& theirs)> commit;  // called once at most
};

enum class Outcome : std::uint32_t { None, Done, NothingChanged, DroppedWhileFinishing, SaveFailed };

// A side that is finishing waits this long for the other's word.
inline constexpr std::uint64_t kFinishingWaitMs = 15000;

class TradeSession {
public:
  enum class State : std::uint32_t { Choosing, BothReady, Finishing, Done, Over };

  // Names two offers by their ids, first that of the side which speaks.
  struct Pair {
    std::uint32_t own = 0;
    std::uint32_t other = 0;
    bool operator==(const Pair&) const = default;
  };

  // Exactly one of the two sides must be the host.
  TradeSession(bool is_host, Hooks game_hooks) : host(is_host), hooks(std::move(game_hooks)) {}

  // These are what the player does. False, with a sentence in `error`, when it isn't possible now.
  bool offer(base::ByteView creature);
  bool withdraw();
  bool setReady(bool ready);
  bool confirm(bool yes);
  // Does nothing once the trade is being finished.
  void cancel();

  // Call these in every update: first with the time, then with the messages that have arrived.
  void tick(std::uint64_t now);
  void onMessage(base::ByteView message);
  void onDisconnected();
  std::vector<base::Bytes> takeOutgoing();

  // Call this in every update, with the bytes that the friend hasn't acknowledged. The line sends a lost message again
  // soon only when later ones arrive, and none come behind our last word: so small ones that say nothing follow until
  // he has it.
  void NudgeLastWord(std::uint64_t bytes_queued);

  bool HasEnded() const { return state >= State::Done; }
  bool iAmReady() const;
  bool friendIsReady() const;
  bool canReady() const;
  std::uint64_t digest() const;
  std::string status() const;

  // Read these, but change them only through the functions above. Every offer and every withdrawal takes a new id,
  // which ends each Ready and each Yes that named the old one.
  bool host;
  Hooks hooks;
  State state = State::Choosing;
  Outcome outcome = Outcome::None;
  std::uint32_t myOfferId = 0;
  base::Bytes myOffer;
  std::uint32_t friendOfferId = 0;
  base::Bytes friendOffer;
  std::uint32_t nextOfferId = 1;
  Verdict myVerdict;     // on the friend's offer
  Verdict friendVerdict; // on mine
  std::uint32_t friendVerdictFor = 0;
  Pair myReady;
  Pair friendReady;
  Pair friendConfirm;
  std::uint64_t friendDigest = 0;
  std::uint32_t confirmSentFor = 0; // the last offer of mine for which a Yes has left
  bool iConfirmed = false;
  bool friendConfirmed = false;
  bool preparedSent = false;
  bool preparedReceived = false;
  std::vector<base::Bytes> outgoing;
  std::string error;
  std::string endText;
  std::uint64_t lastHeardMs = 0; // with 0, the wait begins with the next tick
  std::uint64_t nowMs = 0;
  std::uint64_t nudges = 0; // how many were sent, of one byte each
  std::uint64_t lastNudgeMs = 0;

private:
  bool IsOpen();
  void SendOffer(base::Bytes creature);
  void sendReady(bool ready);
  void SendCancel(std::string_view why);

  // False when the message doesn't count as a word from the friend.
  bool OnOffer(const base::LittleEndian& in);
  bool OnVerdict(const base::LittleEndian& in);
  bool OnReady(const base::LittleEndian& in);
  bool OnConfirm(const base::LittleEndian& in);
  bool OnPrepared(const base::LittleEndian& in);
  void OnCancel(const base::LittleEndian& in);

  void advance();
  void BackToChoosing();
  void Prepare();
  void Commit();
  void end(Outcome how, std::string text);
};

} // namespace zorvnet::trade
