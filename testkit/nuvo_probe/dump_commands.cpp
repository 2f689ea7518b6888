// Commands that describe a dump's content.
#include "engine/formats/cmr/log.h"
#include "engine/formats/n3ds/colour/materials.h"
#include "engine/formats/n3ds/dump/detect.h"
#include "testkit/nuvo_probe/commands.h"

#include <cstdio>

namespace nuvo_probe {
namespace {

// The try block spans the whole body: a group that can't be read gives its error's text as the
// description, so List goes on to the next group instead of stopping there.
std::string Describe(const n3ds::Garc& models, int group) try {
  const n3ds::Species species = n3ds::load_species(models, group);
  std::size_t triangles = 0;
  for (const n3ds::KqMesh& mesh : species.model.meshes) {
    // A mesh is split into parts, and each part has its own triangles, so the total is a sum over
    // both levels.
    for (const n3ds::KqSub& sub : mesh.subs) triangles += n3ds::triangles(sub).size();
  }
  return cmr::sf("species %d, %zu bones, %zu triangles, %zu textures, %zu motions",
                 n3ds::kqi::species_of(species.model), species.model.bones.size(), triangles, species.textures.size(),
                 species.motions.size());
} catch (const std::exception& error) {
  return error.what();
}

void List(Arguments arguments) {
  const n3ds::RomFs rom = n3ds::open_dump(arguments[0]);
  const n3ds::Detected found = n3ds::detect(rom);
  std::printf("%s, %zu files\n", rom.product_code.c_str(), rom.files.size());
  std::printf("models %s, personal %s, levelup %s, text %s\n", found.models.c_str(), found.personal.c_str(),
              found.levelup.c_str(), found.text.c_str());
  const n3ds::Garc models = n3ds::garc_at(rom, found.models);
  for (const int group : GroupsOf(models)) std::printf("group %d: %s\n", group, Describe(models, group).c_str());
}

} // namespace

// Finds the archive by detection and not by a fixed path, so that the caller needs no more than
// the dump. Each call opens the dump anew; List, which needs the other paths too, does these steps
// itself.
n3ds::Garc ModelArchive(const std::string& dump) {
  const n3ds::RomFs rom = n3ds::open_dump(dump);
  return n3ds::garc_at(rom, n3ds::detect(rom).models);
}

std::vector<int> GroupsOf(const n3ds::Garc& models) {
  std::vector<int> groups;
  // Looks at one file per group, the second, and takes the group as present if that file has any
  // sub-files. With more than one file to a group, the division drops the offset of 1: file 1 is
  // group 0, and file 1 + kFilesPerGroup is group 1. The numbers returned can thus have gaps.
  for (std::size_t file = 1; file < models.count(); file += n3ds::kFilesPerGroup) {
    if (models.nsub(file) > 0) groups.push_back(static_cast<int>(file / n3ds::kFilesPerGroup));
  }
  return groups;
}

std::vector<Command> DumpCommands() { return {{"list", "DUMP", "lists its archives and model groups", List}}; }

} // namespace nuvo_probe
