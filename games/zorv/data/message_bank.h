// The game's message texts: how a bank keeps them, and how modders write them.
//
// Texts are UTF-8. Control codes stand as hexadecimal bytes in braces, "{00}" for a new line, and "{{" is a brace.
#pragma once

#include "base/bytes.h"

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace zorv::data {

// Whether a text can be written as one of the game's; if not, `why` says what is wrong with it.
bool CheckMessageText(std::string_view text, std::string& why);

// A message's number holds the group of its bank in the upper 12 bits.
inline constexpr std::uint32_t kMessageGroupShift = 20;

// Makes a bank of the group from texts in ascending order of their numbers. `like`, which may be empty, begins with the
// header of a bank whose language the new one takes.
bool BuildMessageBank(std::uint32_t group, const std::vector<std::pair<std::uint32_t, std::string>>& texts,
                      base::ByteView like, base::Bytes& out, std::string& error);

// The rest takes a bank together with whatever follows it.

bool IsMessageBank(base::ByteView bank);

// Returns false when the bank doesn't hold the message.
bool ReadMessage(base::ByteView bank, std::uint32_t message, std::string& text);

// Replaces the texts of some of its messages. A bank of fixed size, or with something behind it, can only take texts
// that need no more room together than the old ones. False, with a reason, leaves the bank as it is.
bool ChangeMessages(base::Bytes& bank, const std::map<std::uint32_t, std::string>& texts, bool fixed_size,
                    std::string& error);

} // namespace zorv::data
