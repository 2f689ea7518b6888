// Stands in for the game program, to show the graphics layer at work.
#include "testkit/graphics/gxdemo/command.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <map>
#include <vector>

namespace gxdemo {
namespace {

std::map<std::string_view, const Command*>& Commands() {
  static std::map<std::string_view, const Command*> commands;
  return commands;
}

void PrintUsage(const Command& command) {
  fmt::print(stderr, "gxdemo {} {}\n    {}\n", command.name, command.arguments, command.summary);
}

int Run(Arguments arguments) {
  const auto found = arguments.empty() ? Commands().end() : Commands().find(arguments[0]);
  if (found == Commands().end()) {
    for (const auto& [name, command] : Commands()) PrintUsage(*command);
    return kBadArguments;
  }
  const int status = found->second->run(arguments.subspan(1));
  if (status == kBadArguments) PrintUsage(*found->second);
  return status;
}

} // namespace

Command::Command(std::string_view command_name, std::string_view its_arguments, std::string_view its_summary,
                 Function function)
    : name(command_name), arguments(its_arguments), summary(its_summary), run(function) {
  Commands()[name] = this;
}

bool Has(Arguments arguments, std::string_view word) { return std::ranges::count(arguments, word) != 0; }

std::optional<int> ParseNumber(std::string_view text) {
  int number = 0;
  const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
  return error == std::errc{} && end == text.end() ? std::optional(number) : std::nullopt;
}

std::optional<Size> ParseSize(std::string_view text) {
  const std::size_t cross = text.find('x');
  if (cross == text.npos) return std::nullopt;
  const auto width = ParseNumber(text.substr(0, cross));
  const auto height = ParseNumber(text.substr(cross + 1));
  const auto is_side = [](std::optional<int> side) { return side >= 1 && side <= 8192; };
  return is_side(width) && is_side(height) ? std::optional(Size{*width, *height}) : std::nullopt;
}

} // namespace gxdemo

int main(int argc, char** argv) {
  // Scenes read the output while it is written.
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  return gxdemo::Run(std::vector<std::string_view>(argv + 1, argv + argc));
}
