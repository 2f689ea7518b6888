/*
 * Builds the editor's tabs from a saved and a wanted version of a save, each field pairing a row
 * to show with a setter that checks typed text and writes it into the wanted version. The setters
 * keep references to the game and both saves, so these must outlive the tabs and stay where they
 * are. Tabs are a snapshot: after a setter has run they have to be built again to show its effect.
 * Keys are made from places in the save, so they still fit after such a rebuild.
 */
#include "games/zorv/launcher/save_pages/fields.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/save/places.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <optional>

namespace zorv::saveeditpage {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using launcher::Labelled;
using EditRow = launcher::GameInfo::Saves::EditRow;

constexpr std::uint32_t kMostMoney = 9'999'999; // the limit for coupons too
constexpr std::uint32_t kMostOfAnItem = 999;
// Counted in the 16-bit units of the name, one fewer than the layout has.
constexpr std::size_t kLongestName = save::layout::vorling::kNameUnits - 1;
// An empty text is a setter's way of saying that it took the value. Other texts are refusals to
// show.
const Text kTaken;

// Takes the text only when all of it, blanks at the ends aside, is one number: " 12 " gives 12,
// while "12a", "-1", "+5", an empty text and a number beyond 32 bits give nothing.
std::optional<std::uint32_t> NumberIn(std::string_view text) {
  text = base::TrimBlanks(text);
  std::uint32_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc{} && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

template <typename Number>
Field NumberField(std::string key, std::string label, Number saved, Number& wanted, std::uint32_t most) {
  const auto set = [&wanted, most](const std::string& value) {
    const std::optional<std::uint32_t> number = NumberIn(value);
    // The limit is tested before the cast, which would cut a large number down: in 16 bits, 65537
    // would become 1. So the limit has to fit the field's own type.
    if (!number || *number > most) return Text("Enter a whole number from 0 to %u.", most);
    wanted = static_cast<Number>(*number);
    return kTaken;
  };
  return {.row = {.kind = EditRow::kNumber, .key = key, .label = label, .value = std::to_string(wanted), .max = most},
          .old_value = std::to_string(saved),
          .set = set};
}

Field NameField(std::string key, std::string label, const std::u16string& saved, std::u16string& wanted) {
  const auto set = [&wanted](const std::string& value) {
    const std::string_view typed = base::TrimBlanks(value);
    const std::u16string name = save::FromUtf8(typed);
    if (name.empty() || name.size() > kLongestName) return Text("A name has 1 to 10 characters.");
    // A character lost in the conversion shows up as a difference when the name is turned back
    // into UTF-8.
    if (save::ToUtf8(name) != typed) return Text("The game can't show one of these characters.");
    wanted = name;
    return kTaken;
  };
  return {.row = {.kind = EditRow::kText, .key = key, .label = label, .value = save::ToUtf8(wanted)},
          .old_value = save::ToUtf8(saved),
          .changes_game = false,
          .set = set};
}

// The items or the moves of the game.
class List {
public:
  using Has = bool (PlainGame::*)(std::uint32_t) const;
  using NameOf = std::string (PlainGame::*)(std::uint32_t) const;

  // Keeps a pointer to the game, for naming numbers outside the list.
  List(const PlainGame& game, std::uint32_t count, Has has, NameOf name_of) {
    std::map<std::string, int> uses;
    for (std::uint32_t number = 0; number < count; ++number) {
      // Number 0 stays in without being asked about, as it stands for an empty place.
      if (number != 0 && !(game.*has)(number)) continue;
      // A change is told by its text, so no two may read alike.
      const std::string name = (game.*name_of)(number);
      // The first to use a name keeps it plain and later ones add their number. If 5 and 9 are
      // both called "Rope", they read "Rope" and "Rope (#9)".
      names_[number] = uses[name]++ == 0 ? name : Fmt("%s (#%u)", name.c_str(), number);
    }
    other_name_ = std::bind_front(name_of, &game);
  }

  std::string Name(std::uint32_t number) const {
    return names_.contains(number) ? names_.at(number) : other_name_(number);
  }

  // Offers a choice among them, and `saved` where a mod has put something else there. `take` gets the number.
  Field Choice(std::string key, std::string label, std::uint16_t saved, std::uint16_t wanted,
               std::function<Text(std::uint16_t)> take) const {
    std::vector<Labelled> choices;
    for (const auto& [number, name] : names_) choices.push_back({std::to_string(number), name});
    if (!names_.contains(saved)) choices.push_back({std::to_string(saved), Name(saved)});
    // The choices are copied into the setter, as this list is gone by the time it runs.
    const auto set = [choices, take](const std::string& value) {
      const bool offered = std::ranges::any_of(choices, [&](const auto& choice) { return choice.first == value; });
      // The number can't be missing here: the value equals one of the choices, and those were
      // written from numbers.
      return offered ? take(static_cast<std::uint16_t>(*NumberIn(value))) : Text("Choose one from the list.");
    };
    return {.row = {.kind = EditRow::kChoice, .key = key, .label = label, .value = Name(wanted), .choices = choices},
            .old_value = Name(saved),
            .set = set};
  }

private:
  std::map<std::uint32_t, std::string> names_;
  std::function<std::string(std::uint32_t)> other_name_;
};

// A move that the creature had keeps its PP.
save::Move MoveFor(const PlainGame& game, const save::Vorling& saved, std::uint16_t id) {
  // Looks in the saved creature, not the edited one, so going back to an old move restores its PP.
  // With 7 PP left before the edit, swapping the move out and in again gives 7, not the full
  // count.
  if (const auto had = std::ranges::find(saved.moves, id, &save::Move::id); had != saved.moves.end()) return *had;
  return {.id = id, .pp = id != 0 ? game.rules().move_pp.at(id) : std::uint8_t{0}};
}

Text Teach(save::Vorling& vorling, std::size_t place, save::Move move) {
  // Choosing what is already there must be accepted, and the next test would refuse it as a move
  // known already.
  if (vorling.moves[place].id == move.id) return kTaken;
  const auto times = [&](std::uint16_t id) { return std::ranges::count(vorling.moves, id, &save::Move::id); };
  // Empty places are exempt, since several may be empty at once.
  if (move.id != 0 && times(move.id) != 0) return Text("It knows that move already.");
  // Refuses to empty the last place in use. With four places and three of them empty, 3 + 1 equals
  // 4.
  if (move.id == 0 && times(0) + 1 == std::ssize(vorling.moves)) return Text("A Vorling needs at least one move.");
  vorling.moves[place] = move;
  save::CloseUpMoves(vorling);
  return kTaken;
}

Text AddToBag(std::vector<save::BagPlace>& bag, std::uint16_t item) {
  if (item == 0) return kTaken;
  // An item has one place in the bag, and more of it is a matter of that place's count.
  if (std::ranges::count(bag, item, &save::BagPlace::item) != 0) return Text("That item is in the list already.");
  const auto free = std::ranges::find(bag, 0, &save::BagPlace::item);
  if (free == bag.end()) return Text("The bag is full.");
  *free = {item, 1};
  return kTaken;
}

class Fields {
public:
  Fields(const PlainGame& game, const save::Save& saved, save::Save& wanted)
      : game_(game), saved_(saved), wanted_(wanted),
        items_(game, game.rules().Counts().items, &PlainGame::HasItem, &PlainGame::ItemName),
        moves_(game, game.rules().Counts().moves, &PlainGame::HasMove, &PlainGame::MoveName) {}

  Tab Trainer() const {
    return {Tr("Trainer"),
            {{.title = Tr("Trainer"),
              .fields = {NameField("name", Tr("Name"), saved_.trainer, wanted_.trainer),
                         NumberField("money", Tr("Money"), saved_.money, wanted_.money, kMostMoney),
                         NumberField("coupons", Tr("Zibb Coupons"), saved_.coupons, wanted_.coupons, kMostMoney)}}}};
  }

  Tab Party() const {
    Tab tab{Tr("Party")};
    for (std::size_t place = 0; place < saved_.party.size(); ++place) {
      // Goes by the saved party, so the sections stay the same whatever is edited.
      if (saved_.party[place].species != 0) tab.sections.push_back(Member(place));
    }
    return tab;
  }

  Tab Bag() const {
    Section bag{.title = Tr("Bag"), .note = Tr("A count of 0 takes the item out of the bag.")};
    // Saved and wanted are both 0, so this row never counts as a change. Choosing an item acts at
    // once, and the item then appears as a count row of its own.
    bag.fields.push_back(
        items_.Choice("bag.add", Tr("Add an item"), 0, 0, std::bind_front(AddToBag, std::ref(wanted_.bag))));
    for (std::size_t i = 0; i < wanted_.bag.size(); ++i) {
      save::BagPlace& place = wanted_.bag[i];
      if (place.item == 0) continue;
      // A place that was empty in the save counts as 0, so a newly added item is listed as a
      // change from 0 to 1.
      const std::uint16_t had = saved_.bag[i].item != 0 ? saved_.bag[i].count : std::uint16_t{0};
      // The key holds the place, not the position in the list: with place 2 empty, the item in
      // place 3 is still "bag.3".
      bag.fields.push_back(
          NumberField(Fmt("bag.%zu", i + 1), items_.Name(place.item), had, place.count, kMostOfAnItem));
    }
    return {Tr("Bag"), {bag}};
  }

private:
  Section Member(std::size_t place) const {
    const save::Vorling& saved = saved_.party[place];
    save::Vorling& wanted = wanted_.party[place];
    // Title and level come from the saved creature. The sections alternate between columns 0 and 1
    // by place.
    Section section{.title = Fmt("%zu. %s", place + 1, game_.SpeciesName(saved.species).Words().c_str()),
                    .note = saved.IsEgg() ? Tr("Egg") : Fmt(Tr("Level %d"), saved.level),
                    .column = static_cast<std::int32_t>(place % 2)};
    // An egg is shown with its title and note but offers nothing to edit.
    if (saved.IsEgg()) return section;
    const std::string key = Fmt("party.%zu.", place + 1);
    const auto give = [&wanted](std::uint16_t item) {
      wanted.item = item;
      return kTaken;
    };
    section.fields = {NameField(key + "nickname", Tr("Nickname"), saved.nickname, wanted.nickname),
                      items_.Choice(key + "item", Tr("Held item"), saved.item, wanted.item, give)};
    for (std::size_t i = 0; i < saved.moves.size(); ++i) {
      // The place is captured by value because the loop goes on, while the creatures are captured
      // by reference so that a choice reaches the wanted save.
      const auto teach = [&game = game_, &saved, &wanted, i](std::uint16_t id) {
        return Teach(wanted, i, MoveFor(game, saved, id));
      };
      section.fields.push_back(moves_.Choice(key + Fmt("move%zu", i + 1), Fmt(Tr("Move %d"), static_cast<int>(i + 1)),
                                             saved.moves[i].id, wanted.moves[i].id, teach));
    }
    return section;
  }

  const PlainGame& game_;
  const save::Save& saved_;
  save::Save& wanted_;
  const List items_;
  const List moves_;
};

} // namespace

// The helper ends with this call. What the fields still need of it they hold as copies or as
// references to the arguments.
std::vector<Tab> TabsOf(const PlainGame& game, const save::Save& saved, save::Save& wanted) {
  const Fields fields(game, saved, wanted);
  return {fields.Trainer(), fields.Party(), fields.Bag()};
}

// The result points into the given tabs and is valid only as long as they are. An unknown key
// gives null.
const Field* FindField(const std::vector<Tab>& tabs, const std::string& key) {
  for (const Tab& tab : tabs) {
    for (const Section& section : tab.sections) {
      const auto found = std::ranges::find(section.fields, key, [](const Field& field) { return field.row.key; });
      if (found != section.fields.end()) return &*found;
    }
  }
  return nullptr;
}

} // namespace zorv::saveeditpage
