#include "engine/mods/texture_packs.h"

#include "base/folders.h"
#include "base/text.h"
#include "engine/hdtex/pack.h"

#include <algorithm>
#include <mutex>
#include <set>

namespace engine::mods {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t kLongestId = 60;

struct Source {
  fs::path root;
  std::string game_id;
  std::vector<std::string> also;
};
std::mutex source_mutex;
Source source;

// Makes an id of the pack's name, with "_" for what an id can't hold.
std::string IdFor(const std::string& name) {
  std::string id = kTexturePackId + name;
  for (char& c : id) {
    if (!ValidModId(std::string("x") + c)) c = '_';
  }
  return id.substr(0, kLongestId);
}

class PackFinder {
public:
  explicit PackFinder(Source where) : source_(std::move(where)) {}

  std::vector<ModFolder> Find() {
    if (source_.root.empty() || source_.game_id.empty()) return {};
    for (const fs::path& folder : hdtex::FindPackFolders(source_.root, source_.game_id)) {
      const std::string name = folder.filename().string();
      if (name == source_.game_id || name == source_.game_id.substr(0, 3)) {
        AddGameFolder(folder);
      } else {
        AddPack(folder);
      }
    }
    return std::move(found_);
  }

private:
  // The game's own folder may hold packs in folders of their own, and pictures beside them.
  void AddGameFolder(const fs::path& folder) {
    const std::vector<fs::directory_entry> entries = base::ListFolder(folder);
    std::error_code error;
    const auto is_picture = [&](const fs::directory_entry& entry) {
      return entry.is_regular_file(error) && hdtex::PictureName(entry.path());
    };
    if (std::any_of(entries.begin(), entries.end(), is_picture)) {
      Add(folder, "the pictures lying loose in the texture folder.").loose_pictures = true;
    }
    for (const fs::directory_entry& entry : entries) {
      if (entry.is_directory(error)) AddPack(entry.path());
    }
  }

  void AddPack(const fs::path& folder) {
    const hdtex::PackInfo info = hdtex::ScanPack(folder);
    if (info.textures == 0) return;
    std::string content = std::to_string(info.textures) + " pictures";
    if (info.mip_files > 0) content += ", " + std::to_string(info.mip_files) + " mipmap files";
    Add(folder, content + ".");
  }

  ModFolder& Add(const fs::path& folder, const std::string& content) {
    const std::string name = folder.filename().string();
    ModFolder& pack = found_.emplace_back();
    pack.manifest.id = FreeId(IdFor(name));
    pack.manifest.name = "Textures: " + name;
    pack.manifest.description = "HD texture pack (pictures only, made for Dolphin): " + content;
    pack.manifest.game = {source_.game_id};
    pack.manifest.game.insert(pack.manifest.game.end(), source_.also.begin(), source_.also.end());
    pack.manifest.applies = Applies::AnyTime;
    pack.folder = folder;
    pack.folder_name = name;
    pack.texture_pack = true;
    return pack;
  }

  // Finds an id that no other pack has. Ids that differ only in case are the same everywhere else, so they are here.
  std::string FreeId(const std::string& wanted) {
    std::string id = wanted;
    for (int number = 2; !seen_.insert(base::AsciiLower(id)).second; ++number) {
      id = wanted + "-" + std::to_string(number);
    }
    return id;
  }

  Source source_;
  std::set<std::string> seen_;
  std::vector<ModFolder> found_;
};

} // namespace

void SetTexturePackSource(const fs::path& root, std::string_view game_id, const std::vector<std::string>& also) {
  const std::lock_guard lock(source_mutex);
  source = {root, std::string(game_id), also};
}

std::vector<ModFolder> FindTexturePacks() {
  std::unique_lock lock(source_mutex);
  Source where = source;
  lock.unlock();
  return PackFinder(std::move(where)).Find();
}

} // namespace engine::mods
