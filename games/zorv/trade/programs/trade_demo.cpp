// Stands in for the game's trade screen: prints what the screen would say, and presses what it is told to.
#include "base/text.h"
#include "games/zorv/data/catalog.h"
#include "games/zorv/data/disc_entries.h"
#include "games/zorv/trade/card_save.h"
#include "games/zorv/trade/online_trade.h"
#include "platform/disc/disc.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>

namespace {

using zorv::trade::OnlineTrade;

// Exit codes for a caller: 0 when the trade is done or the list is printed, 1 when the trade ended
// in another way, 2 when the arguments are wrong or the disc or save can't be loaded.
constexpr char kUsage[] = R"(Usage: trade_demo CARD_FOLDER DISC list
       trade_demo CARD_FOLDER DISC host|CODE [OPTION VALUE]...

  --press WHAT           offer=NUMBER, withdraw, ready, yes, no or leave; in their order, each as soon as it is possible
  --stun HOST:PORT       a helper server of either kind. Without any, none is asked
  --tracker HOST:PORT
  --friend ADDRESS:PORT  where the friend is, when that is known
  --port NUMBER          our own
  --announce MS          the time between two requests to a tracker
  --connect-timeout MS
  --die-at NUMBER        is killed as it shows that line of the trade, counted from 1
  --die-later FRAMES     or so many frames after

Ends with 0 when the trade is done.
)";

// What the command line asks for. The front of the queue is the next press. With die_at 0 the
// program is never killed, whatever die_later says.
struct Options {
  zorvnet::ConnectionConfig config;
  std::deque<std::string> presses;
  int die_at = 0;
  int die_later = 0;
};

// Options with texts may be repeated, and each value is added behind the earlier ones; for a
// number the last one counts. False means an unknown name, and main then prints the usage.
bool ReadOption(std::string_view name, const char* value, Options& options) {
  zorvnet::ConnectionConfig& config = options.config;
  // Converted before the name is known, so a text goes through here too; its number is simply not
  // used.
  const auto number = static_cast<std::uint32_t>(std::strtoul(value, nullptr, 10));
  if (name == "--press") {
    options.presses.emplace_back(value);
  } else if (name == "--stun") {
    config.stunServers.emplace_back(value);
  } else if (name == "--tracker") {
    config.trackers.emplace_back(value);
  } else if (name == "--friend") {
    config.directAddresses.emplace_back(value);
  } else if (name == "--port") {
    config.localPort = static_cast<std::uint16_t>(number);
  } else if (name == "--announce") {
    config.announceIntervalMs = number;
  } else if (name == "--connect-timeout") {
    config.connectTimeoutMs = number;
  } else if (name == "--die-at") {
    options.die_at = static_cast<int>(number);
  } else if (name == "--die-later") {
    options.die_later = static_cast<int>(number);
  } else {
    return false;
  }
  return true;
}

// Returns the rules, or nothing with the reason in error. The names are filled in only when the
// catalog could be built.
std::optional<zorv::legality::Rules> ReadGame(const char* disc, zorv::GameNames& names, std::string& error) {
  char reason[512] = "";
  if (!PortDisc_Open(disc, reason, sizeof reason)) {
    error = reason;
    return std::nullopt;
  }
  zorv::data::DiscEntries entries;
  engine::mods::DataCatalog catalog;
  std::optional<zorv::legality::Rules> rules;
  if (zorv::data::BuildDataCatalog(entries.Reader(), catalog, error)) {
    rules = zorv::legality::ReadRules(catalog, entries.Reader(), error);
    names = zorv::NamesIn(catalog);
  }
  // Reached with or without rules, so that a disc once opened is closed again. Main uses the rules
  // and names after this.
  PortDisc_Close();
  return rules;
}

// Flushed line by line: SIGKILL throws away what is still in the buffer, and a reader behind a
// pipe would miss the last lines before --die-at.
void Say(const std::string& line) {
  std::puts(line.c_str());
  std::fflush(stdout);
}

std::string LineOf(const zorv::trade::Card& card) {
  return base::Fmt("%s (%s of %s), level %u", card.name.c_str(), card.speciesName.c_str(), card.trainer.c_str(),
                   card.level);
}

// The number in front is the index in the trader's list. OnlineTrade takes its entries from the
// same list, so it is also the NUMBER for --press offer=NUMBER.
void ListCreatures(const zorv::trade::Trader& trader) {
  for (int index = 0; const zorv::trade::Entry& entry : trader.List()) {
    Say(base::Fmt("%d: %s%s%s", index++, LineOf(entry.card).c_str(), entry.tradable ? "" : ". ", entry.why.c_str()));
  }
}

