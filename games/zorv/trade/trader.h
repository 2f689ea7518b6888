// One save's side of a trade: which creatures it can give, whether it may take one, and the save that results.
#pragma once

#include "engine/net/trade_session.h"
#include "games/zorv/data/game_names.h"
#include "games/zorv/legality/legality.h"
#include "games/zorv/save/places.h"

namespace zorv::trade {

using zorvnet::trade::Verdict;

enum class ShadowState : std::uint8_t { NotShadow, Purified, Shadow };

// A creature as the trade screen shows it.
struct Card {
  std::string name;
  std::string speciesName;
  std::uint32_t level = 0;
  std::string nature;
  std::string item;
  std::string ability;
  std::array<std::string, save::layout::vorling::kMoveCount> moves;
  bool shiny = false;
  bool egg = false;
  std::string trainer;
  std::uint32_t trainerIds = 0;
  std::uint16_t speciesId = 0;
  std::uint32_t hp = 0;
  std::uint32_t maxHp = 0;
  bool fromModified = false; // it comes from a randomized or modified game
};

struct Entry : save::Place {
  save::Vorling vorling;
  base::Bytes wire;
  Card card;
  bool tradable = false;
  std::string why; // why it isn't tradable
};

// Puts new card data on the card in two steps, so that neither a full disk nor a slow one comes between two friends'
// saves. Each says false, with a sentence, when it couldn't.
struct Writer {
  std::function<bool(const base::Bytes& data, std::string& error)> stage; // writes the new data beside the old
  std::function<bool(std::string& error)> commit;                         // puts it in the old one's place
  std::function<void()> drop;                                             // removes what was staged
};

// A creature travels as its wire form: its record in the console's byte order, its `ShadowState`, and whether its game
// is modified.
class Trader {
public:
  virtual ~Trader() = default;

  bool Load(base::ByteView data, std::string& error);

  virtual std::string trainerName() const { return save::ToUtf8(save_.trainer); }
  // Lists every creature of the party and the boxes, those that can't be traded too.
  virtual std::vector<Entry> List() const;
  virtual Verdict CheckIncoming(base::ByteView wire) const;
  // Returns an empty card for what isn't a wire form.
  virtual Card DescribeWire(base::ByteView wire) const;
  // Builds the new save in memory. Whatever can be found wrong is found here, before either side writes.
  virtual Verdict Prepare(base::ByteView mine, base::ByteView theirs);
  Verdict Stage(const Writer& writer) const;
  // Afterwards no save is loaded: load the one that is now on the card before the next trade.
  virtual Verdict Commit(const Writer& writer);
  // The card data that `Prepare` built; empty when it hasn't.
  virtual const base::Bytes& result() const { return prepared_; }

  std::string Name(std::uint16_t species) const;
  Card Describe(const save::Vorling& vorling) const;
  base::Bytes Wire(const save::Vorling& vorling) const;
  Verdict JudgeFor(const save::Vorling& vorling, ShadowState shadow) const;

  static bool Parse(base::ByteView wire, save::Vorling& vorling, ShadowState& shadow);
  static Verdict Judge(const legality::Rules& rules, const save::Vorling& vorling, ShadowState shadow);
  // What the creature becomes by being traded, and by which method; 0 when it stays.
  static std::uint16_t TradeEvolution(const legality::Rules& rules, const save::Vorling& vorling, std::uint8_t& method);

  // The owner sets these, and keeps what they point to.
  const legality::Rules* rules = nullptr; // those of the game that this save plays, with its mods
  const GameNames* names = nullptr;
  const legality::Rules* plainRules = nullptr;
  bool modified = false;
  bool plainGame = false; // what comes in is then judged by `plainRules`

  // What `Prepare` has to tell the player.
  struct Arrival {
    std::string receivedName;
    std::string placeText;
    bool evolved = false;
    std::string evolvedFrom;
    std::string evolvedTo;
    bool memoAdded = false;
    bool incomingModified = false;
  };
  const Arrival& arrival() const { return arrival_; }

private:
  ShadowState ShadowStateOf(const save::Vorling& vorling) const;
  save::Vorling Receive(save::Vorling vorling, save::Save& save);
  void Evolve(save::Vorling& vorling, std::uint16_t target, std::uint8_t method);
  Verdict Seal(const save::Save& save, const save::Place& place);

  bool loaded_ = false;
  base::Bytes bytes_; // in the console's byte order, whatever the card had
  save::Save save_;
  save::ReadReport report_;
  base::Bytes prepared_;
  Arrival arrival_;
};

} // namespace zorv::trade
