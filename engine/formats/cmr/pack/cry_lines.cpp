/*
 * Words the text lines that add a cry: its sound file, its sound and its wave data. The sound
 * points to its file by row number, so both lines must be made with the same cry number.
 */
#include "engine/formats/cmr/pack/cry_lines.h"

#include "base/text.h"
#include "engine/formats/cmr/media/cries.h"
#include "engine/formats/cmr/rows/numbering.h"

namespace cmr {

using base::Fmt;

std::string sound_file_line(int cry, std::uint32_t archive_id, int header_group) {
  // The body belongs to the group right after the header's.
  return Fmt("row snd_file %d 1 -1 0:4:%u 4:4:%u 8:4:%u", gen4::sound_file_row(cry), archive_id,
             kCryHeaderMember.id(header_group), kCryBodyMember.id(header_group + 1));
}

std::string sound_data_line(int cry, int template_row) {
  return Fmt("row snd_data %d 1 %d 6:2:%d", gen4::sound_row(cry), template_row, gen4::sound_file_row(cry));
}

std::string wave_line(int species, base::ByteView header, base::ByteView body) {
  std::string line = Fmt("wave %d ", species);
  for (const std::uint8_t byte : cry_wave_disp(header, body)) line += Fmt("%02x", byte);
  return line;
}

} // namespace cmr
