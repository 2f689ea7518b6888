#include "games/zorv/content/made_songs.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/hash.h"
#include "base/text.h"

#include <chrono>
#include <fstream>
#include <functional>
#include <sstream>

namespace zorv::sound {
namespace {

namespace fs = std::filesystem;

constexpr std::uint64_t kLongestDescription = 1 << 16;
constexpr std::chrono::days kKeptUnused{30};

void MarkAsUsed(const fs::path& file) {
  std::error_code ignored;
  fs::last_write_time(file, fs::file_time_type::clock::now(), ignored);
}

} // namespace

MadeSongs::MadeSongs(const fs::path& cache_folder) {
  if (!cache_folder.empty()) folder_ = cache_folder / "songs";
}

// Another standard library may hash differently: then the songs are made once more.
std::string MadeSongs::NameOf(const fs::path& sound, const std::string& settings) {
  const std::hash<std::string_view> hash;
  std::size_t content = 0;
  std::ifstream file(sound, std::ios::binary);
  for (std::string block(1 << 18, '\0'); file;) {
    file.read(block.data(), static_cast<std::streamsize>(block.size()));
    content =
        content * base::kFnvPrime + hash(std::string_view(block).substr(0, static_cast<std::size_t>(file.gcount())));
  }
  return base::Fmt("%016zx-%016zx", content, hash(settings));
}

std::optional<MadeSong> MadeSongs::Find(const std::string& name) const {
  MadeSong song;
  song.file = folder_ / (name + ".fsys");
  const fs::path description = folder_ / (name + ".txt");
  std::error_code error;
  std::istringstream lines(base::ReadTextFile(description, kLongestDescription, error).value_or(""));
  std::uintmax_t size = 0;
  if (!(lines >> size >> song.length.rate >> song.length.samples >> std::ws)) return std::nullopt;
  if (fs::file_size(song.file, error) != size) return std::nullopt;
  for (std::string note; std::getline(lines, note);) song.notes.push_back(note);
  MarkAsUsed(description);
  MarkAsUsed(song.file);
  return song;
}

void MadeSongs::Keep(const std::string& name, MadeSong& song) const {
  if (folder_.empty()) return;
  std::error_code error;
  fs::create_directories(folder_, error);
  std::string description =
      base::Fmt("%zu %d %ju\n", song.archive.size(), song.length.rate, std::uintmax_t{song.length.samples});
  for (const std::string& note : song.notes) description += note + "\n";
  const fs::path file = folder_ / (name + ".fsys");
  if (base::ReplaceFile(file, song.archive) || base::ReplaceFile(folder_ / (name + ".txt"), description)) return;
  song.file = file;
  song.archive = {};
}

void MadeSongs::ForgetUnused() const {
  for (const fs::directory_entry& file : base::ListFolder(folder_)) {
    std::error_code error;
    const fs::file_time_type used = file.last_write_time(error);
    if (!error && used < fs::file_time_type::clock::now() - kKeptUnused) fs::remove(file, error);
  }
}

} // namespace zorv::sound
