// The folders that a converter makes. Each is built beside its place and takes that place when it is whole.
#pragma once

#include "base/bytes.h"
#include "engine/formats/made_folder.h"

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

namespace cmr {

// How a folder shows that an earlier run made it: it has this file, and the file holds this text.
struct OwnWork {
  std::string_view file;
  std::string_view text = {};
};

// Calls `base::Resolved`, and throws for a path that can't be looked at.
std::filesystem::path resolved(const std::filesystem::path& named);

// Throws `Fail` for a folder that a run for its neighbour would remove, as it does with `OutputFolder::work`.
void refuse_scratch_name(const std::filesystem::path& named);

inline constexpr OwnWork kGen4PackWork = {"gen4.json"};

// Whether the player's saves or settings lie in a folder, which a run would replace with all that lies in it by now.
// The program knows where they are; without an answer, only the mark of an earlier run counts.
using HoldsPlayerData = std::function<bool(const std::filesystem::path& folder)>;

// Make one at the start of a run, so that a wrong folder is refused before any work is done. Failures throw.
class OutputFolder {
public:
  // Throws `Fail` for an empty name, and when the folder, or the one that is aside for a moment, is neither empty nor
  // an earlier run's work; when it or one of those beside it holds the player's data; and when it couldn't be replaced
  // at the end. Puts back a folder that a killed run had set aside.
  OutputFolder(const std::filesystem::path& named, const OwnWork& own_work, const HoldsPlayerData& holds_player_data);

  const std::filesystem::path& path() const { return folder_.path(); }
  std::filesystem::path beside(std::string_view ending) const { return folder_.Beside(ending); }
  std::filesystem::path work() const { return beside(engine::formats::MadeFolder::kUnfinished); }
  // Whether the run would remove this path with the folder, or with one of those beside it.
  bool takes_with_it(const std::filesystem::path& other) const;

  // Makes `work` anew, empty, and returns it.
  std::filesystem::path begin() const;
  // Puts `work`, or another folder on the same disk, in the folder's place and removes what was there. After a failure
  // the earlier folder is where it was.
  void commit() const { replace_with(work()); }
  void replace_with(const std::filesystem::path& fresh) const;

private:
  std::filesystem::path aside() const { return beside(engine::formats::MadeFolder::kAside); }

  engine::formats::MadeFolder folder_;
};

// Throws `Fail` when replacing one of the folders would take another of them with it, or one of the run's inputs.
void check_apart(const std::vector<OutputFolder>& outputs, const std::vector<std::filesystem::path>& inputs = {});

// Flushes the folder to the disk. Later runs trust one that is in its place or recorded as finished, so by then it has
// to outlive a power cut.
void flush_folder(const std::filesystem::path& folder);

// Makes the folders above the file too. The file gets its name only when it is whole: after a `DriveFailed`, "cannot
// write ...", the earlier one is as it was.
void write_file(const std::filesystem::path& path, base::ByteView bytes);
void write_file(const std::filesystem::path& path, std::string_view text);

} // namespace cmr
