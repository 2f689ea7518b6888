// Where converters keep what belongs to a folder that they make. The launcher clears it away, so both ask here.
#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

namespace engine::formats {

class MadeFolder {
public:
  // These are endings of what lies beside a made folder; the player may have folders of any other name there.
  // `kUnfinished` is the new folder while it grows, and what is being removed.
  static constexpr std::string_view kUnfinished = ".converter-run.tmp";
  // The earlier folder is `kAside` for a moment.
  static constexpr std::string_view kAside = ".converter-run.old";
  // These hold the work of a run. A later run goes on with `kWork`, and tells by `kReports` that the Gen 4 pack wasn't
  // finished.
  static constexpr std::string_view kWork = ".converter-run.work", kGen4Source = ".converter-run.gen4src",
                                    kReports = ".converter-run.reports";

  explicit MadeFolder(const std::filesystem::path& named);

  // The path is resolved, so that a link to the folder stays as it is.
  const std::filesystem::path& path() const { return path_; }

  // A disk's own folder can't be renamed, and so not replaced.
  bool IsWholeDisk() const;

  std::filesystem::path Beside(std::string_view ending) const;

  // Lists all that is replaced, emptied or removed when the folder is made or removed, the folder itself last.
  std::vector<std::filesystem::path> WithAllBeside() const;

private:
  std::filesystem::path path_;
};

} // namespace engine::formats
