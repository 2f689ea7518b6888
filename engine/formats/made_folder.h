// Where converters keep what belongs to a folder that they make. The launcher clears it away, so both ask here.
#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

namespace engine::formats {

class MadeFolder {
public:
  // Endings of the folders beside a made one: the new one that grows there, and what is being removed;
  static constexpr std::string_view kUnfinished = ".tmp";
  // the earlier one, for a moment; and the work of a long run, with which the next one may go on.
  static constexpr std::string_view kAside = ".old", kWork = ".work", kGen4Source = ".gen4src", kReports = ".reports";

  explicit MadeFolder(const std::filesystem::path& named);

  // Absolute, and a link where `named` is one: whoever is to make the same folder has to be told this name.
  const std::filesystem::path& named() const { return named_; }
  // Resolved, so that a link to the folder stays as it is.
  const std::filesystem::path& path() const { return path_; }

  // A disk's own folder can't be renamed, and so not replaced.
  bool IsWholeDisk() const;

  // Behind a link, the folders beside this one are the player's own: there the name is one that nobody else uses.
  std::filesystem::path Beside(std::string_view ending) const;

  // All that is replaced, emptied or removed when the folder is made or removed, itself last.
  std::vector<std::filesystem::path> WithAllBeside() const;

private:
  std::filesystem::path named_;
  std::filesystem::path path_;
  std::filesystem::path start_of_names_;
};

} // namespace engine::formats
