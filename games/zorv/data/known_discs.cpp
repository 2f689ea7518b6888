/*
 * Fills the two known discs with digests that the build defines.
 */
#include "games/zorv/data/known_discs.h"

namespace zorv::data {

const KnownDisc kOriginalDisc = {ZORV_DISC_SHA1, ZORV_MAIN_PROGRAM_SHA1};
const KnownDisc kTessivDisc = {ZORV_TESSIV_DISC_SHA1, ZORV_TESSIV_MAIN_PROGRAM_SHA1};

} // namespace zorv::data
