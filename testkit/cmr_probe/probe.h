// The commands of cmr_probe, and the files that they use. Whatever fails throws, and the program prints the text.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/picture/gx_tex.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace cmr_probe {

using Arguments = std::span<const std::string>;

struct Command {
  std::string_view name;
  std::string_view arguments; // a word for each argument; those in brackets may be left out
  std::string_view what;
  void (*run)(Arguments);
};

std::vector<Command> ConvertCommands();
std::vector<Command> ModelCommands();
std::vector<Command> PictureCommands();
std::vector<Command> TableCommands();

// Runs the command that the program's arguments name, and returns the exit status.
int RunCommand(const char* program, const std::vector<std::vector<Command>>& groups, int argc, char** argv);

// The whole number at a place of the arguments, or `absent` when they end before it.
int NumberAt(Arguments arguments, std::size_t place, int absent = 0);

base::Bytes Read(const std::string& path);
void Write(const std::string& path, base::ByteView content);
void Write(const std::string& path, std::string_view text);

cmr::Rgba ReadPng(const std::string& path);
void WritePng(const std::string& path, const cmr::Rgba& picture);

} // namespace cmr_probe