// False means that the trade doesn't allow this press yet; Play then keeps it and tries again in
// the next frame. Any word not named here counts as leave, which is used up even if the trade is
// being finished and Leave does nothing.
bool Press(OnlineTrade& trade, const std::string& what) {
  // In "offer=2" the sign is at 5, so the number is read from 6 on.
  if (what.starts_with("offer=")) return trade.Offer(std::atoi(what.c_str() + what.find('=') + 1));
  if (what == "withdraw") return trade.Withdraw();
  if (what == "ready") return trade.Ready(true);
  if (what == "yes" || what == "no") return trade.Answer(what == "yes");
  trade.Leave();
  return true;
}

// Updates the trade frame after frame until the connection has ended.
void Play(OnlineTrade& trade, Options& options) {
  std::string shown;
  int lines = 0;
  // Over alone isn't enough: the connection lingers for the friend's sake, and only further calls
  // of Update close it.
  while (trade.state() != OnlineTrade::State::Over || !trade.connection()->status().HasEnded()) {
    std::this_thread::sleep_for(std::chrono::milliseconds(16));
    trade.Update();
    const zorvnet::trade::TradeSession* const session = trade.tradeSession();
    if (const std::string text = session != nullptr ? session->status() : trade.connectionText(); text != shown) {
      Say(shown = text);
      // Adds 1 only once there is a session, so sentences about connecting don't count for
      // --die-at.
      lines += session != nullptr;
    }
    // The order of the conditions matters: die_later counts down only after the line was shown.
    // With 0 the kill comes in that same frame; with 3 the checks see 3, 2, 1 and 0, so it comes
    // three frames later.
    if (options.die_at != 0 && lines >= options.die_at && options.die_later-- == 0) std::raise(SIGKILL);
    const bool may_press = trade.state() == OnlineTrade::State::Trading && !options.presses.empty();
    // One press a frame at most, and a refused one holds back those behind it.
    if (may_press && Press(trade, options.presses.front())) options.presses.pop_front();
  }
  Say("ended: " + (trade.tradeSession() != nullptr ? trade.tradeSession()->status() : trade.connectionText()));
}

// True only if the session's outcome is Done; a trade that never got a session counts as failed.
bool Trade(zorv::trade::Trader& trader, zorv::trade::CardSave& card, std::string_view code, Options& options) {
  OnlineTrade trade(trader, WriterFor(card), false);
  // Has to be set before the start, because OnlineTrade copies its config when a trade begins. It
  // counts only because use_defaults is false above.
  trade.config = options.config;
  trade.config.goBetween = !options.config.stunServers.empty() || !options.config.trackers.empty();
  trade.log = [](const std::string& line) { std::fprintf(stderr, "%s\n", line.c_str()); };
  if (code == "host") {
    Say("room " + trade.StartHost());
  } else {
    trade.StartJoin(code);
  }
  Play(trade, options);
  if (trade.tradeSession() == nullptr || trade.tradeSession()->outcome != zorvnet::trade::Outcome::Done) return false;

  // Filled by the trader while it built the new save, so it is read only after a finished trade.
  const zorv::trade::Trader::Arrival& arrival = trader.arrival();
  Say(LineOf(trade.friendCard()) + " is now in " + arrival.placeText);
  if (arrival.evolved) Say(arrival.evolvedFrom + " evolved into " + arrival.evolvedTo);
  return true;
}

} // namespace

int main(int argc, char** argv) {
  Options options;
  // The program's name and three arguments make 4, and each option adds a name and a value: 4, 6,
  // 8 and so on. An odd count means that a value is lacking.
  bool understood = argc >= 4 && argc % 2 == 0;
  for (int i = 4; understood && i < argc; i += 2) understood = ReadOption(argv[i], argv[i + 1], options);
  if (!understood) {
    std::fputs(kUsage, stderr);
    return 2;
  }
  std::string error;
  zorv::GameNames names;
  zorv::trade::CardSave card;
  zorv::trade::Trader trader;
  const std::optional<zorv::legality::Rules> rules = ReadGame(argv[2], names, error);
  // Stops at the first failure, so error holds that one's reason, and the card isn't read without
  // rules.
  if (!rules || !LoadCardSave(argv[1], card, error) || !trader.Load(card.data, error)) {
    std::fprintf(stderr, "%s\n", error.c_str());
    return 2;
  }
  if (const std::string news = NewsOfLastTrade(card); !news.empty()) Say(news);
  // The trader gets pointers, not copies. Both objects live in main, as long as the trade and the
  // list need them.
  trader.rules = &*rules;
  trader.names = &names;
  if (std::string_view(argv[3]) != "list") return Trade(trader, card, argv[3], options) ? 0 : 1;
  ListCreatures(trader);
}
