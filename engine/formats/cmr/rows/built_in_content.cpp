// The content file, built into the program as it is.
#include "engine/formats/cmr/rows/content.h"

asm(".section .rodata\n"
    "cmr_pack_content: .incbin \"" CMR_PACK_CONTENT "\"\n"
    "cmr_pack_content_end:\n"
    ".previous\n");
extern const char cmr_pack_content[] asm("cmr_pack_content");
extern const char cmr_pack_content_end[] asm("cmr_pack_content_end");

namespace cmr {

const PackContent& built_in_content() {
  static const PackContent content = parse_pack_content({cmr_pack_content, cmr_pack_content_end});
  return content;
}

} // namespace cmr
