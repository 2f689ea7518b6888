/*
 * Converts the game's common module once to learn how many species, moves and item numbers its
 * tables hold, then reads each given save and asks for ids beyond those counts. CheckSave prints
 * what it finds about one file and returns an answer; CheckSaves folds the answers into the exit
 * code. An unreadable file doesn't end the run, so the files after it are still checked.
 */
#include "games/zorv/tools/save_check.h"

#include "base/files.h"
#include "games/zorv/save/save.h"
#include "games/zorv/tools/pc_tables.h"

#include <cstdio>

namespace zorv::tools {
namespace {

constexpr std::size_t kDirectoryEntry = 64; // what a card file has before its data
constexpr std::size_t kCardFile = 0x56000 + kDirectoryEntry;
constexpr std::uint64_t kLargestFile = 64 << 20; // far more than any memory card

enum class Answer { kFits, kStopped, kUnreadable };

Answer CheckSave(const char* path, const save::TableCounts& counts) {
  std::error_code failure;
  const std::optional<base::Bytes> content = base::ReadFile(path, kLargestFile, failure);
  if (!content) {
    std::printf("%s: can't be opened\n", path);
    return Answer::kUnreadable;
  }
  base::ByteView data = *content;
  // Only a file of exactly 0x56040 bytes (0x56000 + 64) loses its first 64 bytes. Any other size
  // goes to the reader as it is, which then decides.
  if (data.size() == kCardFile) data = data.subspan(kDirectoryEntry);
  save::Save save;
  save::ReadReport report;
  std::string error;
  if (!save::ReadSave(data, save, report, error)) {
    std::printf("%s: not read as a save (%s)\n", path, error.c_str());
    return Answer::kUnreadable;
  }
  const std::vector<std::string> problems = save::UnknownIds(save, counts);
  if (problems.empty()) {
    std::printf("%s: ok (party %s)\n", path, save.party[0].species != 0 ? "has Vorling" : "empty");
    return Answer::kFits;
  }
  std::printf("%s: STOP\n", path);
  for (const std::string& problem : problems) std::printf("    %s\n", problem.c_str());
  return Answer::kStopped;
}

} // namespace

int CheckSaves(Tool& tool, std::span<const char* const> files) {
  const base::Bytes* module = tool.entries.Find(kCommonArchive, kCommonModule);
  if (module == nullptr) return 1;
  // No rows are added for this conversion, so this call stands before it.
  PortZORV_SetAddedRows(nullptr, 0);
  save::TableCounts counts;
  if (!Convert(tool, *module) || !PortZORV_CommonTableCounts(&counts.species, &counts.moves, &counts.items)) return 1;
  std::printf("the game has %u species, %u moves, %u item numbers\n", counts.species, counts.moves, counts.items);

  int stopped = 0;
  bool all_read = true;
  for (const char* file : files) {
    const Answer answer = CheckSave(file, counts);
    if (answer == Answer::kStopped) ++stopped;
    if (answer == Answer::kUnreadable) all_read = false;
  }
  std::printf("%d of %zu save(s) would be stopped\n", stopped, files.size());
  // A stopped save outranks an unreadable one: one of each gives 3, an unreadable one alone gives
  // 1, and an empty list gives 0.
  return stopped > 0 ? 3 : all_read ? 0 : 1;
}

} // namespace zorv::tools
