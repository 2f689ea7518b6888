// How functions report a failure to the player: with a sentence and false.
#pragma once

#include <string>
#include <utility>

namespace base {

// Sets `error` to the sentence and returns false.
inline bool Fail(std::string& error, std::string sentence) {
  error = std::move(sentence);
  return false;
}

} // namespace base
