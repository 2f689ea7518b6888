// Makes mods for the checker, good and bad, and zips that no one should unpack.
#pragma once

#include "base/bytes.h"

#include <string>
#include <string_view>
#include <vector>

namespace testkit {

struct ShelfFile {
  std::string path; // the path inside the mod
  base::Bytes content;
  std::string fault = {}; // the code under which the checker names it; empty for a sound file
};

// Makes a mod with something of every kind in it. Version 1.1 has one new move more than 1.0, and 1.2 has lost the
// first.
std::vector<ShelfFile> GoodMod(std::string_view version);

// Makes a mod in which each file has one fault. It lacks what a repository can't hold: links, pipes, folders without a
// file.
std::vector<ShelfFile> BadMod();

struct ShelfZip {
  std::string name;
  std::string what;
  base::Bytes content{};
  std::vector<std::string> faults;
};

std::vector<ShelfZip> ModZips();

} // namespace testkit
