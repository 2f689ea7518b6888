/*
 * Player calls and the friend's messages both change the fields and then run advance(), which
 * takes the state from Choosing through BothReady and Finishing to the end. What this side has to
 * say gathers in outgoing until the caller takes it. Ids decide whether a Ready, a Yes or a
 * verdict still holds, so a word about an older offer loses its force without being cleared. The
 * order of the State values matters, because tests such as state < State::Finishing rely on it.
 */
#include "engine/net/trade_session.h"

#include "base/fail.h"
#include "base/hash.h"

#include <utility>

namespace zorvnet::trade {
namespace {

using base::Fail;
using Writer = base::LittleEndianWriter;

// The first byte of a message. The numbers follow from the order here and both games must agree on
// them, so a new kind belongs at the end.
enum Kind : std::uint8_t {
  kNudge,    // says nothing
  kOffer,    // its id, a length, the creature; without a creature it withdraws the offer
  kVerdict,  // the offer's id, whether it is fine, why not
  kReady,    // a pair of ids, whether the sender is
  kConfirm,  // a pair of ids, the digest, 1
  kPrepared, // the digest
  kCancel,   // why
};

constexpr std::uint64_t kNudgeGapMs = 500;
constexpr std::size_t kLongestOffer = 1000, kLongestText = 300;
constexpr char kBeingChecked[] = "Waiting for your friend's game to check your Vorling.";
constexpr char kDisagree[] = "The two games disagree about what is being traded. Nothing was changed.";

std::string TextFrom(const base::LittleEndian& in, std::uint64_t at) {
  const base::ByteView text = in.Slice(at, kLongestText);
  return {text.begin(), text.end()};
}

// Mixing in the size marks where one offer stops. Without it "ab" then "c" would give the same
// digest as "a" then "bc".
std::uint64_t AddToDigest(std::uint64_t digest, const base::Bytes& offer) {
  return (base::Fnv1a(digest, offer) ^ offer.size()) * base::kFnvPrime;
}

} // namespace

bool TradeSession::offer(base::ByteView creature) {
  if (!IsOpen()) return false;
  // An empty creature is refused because on the line an offer without bytes means a withdrawal.
  // The upper limit also keeps the size within the 16 bits that SendOffer() gives it.
  if (creature.empty() || creature.size() > kLongestOffer) return Fail(error, "That Vorling can't be sent.");
  SendOffer({creature.begin(), creature.end()});
  advance();
  return true;
}

bool TradeSession::withdraw() {
  if (!IsOpen()) return false;
  if (!myOffer.empty()) SendOffer({});
  advance();
  return true;
}

bool TradeSession::setReady(bool ready) {
  if (!IsOpen()) return false;
  if (ready && iConfirmed) return true; // a second Ready would take the Yes back on this side alone
  // The questions below follow the order in which a player gets things done, so he hears about the
  // first one that is lacking.
  if (ready && !canReady()) {
    if (myOffer.empty()) return Fail(error, "Choose one of your Vorling first.");
    if (friendOffer.empty()) return Fail(error, "Your friend has not offered a Vorling yet.");
    if (!myVerdict.ok) return Fail(error, myVerdict.text);
    return Fail(error, friendVerdictFor == myOfferId ? friendVerdict.text : kBeingChecked);
  }
  sendReady(ready);
  advance();
  return true;
}

bool TradeSession::confirm(bool yes) {
  if (state != State::BothReady) return Fail(error, "Both of you have to be Ready first.");
  // A No takes back the Ready too. If our Yes had already left, advance() then sends the offer
  // again under a new id.
  if (!yes) return setReady(false);
  if (iConfirmed) return true;
  iConfirmed = true;
  // This stays when iConfirmed is cleared, so BackToChoosing() can still tell that a Yes for this
  // offer is on its way.
  confirmSentFor = myOfferId;
  outgoing.push_back(Writer().U8(kConfirm).U32(myOfferId).U32(friendOfferId).U64(digest()).U8(1).Take());
  advance();
  return true;
}

void TradeSession::cancel() {
  // Once our kPrepared is queued the friend may save at any moment, so leaving now could split the
  // two saves.
  if (state >= State::Finishing) return;
  SendCancel("");
  end(Outcome::NothingChanged, "You left the trade. Nothing was changed.");
}

void TradeSession::tick(std::uint64_t now) {
  nowMs = now;
  if (lastHeardMs == 0) lastHeardMs = now;
  // With a wait that began at 40000, a tick at 55000 still waits and one at 55001 gives up. The
  // difference is unsigned, so the time passed in must not run backwards.
  if (state == State::Finishing && now - lastHeardMs > kFinishingWaitMs) onDisconnected();
}

void TradeSession::onMessage(base::ByteView message) {
  if (HasEnded()) return;
  const base::LittleEndian in(message);
  const std::uint8_t kind = in.U8(0);
  if (kind == kCancel) return OnCancel(in);
  // A handler that returns false has either ignored the message or already ended the trade, and
  // neither needs advance(). Nudges and unknown kinds match nothing here and are dropped.
  const bool counts = (kind == kOffer && OnOffer(in)) || (kind == kVerdict && OnVerdict(in)) ||
                      (kind == kReady && OnReady(in)) || (kind == kConfirm && OnConfirm(in)) ||
                      (kind == kPrepared && OnPrepared(in));
  if (!counts) return;
  // Once we are finishing, only the friend's last word matters: he can't hold us there by repeating others.
  if (state != State::Finishing) lastHeardMs = nowMs;
  advance();
}

void TradeSession::onDisconnected() {
  if (state != State::Finishing) return end(Outcome::NothingChanged, "The connection dropped. Nothing was changed.");
  end(Outcome::DroppedWhileFinishing, "The connection dropped while finishing. Nothing was saved on this PC. If your "
                                      "friend's game did save, the trade can be redone; check your Vorling.");
}

void TradeSession::NudgeLastWord(std::uint64_t bytes_queued) {
  // Each nudge is one byte. A 9-byte kPrepared with two nudges behind it leaves 11 bytes queued,
  // more than 2, so another may go; when at most 2 bytes are left, the last word has arrived. This
  // goes on after the trade has ended, since the friend may still need that word.
  if (state < State::Finishing || bytes_queued <= nudges || nowMs - lastNudgeMs < kNudgeGapMs) return;
  outgoing.push_back({kNudge});
  ++nudges;
  lastNudgeMs = nowMs;
}

// A cancel is queued just before the trade ends, so the caller has to collect messages once more
// after that.
std::vector<base::Bytes> TradeSession::takeOutgoing() { return std::exchange(outgoing, {}); }

bool TradeSession::iAmReady() const {
  // Unset pairs are 0 and 0, just like the ids before any offer, so without the tests for 0 both
  // sides would begin as Ready.
  return myOfferId != 0 && friendOfferId != 0 && myReady == Pair{myOfferId, friendOfferId};
}

bool TradeSession::friendIsReady() const {
  // The friend names his own offer first. With our offer 3 and his 5, our pair is {3, 5} and his
  // is {5, 3}.
  return myOfferId != 0 && friendOfferId != 0 && friendReady == Pair{friendOfferId, myOfferId};
}

bool TradeSession::canReady() const {
  return !myOffer.empty() && !friendOffer.empty() && myVerdict.ok && friendVerdictFor == myOfferId && friendVerdict.ok;
}

std::uint64_t TradeSession::digest() const {
  // Both games put the host's offer first, so they hash the same bytes in the same order.
  return AddToDigest(AddToDigest(base::kFnvSuiteStart, host ? myOffer : friendOffer), host ? friendOffer : myOffer);
}

std::string TradeSession::status() const {
  if (HasEnded()) return endText;
  if (state == State::Finishing) return "Finishing the trade...";
  if (state == State::BothReady)
    return iConfirmed ? "Waiting for your friend to answer." : "Both Ready. Answer Yes or No.";
  if (myOffer.empty()) return "Choose one of your Vorling to offer.";
  if (friendOffer.empty()) return "Waiting for your friend to offer a Vorling.";
  if (!myVerdict.ok) return "Can't take it: " + myVerdict.text;
  if (friendVerdictFor != myOfferId) return kBeingChecked;
  if (!friendVerdict.ok) return "Your friend's game can't take it: " + friendVerdict.text;
  if (iAmReady()) return "Waiting for your friend to be Ready.";
  return friendIsReady() ? "Your friend is Ready." : "Press Ready when you are happy with the trade.";
}

bool TradeSession::IsOpen() { return state < State::Finishing || Fail(error, "The trade is already being finished."); }

void TradeSession::SendOffer(base::Bytes creature) {
  myOfferId = nextOfferId++;
  myOffer = std::move(creature);
  // Ids begin at 1, so 0 stands for no verdict yet. The fresh Verdict below reads as ok, and this
  // id is what keeps canReady() false until the friend's game has answered.
  friendVerdictFor = 0;
  friendVerdict = {};
  iConfirmed = false;
  const auto size = static_cast<std::uint16_t>(myOffer.size());
  outgoing.push_back(Writer().U8(kOffer).U32(myOfferId).U16(size).Add(myOffer).Take());
}

void TradeSession::sendReady(bool ready) {
  myReady = ready ? Pair{myOfferId, friendOfferId} : Pair{};
  iConfirmed = false;
  outgoing.push_back(Writer().U8(kReady).U32(myReady.own).U32(myReady.other).U8(ready).Take());
}

void TradeSession::SendCancel(std::string_view why) { outgoing.push_back(Writer().U8(kCancel).Text(why).Take()); }

bool TradeSession::OnOffer(const base::LittleEndian& in) {
  constexpr std::uint64_t kCreatureAt = 7;
  // One byte of kind, four of id and two of size come first. A creature of 20 bytes must therefore
  // arrive in a message of exactly 27.
  const std::uint32_t id = in.U32(1), size = in.U16(5);
  if (id == 0 || size > kLongestOffer || in.size() != kCreatureAt + size) return false;
  // A side that is finishing can't send offers, so the friend's game had not got that far when it
  // sent this one.
  if (state == State::Finishing) {
    end(Outcome::NothingChanged, "Your friend changed their offer. Nothing was changed.");
    return false;
  }
  // Were the id used again, our Ready for another creature would stand for this one.
  if (id == myReady.other) myReady = {};
  friendOfferId = id;
  friendOffer.assign(in.bytes().begin() + kCreatureAt, in.bytes().end());
  // Either Yes was given for the friend's previous offer.
  iConfirmed = friendConfirmed = false;
  myVerdict = friendOffer.empty() ? Verdict::No("Your friend has not offered a Vorling.")
              : hooks.judge       ? hooks.judge(friendOffer)
                                  : Verdict{};
  const std::string_view why = std::string_view(myVerdict.text).substr(0, kLongestText);
  // The verdict carries the friend's id for the offer, so that he can tell it from one on an offer
  // he has since replaced.
  outgoing.push_back(Writer().U8(kVerdict).U32(id).U8(myVerdict.ok).Text(why).Take());
  return true;
}

bool TradeSession::OnVerdict(const base::LittleEndian& in) {
  // If we offer 4 and then 5, the verdict on 4 may arrive after 5 has left. It is dropped, and we
  // go on waiting for the one on 5.
  if (!in.Holds(0, 6) || in.U32(1) != myOfferId) return false;
  friendVerdictFor = myOfferId;
  friendVerdict = {in.U8(5) != 0, TextFrom(in, 6)};
  return true;
}

bool TradeSession::OnReady(const base::LittleEndian& in) {
  if (!in.Holds(0, 10)) return false;
  const bool ready = in.U8(9) != 0;
  if (state == State::Finishing) {
    if (!ready) end(Outcome::NothingChanged, "Your friend took back their Ready. Nothing was changed.");
    return false;
  }
  // The pair is stored unchecked, because friendIsReady() compares it with the current ids
  // whenever it matters. His Yes goes with it, just as sendReady() clears it on his side.
  friendReady = ready ? Pair{in.U32(1), in.U32(5)} : Pair{};
  friendConfirmed = false;
  return true;
}

bool TradeSession::OnConfirm(const base::LittleEndian& in) {
  // A No doesn't travel as a kConfirm; it arrives as a Ready taken back.
  if (!in.Holds(0, 18) || in.U8(17) == 0) return false;
  friendConfirm = {in.U32(1), in.U32(5)};
  friendDigest = in.U64(9);
  friendConfirmed = true;
  return true;
}

bool TradeSession::OnPrepared(const base::LittleEndian& in) {
  if (!in.Holds(0, 9) || state == State::Choosing) return false;
  // The digest is taken from the offers as we hold them now, so a friend who prepared anything
  // else ends the trade before we commit.
  preparedReceived = in.U64(1) == digest();
  if (!preparedReceived) end(Outcome::NothingChanged, kDisagree);
  return preparedReceived;
}

void TradeSession::OnCancel(const base::LittleEndian& in) {
  const std::string why = TextFrom(in, 1);
  // A kCancel is sent only before its sender reaches Finishing, so he has saved nothing, and
  // neither have we.
  end(Outcome::NothingChanged, why.empty()
                                   ? "Your friend left the trade. Nothing was changed."
                                   : "Your friend's game can't finish the trade: " + why + " Nothing was changed.");
}

// A side that is finishing commits the moment it has the friend's word, so no message finds it waiting with that word.
void TradeSession::advance() {
  // One call may pass through several states: a friend's message can lead to BothReady, and a Yes
  // to Prepare() and Commit(). Each step tests the state again because the one before may have
  // gone back or ended the trade.
  const bool both_ready = iAmReady() && friendIsReady();
  if (state == State::Choosing && both_ready) state = State::BothReady;
  if (state == State::BothReady && !both_ready) BackToChoosing();
  const bool both_said_yes = iConfirmed && friendConfirmed && friendConfirm == Pair{friendOfferId, myOfferId};
  if (state == State::BothReady && both_said_yes) Prepare();
  if (state == State::Finishing && preparedReceived) Commit();
}

// The friend may be acting on a Yes of ours that no longer holds. Under a new id, nothing that answers it counts.
void TradeSession::BackToChoosing() {
  state = State::Choosing;
  iConfirmed = friendConfirmed = preparedReceived = false;
  // Say our Yes for offer 3 has left and the friend answers with {5, 3}. Sent again as 4, our
  // offer makes that answer fail against {5, 4}. If the id has already moved on, nothing more is
  // needed. SendOffer() takes its bytes by value, so it can be given myOffer itself.
  if (confirmSentFor == myOfferId) SendOffer(myOffer);
}

void TradeSession::Prepare() {
  // Compared before the hook runs, so nothing is prepared for a trade that the two games see
  // differently.
  if (friendDigest != digest()) {
    SendCancel("");
    return end(Outcome::NothingChanged, kDisagree);
  }
  if (const Verdict built = hooks.prepare ? hooks.prepare(myOffer, friendOffer) : Verdict{}; !built.ok) {
    SendCancel(built.text);
    return end(Outcome::NothingChanged,
               "The trade can't be finished on this PC: " + built.text + " Nothing was changed.");
  }
  // This goes out only after the hook has succeeded, because the friend commits on the strength of
  // it.
  outgoing.push_back(Writer().U8(kPrepared).U64(digest()).Take());
  preparedSent = true;
  state = State::Finishing;
  lastHeardMs = 0; // preparing may have taken a while
}

void TradeSession::Commit() {
  // Both results lead to end(), which leaves Finishing, so advance() can't come here twice.
  const Verdict written = hooks.commit ? hooks.commit(myOffer, friendOffer) : Verdict{};
  if (written.ok) return end(Outcome::Done, "The trade is done.");
  end(Outcome::SaveFailed, "The trade was agreed but saving failed on this PC: " + written.text +
                               " Your friend's game may have saved; check your Vorling.");
}

void TradeSession::end(Outcome how, std::string text) {
  // The first ending stands: a connection that drops after Done doesn't change the outcome.
  if (HasEnded()) return;
  state = how == Outcome::Done ? State::Done : State::Over;
  outcome = how;
  endText = std::move(text);
}

} // namespace zorvnet::trade
