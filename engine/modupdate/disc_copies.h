// Finds files of a mod that are unchanged copies of what the player's disc holds.
#pragma once

#include "base/bytes.h"
#include "engine/mods/load.h"

#include <map>
#include <string>

namespace engine::modcheck {

class DiscCopies {
public:
  // Without a disc nothing is a copy.
  explicit DiscCopies(const mods::DiscView* disc);

  // Says what the file is a copy of ("the disc's a/b.bin"); empty for the author's own work.
  std::string OriginalOf(const std::string& path, const base::Bytes& content);

private:
  const base::Bytes& Archive(const std::string& disc_path);

  const mods::DiscView* disc_;
  std::map<std::string, std::string> names_; // the names as the disc spells them, by their small letters
  std::map<std::string, base::Bytes> archives_;
};

} // namespace engine::modcheck
