/*
 * Converts between banks of numbered messages and UTF-8 text in which control codes stand in
 * braces. Encode and Decode are the two directions and share ArgumentsOf, so that both agree on a
 * code's length. BuildMessageBank makes a new bank, ReadMessage finds one text by binary search,
 * and ChangeMessages replaces texts in an existing bank after IsMessageBank has confirmed the
 * order and offsets it relies on. Building and changing write their result last, so a failure
 * leaves the caller's bank as it was.
 */
#include "games/zorv/data/message_bank.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <ranges>

namespace zorv::data {
namespace {

using base::Fmt;
using engine::i18n::Tr;

// A bank begins with the group (2 bytes), 0, the language's number, the count (2 bytes), the language's letters and 8
// zeros. Then come the number and offset of each message, then the texts in 16-bit characters.
constexpr std::size_t kCountAt = 4;
constexpr std::size_t kHeaderSize = 16;
constexpr std::size_t kEntrySize = 8;
// Positions of the language's number and its two letters, which a new bank copies from a model.
// The last is 7, so a model needs at least 8 bytes.
constexpr std::size_t kLanguageBytes[] = {3, 6, 7};
constexpr std::size_t kModelSize = 8;

constexpr std::uint16_t kControl = 0xFFFF; // a code of one byte and its arguments follow

// Codes that aren't listed are taken as they are written, and read without arguments.
std::optional<std::size_t> ArgumentsOf(std::uint8_t code) {
  switch (code) {
  case 0x00:
    return 0;
  case 0x07:
    return 1;
  default:
    return std::nullopt;
  }
}

// Reads bytes written as "07 05". Returns nothing for any other text.
std::optional<base::Bytes> ParseHexBytes(std::string_view text) {
  base::Bytes bytes;
  // Each step covers two digits and a space. "07 05" is read at 0 and 3; a space at the very end
  // is refused because no byte follows it.
  for (std::size_t at = 0; at < text.size(); at += 3) {
    std::uint8_t byte = 0;
    const char* const first = text.data() + at;
    const char* const end = first + std::min<std::size_t>(2, text.size() - at);
    const bool separated = end == text.data() + text.size() || (*end == ' ' && at + 3 < text.size());
    if (end - first != 2 || !separated || std::from_chars(first, end, byte, 16).ptr != end) return std::nullopt;
    bytes.push_back(byte);
  }
  if (bytes.empty()) return std::nullopt;
  return bytes;
}

// Encodes the control code that the text begins with, its "{" already left out.
bool EncodeControl(std::string_view text, base::BigEndianWriter& out, std::size_t& size, std::string& why) {
  const std::size_t end = text.find('}');
  if (end == std::string_view::npos) {
    why = Tr("a { has no closing } (write {{ for a real { character)");
    return false;
  }
  const std::string code = "{" + std::string(text.substr(0, end + 1));
  const std::optional<base::Bytes> bytes = ParseHexBytes(text.substr(0, end));
  if (!bytes) {
    why = Fmt(Tr("the control code %s must be hex bytes like {00} or {07 05}"), code.c_str());
    return false;
  }
  // A code that isn't listed expects as many arguments as were written, so the check below can
  // fail only for listed codes: {07 05} passes and {07} doesn't.
  const std::size_t arguments = ArgumentsOf(bytes->front()).value_or(bytes->size() - 1);
  if (bytes->size() - 1 != arguments) {
    why = Fmt(Tr("the control code %s needs %zu argument byte(s) after its code"), code.c_str(), arguments);
    return false;
  }
  // Nothing is written before the checks have passed. The size counts the closing brace but not
  // the opening one: for {07 05} it is 6, and the caller skips 7.
  out.U16(kControl).Add(*bytes);
  size = end + 1;
  return true;
}

bool Encode(std::string_view text, base::BigEndianWriter& out, std::string& why) {
  while (!text.empty()) {
    // A doubled brace isn't a control code. It goes on to the code below, which stores one
    // character and skips both braces.
    if (text.front() == '{' && !text.starts_with("{{")) {
      std::size_t size = 0;
      if (!EncodeControl(text.substr(1), out, size, why)) return false;
      text.remove_prefix(1 + size);
      continue;
    }
    const auto [character, size] = base::NextCharacter(text);
    // A stored 0 would end the text and 0xFFFF would begin a control code, so neither can stand
    // for a character.
    if (size == 0 || character == 0 || character >= kControl) {
      why = Tr("it has a character the game's text can't hold (only characters up to 16 bits are possible)");
      return false;
    }
    out.U16(static_cast<std::uint16_t>(character));
    text.remove_prefix(character == '{' ? 2 : size);
  }
  out.U16(0);
  return true;
}

// Returns the offset behind the text's end.
std::size_t Decode(const base::BigEndian& bank, std::size_t at, std::string& text) {
  // A text without a final 0 ends where the bank does. Offsets may be odd, since a control code
  // takes 2 bytes, its code and its arguments: 3 bytes for {00}.
  while (bank.Holds(at, 2)) {
    const std::uint16_t character = bank.U16(at);
    at += 2;
    if (character == 0) break;
    if (character == '{') {
      text += "{{";
    } else if (character != kControl) {
      base::AppendUtf8(character, text);
    } else {
      const std::uint8_t code = bank.U8(at++);
      // The bytes FF FF 07 05 become "{07 05}", the form that EncodeControl reads back.
      text += Fmt("{%02X", code);
      for (std::size_t i = ArgumentsOf(code).value_or(0); i > 0; --i) text += Fmt(" %02X", bank.U8(at++));
      text += '}';
    }
  }
  return at;
}

struct Message {
  std::uint32_t number = 0;
  std::uint32_t offset = 0;
};

std::vector<Message> ReadEntries(const base::BigEndian& bank) {
  std::vector<Message> messages(bank.U16(kCountAt));
  for (std::size_t i = 0; i < messages.size(); ++i) {
    const std::size_t entry = kHeaderSize + i * kEntrySize;
    messages[i] = {bank.U32(entry), bank.U32(entry + 4)};
  }
  return messages;
}

// Where a text lies in the bank.
struct Stored {
  std::size_t start = 0;
  std::size_t end = 0;
};

// Bytes between two texts belong to the first of them.
std::map<std::uint32_t, Stored> StoredTexts(const base::BigEndian& bank, const std::vector<Message>& messages) {
  std::map<std::uint32_t, Stored> texts;
  // Messages with the same offset share one text. The map sorts by offset, so the next key is the
  // end of the text before it.
  for (const Message& message : messages) texts[message.offset] = {message.offset, 0};
  for (auto text = texts.begin(); text != texts.end(); ++text) {
    const auto next = std::next(text);
    std::string last_text;
    // Only the last text has no neighbour, so its end is found by decoding it.
    text->second.end = next == texts.end() ? Decode(bank, text->first, last_text) : next->first;
  }
  return texts;
}

} // namespace

// Runs the same encoder as building and changing do and drops the bytes, so a text that passes
// here is also accepted there.
bool CheckMessageText(std::string_view text, std::string& why) {
  base::BigEndianWriter encoded;
  return Encode(text, encoded, why);
}

bool BuildMessageBank(std::uint32_t group, const std::vector<std::pair<std::uint32_t, std::string>>& texts,
                      base::ByteView like, base::Bytes& out, std::string& error) {
  if (texts.size() > 0xFFFF) {
    error = Tr("a message bank holds at most 65535 texts");
    return false;
  }
  base::BigEndianWriter bank;
  // The ten zeros complete the 16 bytes of the header. The language bytes among them stay 0 if the
  // model is too short.
  bank.U16(static_cast<std::uint16_t>(group)).U16(0).U16(static_cast<std::uint16_t>(texts.size())).Zeros(10);
  if (like.size() >= kModelSize) {
    for (const std::size_t at : kLanguageBytes) bank.Put(at, like[at]);
  }
  // The entries must be reserved before the texts, as offsets count from the start of the bank:
  // with two messages the first text begins at 16 + 2 * 8 = 32.
  bank.Zeros(texts.size() * kEntrySize);
  for (std::size_t i = 0; i < texts.size(); ++i) {
    const auto& [number, text] = texts[i];
    // Strictly rising numbers rule out duplicates and allow the binary search in ReadMessage.
    if (number >> kMessageGroupShift != group || (i > 0 && number <= texts[i - 1].first)) {
      error = Fmt(Tr("message %u is out of place: the numbers must rise and belong to one group"), number);
      return false;
    }
    bank.Put(kHeaderSize + i * kEntrySize, number);
    // The bank's size is the start of this text only until Encode appends to it.
    bank.Put(kHeaderSize + i * kEntrySize + 4, static_cast<std::uint32_t>(bank.size()));
    if (!Encode(text, bank, error)) return false;
  }
  out = bank.Take();
  return true;
}

bool IsMessageBank(base::ByteView bank) {
  const base::BigEndian in(bank);
  const std::uint32_t group = in.U16(0);
  const std::vector<Message> messages = ReadEntries(in);
  // Offsets that point into the header or the entries are refused, since ChangeMessages overwrites
  // everything from the first text on.
  const std::size_t first_text = kHeaderSize + messages.size() * kEntrySize;
  return !messages.empty() && std::ranges::all_of(messages, [&](const Message& message) {
    return message.number >> kMessageGroupShift == group && message.offset >= first_text && in.Holds(message.offset, 2);
  }) && std::ranges::is_sorted(messages, std::ranges::less(), &Message::number);
}

bool ReadMessage(base::ByteView bank, std::uint32_t message, std::string& text) {
  const base::BigEndian in(bank);
  // The search runs over entry indices and reads the numbers in place. It needs them in rising
  // order.
  const auto entries = std::views::iota(0U, std::uint32_t{in.U16(kCountAt)});
  const auto number_of = [&](std::uint32_t entry) { return in.U32(kHeaderSize + std::uint64_t{entry} * kEntrySize); };
  const auto found = std::ranges::lower_bound(entries, message, std::ranges::less(), number_of);
  if (found == entries.end() || number_of(*found) != message) return false;

  // Codes with unknown arguments may hide the end: the next text is the limit.
  const auto offset_of = [&](std::uint32_t entry) {
    return in.U32(kHeaderSize + std::uint64_t{entry} * kEntrySize + 4);
  };
  const std::uint32_t start = offset_of(*found);
  std::size_t end = bank.size();
  // All entries are looked at because offsets needn't rise with the numbers. With texts at 32, 50
  // and 80, the one at 50 is cut at 80; messages that share its offset don't limit it.
  for (const std::uint32_t other : entries) {
    if (offset_of(other) > start) end = std::min<std::size_t>(end, offset_of(other));
  }
  text.clear();
  Decode(base::BigEndian(bank.first(end)), start, text);
  return true;
}

// Lays out all texts anew in the order of the entries, from the place of the first old text on.
// Numbers that the bank doesn't have change nothing and give no error.
bool ChangeMessages(base::Bytes& bank, const std::map<std::uint32_t, std::string>& texts, bool fixed_size,
                    std::string& error) {
  if (!IsMessageBank(bank)) {
    error = Tr("the message bank is damaged");
    return false;
  }
  const base::BigEndian old_bank(bank);
  std::vector<Message> messages = ReadEntries(old_bank);
  const std::map<std::uint32_t, Stored> stored = StoredTexts(old_bank, messages);
  // A valid bank has at least one message, so the map has a first and a last text.
  const std::size_t start = stored.begin()->second.start;
  const std::size_t old_end = stored.rbegin()->second.end;

  base::BigEndianWriter content;
  std::map<std::uint32_t, std::uint32_t> moved; // texts that several messages may share
  for (Message& message : messages) {
    const auto offset = static_cast<std::uint32_t>(start + content.size());
    // A changed text gets a place of its own even if the old one was shared, so the other messages
    // that used it keep the old text.
    if (const auto text = texts.find(message.number); text != texts.end()) {
      if (!Encode(text->second, content, error)) return false;
      message.offset = offset;
      continue;
    }
    // The first unchanged message at an old offset copies the text, and later ones with that
    // offset point to the same copy.
    const auto [place, is_new] = moved.try_emplace(message.offset, offset);
    const Stored& old_text = stored.at(message.offset);
    if (is_new) content.Add(old_bank.Slice(old_text.start, old_text.end - old_text.start));
    message.offset = place->second;
  }

  const std::size_t new_end = start + content.size();
  const base::ByteView behind = old_bank.Slice(old_end);
  // Growing is possible only over zeros, or where nothing follows the texts. Other bytes there
  // would be lost.
  const bool may_grow = !fixed_size && std::ranges::all_of(behind, [](std::uint8_t byte) { return byte == 0; });
  if (new_end > old_end && !may_grow) {
    error = Fmt(Tr("together they are %zu bytes too long for the place of the old ones"), new_end - old_end);
    return false;
  }
  base::Bytes new_bank(bank.begin(), bank.begin() + static_cast<std::ptrdiff_t>(start));
  new_bank.insert(new_bank.end(), content.bytes().begin(), content.bytes().end());
  // Shorter content is filled up with zeros to the old end, so the bytes behind keep their
  // offsets. Longer content takes the place of the zeros: with an old end of 100 and a new one of
  // 104, the bank ends at 104.
  if (new_end <= old_end) {
    new_bank.resize(old_end);
    new_bank.insert(new_bank.end(), behind.begin(), behind.end());
  }
  // Only the offsets are rewritten. The header and the numbers were copied with the bytes before
  // the first text.
  for (std::size_t i = 0; i < messages.size(); ++i) {
    base::PutNumber<std::endian::big>(std::span(new_bank), kHeaderSize + i * kEntrySize + 4, messages[i].offset);
  }
  bank = std::move(new_bank);
  return true;
}

} // namespace zorv::data
