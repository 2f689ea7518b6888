// Turns the cries of the handheld game into those of ours.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/json/json.h"
#include "engine/formats/cmr/media/cries.h"
#include "engine/formats/n3ds/data/nuvo.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace n3ds {

struct DumpCry {
  base::Bytes header;
  base::Bytes body;
  int wave = -1; // its number among the dump's cries
  std::vector<std::string> notes;
};

// Gives the wave that the document "gen57_cry_waves.json" gives a species. Throws when that is no whole number.
std::optional<std::int64_t> listed_wave(const cmr::Json& waves, int nat);

// Reads only this wave, which the document gives some species. Throws when the dump lacks it.
DumpCry dump_cry(Nuvo& nuvo, std::int64_t wave);

// Gives the cries by species. One that the document gives no wave, or a wave that the dump lacks, is left out.
std::map<int, DumpCry> dump_cries(Nuvo& nuvo, const cmr::Json& waves, const std::vector<int>& species);

// Finds the first wave file of a wave archive, inside the archive's own bytes.
base::ByteView cwar_first(base::ByteView archive);

// Reads the first two channels of a wave file; of one that is cut short, the sound that is there.
cmr::CryStream parse_cwav(base::ByteView file);

} // namespace n3ds
