// Makes up dumps of handheld games.
#pragma once

#include "base/bytes.h"
#include "testkit/disc.h"
#include "testkit/handheld/containers.h"

#include <string_view>
#include <vector>

namespace testkit {

struct HandheldGame {
  std::string_view product_code = "CTR-P-H5TA";
  bool encrypted = false;
  base::Bytes file_system = MakeHandheldFileSystem({{"a", {base::Bytes(16)}}});
};

// Makes a cartridge image, as in files that end in ".3ds" or ".cci".
base::Bytes MakeCartridgeDump(const HandheldGame& game = {});

// A digital copy, as in files that end in ".cia".
struct DownloadDump {
  struct Content {
    std::uint16_t index = 0;
    std::uint64_t size = 1024; // the size that the file states
    bool encrypted = false;
    bool present = true;
  };

  HandheldGame game;
  std::uint32_t title_kind = 0x40000; // the kind of a game
  std::vector<Content> contents = {{}};
};
base::Bytes MakeDownloadDump(const DownloadDump& dump = {});

// Makes the dump as long as a game with a model archive claims to be.
DiscImage InFullLength(base::Bytes dump);

} // namespace testkit
