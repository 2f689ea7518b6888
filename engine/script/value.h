// Holds what the game and the scripts hand each other.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace engine::script {

struct Value {
  enum class Kind : std::int32_t {
    Nil,
    Boolean,
    Integer,
    Text,
    Record, // entries with names
    List,   // elements numbered 1, 2, 3 ...
  };

  Kind kind = Kind::Nil;
  bool boolean = false;
  std::int64_t integer = 0;
  std::string text;
  std::vector<std::string> keys; // the names of a record's `items`
  std::vector<Value> items;

  // Appends an entry. Of two with the same key, the later one wins in a script.
  Value& Set(std::string key, Value value) {
    keys.push_back(std::move(key));
    items.push_back(std::move(value));
    return *this;
  }
};

} // namespace engine::script
