// The commands of nuvo_probe.
#pragma once

#include "engine/formats/n3ds/convert/species.h"
#include "testkit/cmr_probe/probe.h"

#include <vector>

namespace nuvo_probe {

using cmr_probe::Arguments;
using cmr_probe::Command;

std::vector<Command> DumpCommands();
std::vector<Command> ModelCommands();
std::vector<Command> PictureCommands();

n3ds::Garc ModelArchive(const std::string& dump);
// Lists the groups of the archive that have a model.
std::vector<int> GroupsOf(const n3ds::Garc& models);

} // namespace nuvo_probe
