// The cries of added creatures, from the battle game's sound streams or from any other 4-bit sound.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/source/disc_source.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace cmr {

inline constexpr std::size_t kMostCryChannels = 2;
// The number of this coding in the sound files of both other games.
inline constexpr std::uint8_t kDspAdpcm = 2;

using AdpcmCoefs = std::array<std::int16_t, 16>;

template <std::endian kOrder>
AdpcmCoefs read_coefs(const CheckedReader<kOrder>& in, std::uint64_t at) {
  AdpcmCoefs coefs;
  for (std::size_t i = 0; i < coefs.size(); ++i) coefs[i] = in.i16(at + 2 * i);
  return coefs;
}

// A cry as the game keeps it.
struct CryOut {
  int species = 0;
  base::Bytes header;
  base::Bytes body;
};

// DSP-ADPCM sound. Set i of the coefficients belongs to channel i.
struct CryStream {
  std::uint32_t rate = 0;
  std::uint32_t samples = 0; // of each channel
  std::vector<AdpcmCoefs> coefs;
  std::vector<base::Bytes> channels;
};

// Gives the cries in the order of the species. The battle disc must have all; a Gen 4 source folder may lack some.
std::vector<CryOut> gen4_cries(const DiscSource& source);

// Reads the first two channels of one of the battle game's sound streams.
CryStream parse_rstm(base::ByteView file);

// Keeps two channels, and cuts a long sound short with a note. Throws for a stream without sound or sample rate.
void cry_build_zorv(const CryStream& stream, base::Bytes& header, base::Bytes& body, std::vector<std::string>& notes);

// Gives a cry's outline for the game's dex: how many columns, then a signed byte for each.
base::Bytes cry_wave_disp(base::ByteView header, base::ByteView body);

} // namespace cmr
