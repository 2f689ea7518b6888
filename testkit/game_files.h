// The files of the made-up game disc.
#pragma once

#include "testkit/disc.h"
#include "testkit/game_data.h"

#include <vector>

namespace testkit {

// With all tables that the suite reads from it.
base::Bytes MainProgram();

// That of another edition or game, which differs in one byte of its code.
base::Bytes OtherMainProgram(char edition);

// "common.fsys": the common module, a script, two members of one name, an empty one, a message bank, and the tables of
// the banks of sound effects.
base::Bytes CommonArchive(const CommonModule& module = GameModule(), const base::Bytes& texts = GameTexts());

// The samples of those banks, and the archive with the cries. The bank "menu" is `SmallSoundBank`; "battle" has the
// same samples, but nothing starts them; "atmos" is empty.
std::vector<DiscFile> SoundFiles();

base::Bytes Banner();

// The archives from which the launcher takes its pictures.
std::vector<DiscFile> PictureArchives();

} // namespace testkit
