// Makes up GameCube discs: describe one, build its image, keep it in memory or write it to a file.
//
//   Disc disc;
//   disc.files.push_back({"Sound/SND_SE.samp", Noise(5000)});
//   MakeDiscImage(disc).Write("game.iso");
#pragma once

#include "base/bytes.h"
#include "testkit/dol.h"

#include <filesystem>
#include <map>
#include <string>
#include <system_error>
#include <vector>

namespace testkit {

inline constexpr std::uint64_t kFullDiscSize = 1459978240;

struct DiscFile {
  std::string path; // the folders in the path come into being with the file
  base::Bytes content{};
};

struct Disc {
  std::string game_id = "GQVE01";
  std::string title = "Made-up Test Disc";
  std::uint8_t disc_number = 0;
  std::uint8_t version = 0;
  base::Bytes main_dol = MakeDol(SmallDol());
  std::vector<DiscFile> files{};
  std::vector<std::string> empty_folders{};
  std::uint64_t size = 0;     // the size of the image, when that is more than its content needs
  bool noise_in_gaps = false; // fills gaps like real discs do; containers know how to leave it out
  bool gaps_between_files = true;
};

// The image of a disc. Tests change its members to damage it.
struct DiscImage {
  base::Bytes content;
  std::uint64_t size = 0;                       // zeros follow the content up to here
  std::map<std::string, std::uint64_t> offsets; // the place of each file, by path

  void Overwrite(std::size_t offset, base::ByteView bytes);
  base::Bytes ToBytes() const;
  // Writes the image. The zeros at its end take no room on the disk.
  std::error_code Write(const std::filesystem::path& path) const;
};

DiscImage MakeDiscImage(const Disc& disc);

} // namespace testkit
