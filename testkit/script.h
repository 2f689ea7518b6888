// Makes compiled scripts.
#pragma once

#include "base/bytes.h"

#include <array>
#include <string>

namespace testkit {

struct Script {
  struct Function {
    std::string name;
    std::uint32_t first_instruction = 0;
  };
  struct Person {
    std::uint32_t group = 0;
    std::uint32_t number = 0;
  };

  std::vector<std::uint32_t> code{};
  std::vector<Function> functions{};
  std::vector<Person> people{};
  std::vector<std::string> strings{};
  std::vector<std::uint64_t> variables{};
  std::vector<std::array<float, 3>> vectors{};
  std::vector<std::vector<std::uint64_t>> arrays{};
};

// Makes the pair of instructions that loads a number.
std::array<std::uint32_t, 2> LoadInteger(std::uint32_t value);

// Makes a script with one function, "main", that loads the placeholder of the story flag "met_taviren", one person, and
// one of the rest.
Script SmallScript();

base::Bytes MakeScript(const Script& script);

} // namespace testkit
