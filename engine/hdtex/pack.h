// Finds HD texture packs: folders of replacement pictures whose file names say which texture they replace.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::hdtex {

// A name reads "tex1_128x64_m_00a1b2c3d4e5f607_14": size, "m" for mipmaps, the texture's hash, its palette's if it has
// one, and the texture format. A "$" stands for every hash.
struct Name {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  bool mipmapped = false;
  bool hash_any = false;
  std::uint64_t hash = 0;
  bool has_tlut = false;
  bool tlut_any = false;
  std::uint64_t tlut = 0;
  std::uint32_t format = 0;
  bool arb = false;            // the name has "_arb": its mipmaps are pictures of their own
  std::uint32_t mip_level = 0; // above 0 for a mipmap's own file
};

// Leaves out "_arb" and the mipmap's level.
std::string FormatName(const Name& name);
// `stem` is a file name without its extension.
std::optional<Name> ParseName(std::string_view stem);

// Reads a file's name; nothing when the file is none of a pack's pictures.
std::optional<Name> PictureName(const std::filesystem::path& file);

// Lists the game's own folder first, then those that hold a text file named for the game.
std::vector<std::filesystem::path> FindPackFolders(const std::filesystem::path& root, std::string_view game_id);

struct PackInfo {
  std::filesystem::path folder;
  std::uint64_t textures = 0;
  std::uint64_t mip_files = 0;
  std::uint64_t any_hash = 0;
  std::uint64_t arb_files = 0;
  std::uint64_t bytes = 0; // the size of all pictures
  std::uint64_t skipped = 0;
  std::string example; // the file name of one of the textures
};

PackInfo ScanPack(const std::filesystem::path& folder);

} // namespace engine::hdtex
