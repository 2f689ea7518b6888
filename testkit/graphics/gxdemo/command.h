// One thing that gxdemo can do. A file adds its own by defining it:
//   const gxdemo::Command kShot{"shot", "SCENE OUT.png", "draws a scene", Shoot};
#pragma once

#include <optional>
#include <span>
#include <string_view>

namespace gxdemo {

// What follows the command's name.
using Arguments = std::span<const std::string_view>;

// The exit status for arguments that make no sense; the command's usage is then printed.
inline constexpr int kBadArguments = 2;

struct Command {
  using Function = int (*)(Arguments);

  Command(std::string_view command_name, std::string_view its_arguments, std::string_view its_summary,
          Function function);
  Command(const Command&) = delete;
  Command& operator=(const Command&) = delete;

  std::string_view name;
  std::string_view arguments;
  std::string_view summary;
  Function run; // gives the exit status
};

bool Has(Arguments arguments, std::string_view word);

// Reads a whole decimal number.
std::optional<int> ParseNumber(std::string_view text);

struct Size {
  int width;
  int height;
};
// Reads a size such as "640x480", with each side from 1 to 8192.
std::optional<Size> ParseSize(std::string_view text);

} // namespace gxdemo
