// The save extension file: what the game keeps for a save beyond the room that the console's save has.
//
// It lies beside the save's playthrough record and holds the hash of the save data that it belongs to. A rewrite of a
// save stages its new extension file first, replaces the save, then commits the staged file. Whatever interrupts that,
// the next `Load` finds out which of the two files belongs to the save on the card.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace engine::saveext {

inline constexpr std::string_view kSuffix = ".ext";
inline constexpr std::string_view kStagedSuffix = ".ext.new";

struct Section {
  std::string name;
  std::uint16_t version = 1;
  bool required = false;
  base::Bytes data;

  bool operator==(const Section&) const = default;
};

struct File {
  std::uint32_t version = 1;
  std::uint64_t save_hash = 0;
  std::string id; // the save's id
  std::vector<Section> sections;

  const Section* Find(std::string_view name) const;
  void Set(Section section); // replaces the one of the same name, if any
  std::vector<std::string> RequiredNames() const;
};

enum class State : std::int32_t { Missing, Paired, Stale, Damaged, TooNew, Unread };
const char* StateName(State state);

enum class Decoded : std::int32_t { Ok, NotExtensionFile, Newer, CutShort, BadChecksum };
const char* DecodedText(Decoded decoded);

// Returns nothing when the format can't hold the file: a name over 65,535 bytes, data over 4 GB or more than 4,096
// sections.
base::Bytes Encode(const File& file);
// Changes `out` only when the bytes can be read.
Decoded Decode(base::ByteView bytes, File& out);

// Hashes a save's card data, which is all that follows the directory entry.
std::uint64_t Hash64(base::ByteView bytes);

std::filesystem::path FileFor(const std::filesystem::path& folder, std::string_view id);
std::filesystem::path StagedFor(const std::filesystem::path& folder, std::string_view id);

bool Stage(const std::filesystem::path& folder, std::string_view id, const File& file);
bool Commit(const std::filesystem::path& folder, std::string_view id);
void DropStaged(const std::filesystem::path& folder, std::string_view id);

struct Loaded {
  State state = State::Missing;
  File file;             // holds only the save's hash when the state is `TooNew`
  bool promoted = false; // a staged file belonged to the save and was put into place
};
Loaded Load(const std::filesystem::path& folder, std::string_view id, std::uint64_t save_hash);

// Ties the extension file to a save whose data changed in place. Returns false and writes nothing when the file didn't
// belong to the old data.
bool Repair(const std::filesystem::path& folder, std::string_view id, base::ByteView old_data, base::ByteView new_data);

// Whether an extension file belongs to a save. This can be told of files from newer versions too.
bool PairsWith(base::ByteView extension, base::ByteView save_data);
bool PairsWithGci(base::ByteView extension, base::ByteView gci);

} // namespace engine::saveext
