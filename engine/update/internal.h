// Holds what the parts of this folder share: above all, how they treat folders that were just unpacked.
#pragma once

#include "engine/update/layout.h"

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

namespace engine::update::detail {

// The folder that `UseInnerFolder` is taking out has a name that ends like this.
inline constexpr std::string_view kInner = ".inner";

// Gives the sentence for a file that can't be written, and false.
bool CantWrite(const std::filesystem::path& file, std::error_code reason, std::string& error);

// True when nothing is left at the path.
bool RemoveFolder(const std::filesystem::path& path);

// Names a folder that something is unpacked into, and removes what is left of it in the end.
class Unfinished {
public:
  explicit Unfinished(std::filesystem::path folder) : folder_(std::move(folder)) {}
  ~Unfinished() { RemoveFolder(folder_); }
  Unfinished(const Unfinished&) = delete;
  Unfinished& operator=(const Unfinished&) = delete;

private:
  std::filesystem::path folder_;
};

// Notes in a folder what its package has brought. False when something can't be read or written.
bool NoteContents(const std::filesystem::path& folder);

// Tells whether all that the folder holds was noted there and is unchanged. What is gone since doesn't count.
bool HoldsOnlyItsPackage(const std::filesystem::path& folder);

// False, with a sentence, when a link below the folder leads out of it, or when the folder is a link itself.
bool LinksStayInside(const std::filesystem::path& folder, std::string& error);

// Makes programs executable that were packed where files have no such mark. Returns how many they were.
int RestoreExecutableBits(const std::filesystem::path& folder);

// Some packages hold everything in one folder, or in its folder "game": puts that in place of `folder` when it has the
// files and `folder` doesn't.
bool UseInnerFolder(const std::filesystem::path& folder, const std::vector<std::string>& files, std::string& error);

// ---- Application bundles (mac.cpp, mac_install.cpp)

bool LooksLikeMacApp(const std::filesystem::path& program_folder);
Layout FindMacLayout(const std::filesystem::path& program_folder);
// Gives the folder of the version "app", "pending" or "previous".
std::filesystem::path MacProgramFolder(const Layout& layout, const std::string& name);
bool InstallMacApp(const InstallRequest& request, std::string& new_folder, std::string& error,
                   const std::function<bool()>& stop);
bool GoBackMac(const Layout& layout, const std::vector<std::string>& files, std::string& error);

} // namespace engine::update::detail
