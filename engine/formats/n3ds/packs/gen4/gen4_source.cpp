/*
 * Turns a 3DS dump into a folder laid out like the parts of a battle disc that the Gen 4 converter
 * reads. It loads the lists and the English names first, builds the tables from them through the
 * functions of the gen4 namespace, and packs these into two archives, beside a plan and the cries.
 * The marker goes away before the first write and comes back after the last, so a run that breaks
 * off between them leaves a folder that doesn't pass for whole.
 */
#include "engine/formats/n3ds/packs/gen4/gen4_source.h"

#include "base/text.h"
#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/fsys_write.h"
#include "engine/formats/n3ds/cries/dump_cries.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/gen4/tables.h"

#include <filesystem>
#include <map>

namespace n3ds {
namespace {

constexpr std::uint32_t kCommonArchive = 1217, kMessageArchive = 1218;
constexpr char kMarker[] = "gen4src.txt"; // makes the folder pass for a whole one

// Gives no names when the file is missing, damaged or too short to be such a list.
std::vector<std::string> english_list(Nuvo& nuvo, int file) {
  constexpr std::size_t kFewestNames = 100;
  std::vector<std::string> names;
  try {
    for (const std::u32string& line : nuvo.text_units("en", file)) names.push_back(to_utf8(line));
  } catch (const cmr::DriveFailed&) {
    // Must be caught ahead of the general case: a failing drive is no sign of a missing text, so
    // the error goes on to the caller.
    throw;
  } catch (const std::exception&) {
    return {};
  }
  if (names.size() < kFewestNames) names.clear();
  return names;
}

gen4::Names english_names(Nuvo& nuvo) {
  std::vector<const char*> missing;
  // Notes each list that isn't found and carries on, so that a single message can name them all.
  const auto list = [&](const char* what, int file) {
    std::vector<std::string> names = english_list(nuvo, file);
    if (names.empty()) missing.push_back(what);
    return names;
  };
  // Braces evaluate from left to right, so the missing ones are named in this order, which also
  // has to be that of the fields of Names.
  gen4::Names names{list("species", kSpeciesNames), list("moves", kMoveNames), list("abilities", kAbilityNames),
                    list("items", kItemNames)};
  if (!missing.empty())
    throw Fail("3DS dump: the English text for " + base::Join(missing, ", ") + " was not found; it may be damaged");
  return names;
}

// Content of one archive member; its place in the archive is the key of the map that holds it.
struct Member {
  const char* name;
  base::Bytes content;
};

// The reader knows the members by their places, so blank ones stand between them.
base::Bytes archive_of(std::uint32_t id, const std::map<std::uint32_t, Member>& by_index) {
  constexpr std::uint32_t kDataFile = 0x1200;
  std::vector<engine::formats::FsysMember> members;
  // The map runs by rising index, so filling up to the next index is enough. For members 8 and 9
  // the blanks are blank0 to blank7, and member 29 gets 19 blanks before it.
  for (const auto& [index, member] : by_index) {
    while (members.size() < index) members.push_back({.name = "blank" + std::to_string(members.size())});
    // The place goes into the upper half of the id: index 8 gives 0x81200.
    members.push_back({.id = index << 16 | kDataFile, .name = member.name, .stored = member.content});
  }
  return engine::formats::MakeFsys(id, members);
}

base::Bytes common_archive(const gen4::Gen4& source) {
  return archive_of(kCommonArchive, {{8, {"personal", gen4::personal_table(source)}},
                                     {9, {"evolutions", gen4::evolution_table(source)}},
                                     {29, {"tm_list", gen4::machine_table(source)}},
                                     {30, {"moves", gen4::move_table(source)}},
                                     {32, {"learnsets", gen4::learnset_table(source)}}});
}

// Serves just the text of the marker. Any product code not listed gets the last title.
std::string title_of(std::string_view product_code) {
  if (product_code.starts_with("CTR-P-H5V")) return "Vorling Nuvo Lunette";
  if (product_code.starts_with("CTR-P-K8M")) return "Vorling Solenne";
  if (product_code.starts_with("CTR-P-K8N")) return "Vorling Lunette";
  return "Vorling Nuvo Solenne";
}

std::size_t write_cries(Nuvo& nuvo, const std::string& lists_folder, const PackFiles& files) {
  std::vector<int> wanted;
  for (int species = cmr::kFirstGen4Species; species <= cmr::kLastGen4Species; ++species) {
    if (species != cmr::kFinishedSpecies) wanted.push_back(species);
  }
  const std::map<int, DumpCry> cries = dump_cries(nuvo, read_json(lists_folder + "/gen57_cry_waves.json"), wanted);
  // The cries are read from the dump before the old folder goes, so a failure there leaves the old
  // ones in place.
  std::filesystem::remove_all(std::filesystem::path(files.root) / "cries"); // the reader takes all that it finds
  for (const auto& [species, cry] : cries) {
    files.write_bytes("cries/" + std::to_string(species) + ".hdr", cry.header);
    files.write_bytes("cries/" + std::to_string(species) + ".body", cry.body);
  }
  return cries.size();
}

} // namespace

void write_gen4_source(const Gen4SourceOptions& options, const cmr::Log& progress) {
  Nuvo nuvo(options.dump_path);
  const cmr::Json lists = read_json(options.lists_folder + "/gen4_tables.json");
  gen4::Gen4 source{.nuvo = nuvo, .lists = lists, .gen4_values = options.gen4_values, .tm = ints_of(jget(lists, "tm"))};
  for (const cmr::Json& name : jget(lists, "tm7").items) source.tm7.push_back(name.text);
  // Needed before any table is built, since machines and new moves are looked up by their names.
  source.names = english_names(nuvo);

  const PackFiles files{options.out_folder, options.crlf};
  // Anything that fails above, such as a damaged text, leaves an earlier folder with its marker
  // untouched.
  std::filesystem::remove(std::filesystem::path(files.root) / kMarker);
  files.write_bytes("common.fsys", common_archive(source));
  files.write_bytes("mes_common.fsys", archive_of(kMessageArchive, {{1, {"mes_common", message_file(source.names)}}}));
  files.write("plan.tsv", text_of_lines(options.model_lines));
  const std::size_t cries = write_cries(nuvo, options.lists_folder, files);
  files.write(kMarker, "nuvo_gen4 source: " + title_of(nuvo.rom.product_code) + ", gen4 values " +
                           (options.gen4_values ? "on" : "off") + "\n");

  if (!progress) return;
  progress("gen4 source: " + std::to_string(cries) + " cries of the dump");
  progress("gen4 source: 107 species, 467 moves");
}

} // namespace n3ds
