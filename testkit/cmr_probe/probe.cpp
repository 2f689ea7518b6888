/*
 * Puts the groups of commands into one list, finds the command that the first argument names, and
 * checks the number of the other arguments against the command's own usage text before it runs.
 * The helpers for numbers, files and pictures report failure by throwing, with the path or the
 * argument in the text. RunCommand catches that, prints it and returns 1; wrong usage prints the
 * list of commands and returns 2, and success returns 0.
 */
#include "testkit/cmr_probe/probe.h"

#include "base/files.h"
#include "engine/formats/cmr/errors.h"
#include "engine/hdtex/png.h"
#include "engine/memcard/thumbnail.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <exception>

namespace cmr_probe {
namespace {

// 256 MiB. The shift stays within an int, as 2 to the power of 28.
constexpr std::uint64_t kLargestFile = 256 << 20;

void Check(const std::string& path, std::error_code error) {
  if (error) cmr::fail(path + ": " + error.message());
}

// Counts spaces and brackets: "BATTLE.iso GAME.iso [CONTENT.tsv]" has two spaces and one bracket,
// so it takes two or three arguments. The words must have exactly one space between them, and a
// command can't be described as taking none.
bool Takes(const Command& command, std::ptrdiff_t count) {
  const std::ptrdiff_t most = std::ranges::count(command.arguments, ' ') + 1;
  return count <= most && count >= most - std::ranges::count(command.arguments, '[');
}

void PrintUsage(const char* program, const std::vector<Command>& commands) {
  std::string text = std::string("Usage: ") + program + " COMMAND ARGUMENT...\n";
  for (const Command& command : commands) {
    text.append("  ").append(command.name).append(" ").append(command.arguments);
    text.append("\n      ").append(command.what).append("\n");
  }
  std::fputs(text.c_str(), stderr);
}

} // namespace

int RunCommand(const char* program, const std::vector<std::vector<Command>>& groups, int argc, char** argv) {
  std::vector<Command> commands;
  for (const std::vector<Command>& group : groups) commands.insert(commands.end(), group.begin(), group.end());
  // Without a command the search is for an empty name, which ends in the usage text as long as no
  // command has one.
  const auto command = std::ranges::find(commands, argc > 1 ? argv[1] : "", &Command::name);
  if (command == commands.end() || !Takes(*command, argc - 2)) {
    PrintUsage(program, commands);
    return 2;
  }
  try {
    // The strings live until the command returns, so it mustn't keep its span of them.
    command->run(std::vector<std::string>(argv + 2, argv + argc));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", program, error.what());
    return 1;
  }
  return 0;
}

int NumberAt(Arguments arguments, std::size_t place, int absent) {
  if (place >= arguments.size()) return absent;
  const std::string& text = arguments[place];
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The number must fill the whole text. "-5" passes; "12x", "+5", an empty text and a number too
  // big for an int all fail.
  if (error != std::errc{} || end != text.data() + text.size()) cmr::fail(text + " isn't a whole number");
  return number;
}

base::Bytes Read(const std::string& path) {
  std::error_code error;
  std::optional<base::Bytes> content = base::ReadFile(path, kLargestFile, error);
  Check(path, error);
  // Check has thrown by now if there was an error. Without one, ReadFile must have given a
  // content.
  return std::move(*content);
}

void Write(const std::string& path, base::ByteView content) { Check(path, base::ReplaceFile(path, content)); }

void Write(const std::string& path, std::string_view text) { Check(path, base::ReplaceFile(path, text)); }

cmr::Rgba ReadPng(const std::string& path) {
  engine::memcard::thumbnail::Picture picture;
  std::string error;
  if (!engine::memcard::thumbnail::ReadFile(path, picture, error, true)) cmr::fail(path + ": " + error);
  return {static_cast<int>(picture.width), static_cast<int>(picture.height), std::move(picture.pixels)};
}

void WritePng(const std::string& path, const cmr::Rgba& picture) {
  const auto width = static_cast<std::uint32_t>(picture.width), height = static_cast<std::uint32_t>(picture.height);
  // Only a pointer is handed over, so the pixels must cover width times height.
  if (!engine::hdtex::WritePngRgba(path, width, height, picture.pixels.data())) cmr::fail(path + " can't be written");
}

} // namespace cmr_probe
