// The files of the made-up game disc.
#pragma once

#include "testkit/disc.h"

#include <vector>

namespace testkit {

// With all tables that the suite reads from it.
base::Bytes MainProgram();

// That of another edition or game, which differs in one byte of its code.
base::Bytes OtherMainProgram(char edition);

// "common.fsys": the common module, a script, two members of one name, an empty one, a message bank.
base::Bytes CommonArchive();

base::Bytes Banner();

// The archives from which the launcher takes its pictures.
std::vector<DiscFile> PictureArchives();

} // namespace testkit
