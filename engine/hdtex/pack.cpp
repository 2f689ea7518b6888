/*
 * Takes the file names of texture packs apart, puts them together again, and finds and counts
 * packs on disk. ParseName first cuts the optional marks out and then splits the rest at the
 * underscores, because the position of the hashes depends on which pieces are left. PictureName
 * checks the extension before it, and ScanPack sorts each file below a folder by the result. A
 * name that breaks a rule gives nothing, so callers don't see a half-filled Name.
 */
#include "engine/hdtex/pack.h"

#include "base/folders.h"
#include "base/split.h"
#include "base/text.h"

#include <algorithm>
#include <charconv>
#include <set>

namespace engine::hdtex {
namespace {

namespace fs = std::filesystem;
using base::IsFolder;

constexpr std::string_view kPrefix = "tex1_";
constexpr std::string_view kArbitraryMipmaps = "_arb";
constexpr std::string_view kMipmap = "_mip";
constexpr std::string_view kAnyHash = "$";

// The whole text has to be digits: from_chars reports an error for an empty text or an overflow,
// and stops early at a foreign character, so that "1x" leaves `stop` short of `end`. The limit on
// the length also counts leading zeros.
template <typename Number>
std::optional<Number> ParseDigits(std::string_view text, std::size_t most, int base) {
  Number number = 0;
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number, base);
  if (text.size() > most || error != std::errc{} || stop != end) return std::nullopt;
  return number;
}

// Nine digits always fit into 32 bits.
std::optional<std::uint32_t> ParseDecimal(std::string_view text) { return ParseDigits<std::uint32_t>(text, 9, 10); }

// A "$" is no number, so it leaves the hash at 0, and only `any` tells it from a real hash of 0.
bool ParseHash(std::string_view text, bool& any, std::uint64_t& hash) {
  any = text == kAnyHash;
  const auto parsed = ParseDigits<std::uint64_t>(text, 16, 16);
  hash = parsed.value_or(0);
  return any || parsed;
}

// A piece that isn't a number becomes 0 and is refused together with a real 0. In "8x8x8" the
// height would be "8x8", which fails too.
bool ParseSize(std::string_view text, Name& name) {
  const std::size_t cross = text.find('x');
  if (cross == std::string_view::npos) return false;
  name.width = ParseDecimal(text.substr(0, cross)).value_or(0);
  name.height = ParseDecimal(text.substr(cross + 1)).value_or(0);
  return name.width != 0 && name.height != 0;
}

std::string HashText(bool any, std::uint64_t hash) {
  return any ? std::string(kAnyHash) : base::Fmt("%016llx", static_cast<unsigned long long>(hash));
}

} // namespace

std::string FormatName(const Name& name) {
  std::string text = base::Fmt("tex1_%ux%u%s_", name.width, name.height, name.mipmapped ? "_m" : "");
  text += HashText(name.hash_any, name.hash);
  if (name.has_tlut) text += "_" + HashText(name.tlut_any, name.tlut);
  return text + "_" + std::to_string(name.format);
}

std::optional<Name> ParseName(std::string_view stem) {
  Name name;
  std::string text(stem);
  if (!text.starts_with(kPrefix)) return std::nullopt;
  // Searches from the end again after each cut, wherever the mark stands. This has to come before
  // the level is read: "_9_arb_mip2" becomes "_9_mip2".
  for (std::size_t at; (at = text.rfind(kArbitraryMipmaps)) != std::string::npos;) {
    text.erase(at, kArbitraryMipmaps.size());
    name.arb = true;
  }
  if (const std::size_t at = text.rfind(kMipmap); at != std::string::npos) {
    // The digits have to reach the end of the name. "_mip1x" gives 0 here and is refused like
    // "_mip0", since level 0 means the texture itself.
    name.mip_level = ParseDecimal(std::string_view(text).substr(at + kMipmap.size())).value_or(0);
    if (name.mip_level == 0) return std::nullopt;
    text.resize(at);
  }

  const std::vector<std::string_view> pieces = base::Split<std::string_view>(text, '_');
  // The prefix is checked again because cutting "_arb" can take its underscore along:
  // "tex1_arbx_8x8_1_2" has become "tex1x_8x8_1_2". Four pieces are the shortest form: prefix,
  // size, hash and format.
  if (pieces.size() < 4 || !text.starts_with(kPrefix) || !ParseSize(pieces[1], name)) return std::nullopt;
  name.mipmapped = pieces[2] == "m";
  const std::size_t hash = name.mipmapped ? 3 : 2;
  // Counts the pieces from the hash on: 2 are hash and format, 3 have the palette's hash between
  // them.
  const std::size_t left = pieces.size() - hash;
  if ((left != 2 && left != 3) || !ParseHash(pieces[hash], name.hash_any, name.hash)) return std::nullopt;
  name.has_tlut = left == 3;
  if (name.has_tlut && !ParseHash(pieces[hash + 1], name.tlut_any, name.tlut)) return std::nullopt;
  const auto format = ParseDecimal(pieces.back());
  if (!format) return std::nullopt;
  name.format = *format;
  return name;
}

std::optional<Name> PictureName(const fs::path& file) {
  const std::string extension = base::AsciiLower(file.extension().string());
  if (extension != ".png" && extension != ".dds") return std::nullopt;
  return ParseName(file.stem().string());
}

std::vector<fs::path> FindPackFolders(const fs::path& root, std::string_view game_id) {
  if (root.empty() || !IsFolder(root)) return {};
  const std::string_view any_region = game_id.substr(0, 3);
  std::vector<fs::path> folders;
  for (const std::string_view name : {game_id, any_region}) {
    // The full identifier wins over its first three characters. An empty name would give the root
    // itself.
    if (folders.empty() && !name.empty() && IsFolder(root / name)) folders.push_back(root / name);
  }

  // The set drops folders that are marked twice and sorts them, so the result doesn't depend on
  // the order of the visit.
  std::set<fs::path> marked;
  base::VisitFilesBelow(root, [&](const fs::directory_entry& entry) {
    const std::string stem = entry.path().stem().string();
    const bool names_game = stem == game_id || stem == any_region || stem == "all";
    if (!names_game || base::AsciiLower(entry.path().extension().string()) != ".txt") return true;
    // Takes the first folder below the root, however deep the text file lies:
    // "Alpha/deep/GQVE01.TXT" marks "Alpha". For a text file right in the root this is the file
    // itself, which the next line turns away.
    const fs::path folder = root / *entry.path().lexically_relative(root).begin();
    if (IsFolder(folder)) marked.insert(folder);
    return true;
  });
  for (const fs::path& folder : marked) {
    if (std::find(folders.begin(), folders.end(), folder) == folders.end()) folders.push_back(folder);
  }
  return folders;
}

PackInfo ScanPack(const fs::path& folder) {
  PackInfo info;
  info.folder = folder;
  base::VisitFilesBelow(folder, [&](const fs::directory_entry& entry) {
    const std::optional<Name> name = PictureName(entry.path());
    if (!name) {
      ++info.skipped;
      return true;
    }
    std::error_code error;
    const std::uintmax_t size = entry.file_size(error);
    // On an error the size is the largest possible number, which must not be added.
    if (!error) info.bytes += size;
    // A mipmap's file adds to the bytes but not to the counts below, which are about textures.
    if (name->mip_level > 0) {
      ++info.mip_files;
      return true;
    }
    ++info.textures;
    if (name->hash_any || name->tlut_any) ++info.any_hash;
    if (name->arb) ++info.arb_files;
    if (info.example.empty()) info.example = entry.path().filename().string();
    return true;
  });
  return info;
}

} // namespace engine::hdtex
