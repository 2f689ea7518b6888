// What a run hands from step to step, and to the builder of the Gen 4 pack.
#pragma once

#include "base/bytes.h"

#include <functional>
#include <memory>
#include <string>

namespace cmr {

inline constexpr char kVersion[] = "1.2.1";

// Takes one line of the program's output, without a line end.
using Emit = std::function<void(const std::string&)>;

using SharedBytes = std::shared_ptr<const base::Bytes>;

// A battle-game model, and the game's model of the same name when it has one.
struct PairRow {
  std::string name; // the whole name: `model_key` gives what stand-ins and the pack know it by
  SharedBytes sdr;
  SharedBytes pkx;
  std::string pkx_archive;
  int pkx_index = 0;
  std::string sdr_archive; // `archive_number` gives the national number
};

// A converted model of a creature that the game lacks.
struct PackModel {
  int number = 0;      // the national number
  std::string name;    // a plain file name
  std::string standin; // the key of the model that it was converted onto
  base::Bytes pkx;
  int standin_id = 0; // when not 0, it holds instead of what `standin` leads to
};

} // namespace cmr
