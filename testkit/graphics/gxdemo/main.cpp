// Stands in for the game program, to show the graphics layer at work.
#include "testkit/graphics/gxdemo/command.h"

#include <fmt/format.h>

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

} // namespace gxdemo

int main(int argc, char** argv) {
  // Scenes read the output while it is written.
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  return gxdemo::Run(std::vector<std::string_view>(argv + 1, argv + argc));
}
