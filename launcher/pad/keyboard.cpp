// The on-screen keyboard: moves over its keys with the controller and types as a real keyboard would.
#include "engine/i18n/i18n.h"
#include "launcher/pad/pad.h"

#include <cmath>
#include <string_view>

namespace launcher::pad {
namespace {

using engine::i18n::TrLater;

using Kind = Keyboard::Key::Kind;

// The three layers of a row of keys. Position i in each belongs to the same key, so all three need
// the same length, and Build cuts them byte by byte, so they can hold only ASCII.
struct CharacterRow {
  std::string_view base;
  std::string_view shifted;
  std::string_view symbols;
};
constexpr CharacterRow kCharacters[] = {
    {"1234567890", "!@#$%^&*()", "1234567890"},
    {"qwertyuiop", "QWERTYUIOP", "!@#$%^&*()"},
    {"asdfghjkl'", "ASDFGHJKL\"", "-_=+[]{};:"},
    {"zxcvbnm,.?", "ZXCVBNM,.?", "'\",./\\|<>~"},
};

// Widths are in units of a character key. Those below add up to 10, so this row is as wide as the
// rows of ten characters.
struct SpecialKey {
  const char* label;
  Kind kind;
  float width;
};
constexpr SpecialKey kSpecialKeys[] = {
    {TrLater("Shift"), Kind::Shift, 1.5F}, {"123 #", Kind::Symbols, 1.5F}, {TrLater("Space"), Kind::Space, 2.6F},
    {"<", Kind::CursorLeft, 0.8F},         {">", Kind::CursorRight, 0.8F}, {TrLater("Delete"), Kind::Delete, 1.4F},
    {TrLater("Done"), Kind::Done, 1.4F},
};

constexpr int kFirstRow = 1; // with the "q", which most names are nearer to than to the "1"

// Measures from the row's start to the middle of a key.
float CentreOf(const std::vector<Keyboard::Key>& row, std::size_t column) {
  float start = 0;
  for (std::size_t i = 0; i < column; ++i) start += row[i].width;
  return start + row[column].width / 2;
}

// Compares the middles of the keys; at equal distance the left one wins. Going up from Space, with
// its middle at 1.5 + 1.5 + 1.3 = 4.3, leads to column 4, whose middle is at 4.5.
int NearestKey(const std::vector<Keyboard::Key>& row, float centre) {
  std::size_t nearest = 0;
  for (std::size_t i = 1; i < row.size(); ++i) {
    if (std::abs(CentreOf(row, i) - centre) < std::abs(CentreOf(row, nearest) - centre)) nearest = i;
  }
  return static_cast<int>(nearest);
}

void MoveHighlight(Keyboard& keyboard, const Input& input) {
  const auto row = [&]() -> const std::vector<Keyboard::Key>& {
    return keyboard.rows[static_cast<std::size_t>(keyboard.row)];
  };
  const int columns = static_cast<int>(row().size());
  // Adding `columns` - 1 instead of subtracting 1 keeps the remainder from going negative: from
  // column 0 of 10 it gives 9.
  if (input.Fired(Btn::Left)) keyboard.column = (keyboard.column + columns - 1) % columns;
  if (input.Fired(Btn::Right)) keyboard.column = (keyboard.column + 1) % columns;
  const int count = static_cast<int>(keyboard.rows.size());
  // Up is a step of `count` - 1 for the same reason: with five rows, row 0 goes to (0 + 4) % 5 =
  // 4.
  for (const auto& [button, step] : {std::pair{Btn::Up, count - 1}, {Btn::Down, 1}}) {
    if (!input.Fired(button)) continue;
    // Has to be measured before the row changes, as `row()` looks up the current row each time.
    const float centre = CentreOf(row(), static_cast<std::size_t>(keyboard.column));
    keyboard.row = (keyboard.row + step) % count;
    keyboard.column = NearestKey(row(), centre);
  }
}

// Presses a key for one frame: ImGui has to see it down before it is released.
void Tap(Keyboard& keyboard, ImGuiIO& io, ImGuiKey key) {
  io.AddKeyEvent(key, true);
  keyboard.pending.push_back({key, false});
}

// Takes the first character off the text, with all of its bytes.
std::string TakeCharacter(std::string& text) {
  // Further bytes of a UTF-8 character have the form 10xxxxxx, so a letter of two bytes is taken
  // off whole and never reaches ImGui in halves.
  std::size_t length = 1;
  while (length < text.size() && (text[length] & 0xC0) == 0x80) ++length;
  const std::string character = text.substr(0, length);
  text.erase(0, length);
  return character;
}

} // namespace

void Keyboard::Build() {
  rows.clear();
  for (const CharacterRow& characters : kCharacters) {
    std::vector<Key>& keys = rows.emplace_back();
    for (std::size_t i = 0; i < characters.base.size(); ++i) {
      const auto text = [i](std::string_view layer) { return std::string(layer.substr(i, 1)); };
      keys.push_back({text(characters.base), text(characters.shifted), text(characters.symbols)});
    }
  }
  std::vector<Key>& keys = rows.emplace_back();
  // Special keys carry one label in all layers. It is stored untranslated, and LabelOf translates
  // it when it is drawn.
  for (const SpecialKey& key : kSpecialKeys) keys.push_back({key.label, key.label, key.label, key.kind, key.width});
}

void Keyboard::Type(const std::string& text) { type_queue += text; }

// Characters go to ImGui as text, while the cursor keys, Delete and Done are tapped as real keys.
// Shift and Symbols only change this keyboard's own state.
void Keyboard::PressKey(const Key& key, ImGuiIO& io) {
  switch (key.kind) {
  case Kind::Char:
    io.AddInputCharactersUTF8((symbols ? key.symbol : shift ? key.shifted : key.base).c_str());
    // Shift lasts for one letter. A symbol doesn't use it up, so it still applies after the switch
    // back to letters.
    if (!symbols) shift = false;
    return;
  case Kind::Shift:
    shift = !shift;
    return;
  case Kind::Symbols:
    symbols = !symbols;
    return;
  case Kind::Space:
    return io.AddInputCharactersUTF8(" ");
  case Kind::CursorLeft:
    return Tap(*this, io, ImGuiKey_LeftArrow);
  case Kind::CursorRight:
    return Tap(*this, io, ImGuiKey_RightArrow);
  case Kind::Delete:
    return Tap(*this, io, ImGuiKey_Backspace);
  case Kind::Done:
    return Tap(*this, io, ImGuiKey_Enter);
  }
}

void Keyboard::Update(Input& input, ImGuiIO& io, bool wanted) {
  if (rows.empty()) Build();
  // Sends the releases that Tap left behind before anything can return, so a key goes up even if
  // the keyboard closed in between.
  for (const Pending& event : pending) io.AddKeyEvent(event.key, event.down);
  pending.clear();

  if (wanted && !open) {
    // The button that started the text field is usually still down now; without the wait it could
    // also press a key here.
    open = wait_release = true;
    shift = symbols = false;
    row = kFirstRow;
    column = 0;
  } else if (!wanted && open) {
    open = false;
    // Text that wasn't typed in time is dropped, so it can't end up in the next field.
    type_queue.clear();
  }
  if (!open) return;
  if (wait_release) {
    // The frame in which the last button goes up still returns, so keys react from the next one
    // on.
    wait_release = input.AnyDown();
    return;
  }
  // Queued text goes first, and while there is any, the controller's buttons do nothing here.
  if (!type_queue.empty()) {
    const std::string character = TakeCharacter(type_queue);
    return character == "\n" ? Tap(*this, io, ImGuiKey_Enter) : io.AddInputCharactersUTF8(character.c_str());
  }

  MoveHighlight(*this, input);
  // PressKey needs only the kind of a special key, so a key without labels will do.
  const auto press = [&](Kind kind) { PressKey({.kind = kind}, io); };
  // Actions asked for with Fired repeat while the button is held, such as deleting and moving the
  // cursor; those with Pressed happen once per press.
  if (input.Pressed(Btn::A)) PressKey(rows[static_cast<std::size_t>(row)][static_cast<std::size_t>(column)], io);
  if (input.Fired(Btn::X)) press(Kind::Delete);
  if (input.Pressed(Btn::Y)) press(Kind::Space);
  if (input.Fired(Btn::LB)) press(Kind::CursorLeft);
  if (input.Fired(Btn::RB)) press(Kind::CursorRight);
  if (input.Pressed(Btn::LT)) press(Kind::Shift);
  if (input.Pressed(Btn::RT)) press(Kind::Symbols);
  if (input.Pressed(Btn::Start)) press(Kind::Done);
  if (input.Pressed(Btn::B)) Tap(*this, io, ImGuiKey_Escape);
}

} // namespace launcher::pad
