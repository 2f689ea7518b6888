// A conversion as the converter program makes it: with the usual settings, and only when the game can load the result.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/convert/convert.h"
#include "engine/formats/cmr/log.h"

#include <string>
#include <vector>

namespace cmr {

// The status of a model that has a file.
inline constexpr char kConverted[] = "converted";

// Throws as `convert_file` does, and `KeepZORV` for a file that doesn't fit into the game's model memory.
base::Bytes convert_for_game(base::ByteView cmr_file, base::ByteView zorv_file, const std::string& name, const Log& log,
                             const Gen4Info* gen4 = nullptr, std::int64_t model_memory = kModelBudget);

inline Log log_into(std::vector<std::string>& lines) {
  return [&lines](const std::string& line) { lines.push_back(line); };
}

} // namespace cmr
