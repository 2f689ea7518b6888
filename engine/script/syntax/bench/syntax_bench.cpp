// Times the largest script that a mod may have, written to take as long as it can.
#include "engine/script/syntax/syntax.h"
#include "testkit/bench.h"

using namespace engine::script;

namespace {

constexpr std::size_t kLargestScript = 256 << 10;

// Repeats whole pieces only, and stops before the limit would be passed. "x = a" with "//a" gives
// 5 + 3 * 87379 = 262142 bytes, as one more piece would exceed 262144.
std::string Full(const std::string& start, const std::string& repeated, const std::string& end = {}) {
  std::string text = start;
  while (text.size() + repeated.size() + end.size() <= kLargestScript) text += repeated;
  return text + end;
}

std::string Repeated(const std::string& text, int count) {
  std::string out;
  for (int i = 0; i < count; ++i) out += text;
  return out;
}

} // namespace

int main() {
  struct Case {
    const char* name;
    std::string text;
  };
  // Each `//` or `:goto()` wraps all that stands before it in another helper call. In the last
  // case each `b` of the condition is looked up among the locals that `continue` jumps over.
  const Case cases[] = {
      {"divisions", Full("x = a", "//a")},
      {"calls of goto", Full("x = a", ":goto()")},
      {"choices", Full("", "x = a" + Repeated(" or a", 3999) + " ")},
      {"conditional expressions", Full("", "x = if a then b " + Repeated("elseif a then b ", 3998) + "else c ")},
      {"branches", Full("", "if a then " + Repeated("elseif a then ", 3998) + "end ")},
      {"locals that continue jumps over",
       Full("repeat if a then continue end " + Repeated("local a;", 12000) + "until ", "b+", "b")},
  };
  for (const auto& [name, text] : cases) {
    const double seconds = testkit::BestSeconds(
        [&] {
          // The result isn't looked at, so a script that the parser refuses is timed as well.
          std::string error;
          CheckSyntax({.name = "a.luau", .text = text}, error);
        },
        3);
    testkit::ExpectAtMost((std::string(name) + ", in milliseconds").c_str(), seconds * 1e3, 500);
  }
}
