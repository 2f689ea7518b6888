// The files of the made-up game disc.
#pragma once

#include "engine/formats/fsys_write.h"
#include "testkit/disc.h"
#include "testkit/game_data.h"

#include <vector>

namespace testkit {

// Makes the main program with all tables that the suite reads from it.
base::Bytes MainProgram();

// The number of rows in the program's table of models. It names the archives of rows 1, 18 and 25 only, which
// `ConverterGameDisc` has.
inline constexpr std::uint32_t kModelRows = 419;
constexpr std::uint32_t ModelArchiveId(int row) { return static_cast<std::uint32_t>(1000 + row); }

// Makes the main program of another edition or game. It differs in one byte of its code.
base::Bytes OtherMainProgram(char edition);

// Makes "common.fsys": the common module, a script, two members of one name, an empty one, a message bank, and the
// tables of the banks of sound effects.
base::Bytes CommonArchive(const CommonModule& module = GameModule(), const base::Bytes& texts = GameTexts());

// Makes the samples of those banks, and the archive with the cries. The bank "menu" is `SmallSoundBank`; "battle" has
// the same samples, but nothing starts them; "atmos" is empty.
std::vector<DiscFile> SoundFiles();

base::Bytes Banner();

// Makes the archives from which the launcher takes its pictures. `more` has a last member for those that it names.
std::vector<DiscFile> PictureArchives(const std::map<std::string, engine::formats::FsysMember>& more = {});

} // namespace testkit
