#include "engine/formats/n3ds/dump/detect.h"

#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/n3ds/dump/garc.h"
#include "engine/formats/n3ds/dump/packing.h"
#include "engine/formats/n3ds/fail.h"

#include <algorithm>

namespace n3ds {
namespace {

// The species by whose records the archives are known.
constexpr std::size_t kKnownSpecies = 25;

// A game's archives have paths of three digits, and the files that tell them apart are short. A damaged file table can
// name one archive a hundred thousand times, and a few kilobytes in it can unpack to a hundred megabytes.
constexpr int kMostArchives = 1000;
constexpr std::uint64_t kLongestSample = 256 << 10;

base::Bytes sample(const Garc& archive, std::size_t file) { return lz11_maybe(archive.read(file), kLongestSample); }

// Finds the first path like "a/0/9/4" that is `likely` and holds an archive that `matches`; gives none without one.
template <typename Likely, typename Matches>
std::string find_archive(const RomFs& rom, Likely likely, Matches matches) {
  int opened = 0;
  for (const auto& [path, extent] : rom.files) {
    if (!path.starts_with("a/") || std::ranges::count(path, '/') != 3 || !likely(path, extent.size)) continue;
    if (++opened > kMostArchives) break;
    try {
      if (matches(garc_at(rom, path))) return path;
    } catch (const cmr::DriveFailed&) {
      throw;
    } catch (const std::exception&) {
      // What can't be read as such an archive is another file.
    }
  }
  return {};
}

bool holds_models(const Garc& archive) { return archive.count() > 5000 && (archive.count() - 1) % kFilesPerGroup == 0; }

bool holds_personal_records(const Garc& archive) {
  constexpr std::uint8_t kBaseStats[] = {0x23, 0x37, 0x28, 0x5A, 0x32, 0x32};
  if (archive.count() < 700 || archive.count() > 1300) return false;
  const base::Bytes record = sample(archive, kKnownSpecies);
  return record.size() == 84 && std::ranges::equal(std::span(record).first(std::size(kBaseStats)), kBaseStats);
}

bool holds_move_lists(const Garc& archive, std::size_t species_count) {
  constexpr std::uint16_t kFirstMove = 84;
  if (archive.count() + 8 < species_count || archive.count() > species_count + 8) return false;
  const base::Bytes bytes = sample(archive, kKnownSpecies);
  const base::LittleEndian list(bytes);
  if (list.size() >= 400) return false;
  for (std::uint64_t at = 0; list.Holds(at, 4); at += 4) {
    if (list.U16(at) == kFirstMove && list.U16(at + 2) == 1) return true;
  }
  return false;
}

bool is_known_name(std::u32string name) {
  std::erase_if(name, [](char32_t c) { return c > 0x7F; });
  return name.size() == 7 &&
         std::ranges::all_of(name, [](char32_t c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; });
}

bool holds_species_names(base::ByteView file, TextKey& found) {
  try {
    for (const TextKey& key : fitting_text_keys(file)) {
      const std::vector<std::u32string> lines = decode_text_units(file, key);
      if (lines.size() <= 800 || !is_known_name(lines[kKnownSpecies])) continue;
      found = key;
      return true;
    }
  } catch (const std::exception&) {
    // This isn't a text file, but one of its neighbours may be the one.
  }
  return false;
}

bool holds_texts(const Garc& archive, TextKey& key) {
  constexpr std::size_t kNameFiles[] = {60, 61, 59, 62};
  return std::ranges::any_of(kNameFiles, [&](std::size_t file) {
    return file < archive.count() && holds_species_names(sample(archive, file), key);
  });
}

void require_all(const Detected& found) {
  const std::pair<const char*, const std::string&> archives[] = {
      {"models", found.models}, {"personal", found.personal}, {"levelup", found.levelup}, {"text", found.text}};
  std::string missing;
  for (const auto& [name, path] : archives) {
    if (path.empty()) missing.append(missing.empty() ? "" : ", ").append(name);
  }
  if (missing.empty()) return;
  throw Fail("3DS dump: could not find " + missing +
                 " (is it a decrypted Vorling Solenne / Lunette / Nuvo Solenne / Nuvo Lunette image?). If it is, it is "
                 "damaged.",
             kUnusableInput);
}

} // namespace

Detected detect(const RomFs& rom) {
  using Path = const std::string&;
  Detected found;
  found.models = find_archive(
      rom, [](Path, std::uint64_t size) { return size > 400'000'000; }, holds_models);
  found.personal = find_archive(
      rom, [](Path, std::uint64_t size) { return size < 2'000'000; }, holds_personal_records);
  if (!found.personal.empty()) {
    const std::size_t species_count = garc_at(rom, found.personal).count();
    found.levelup = find_archive(
        rom, [&](Path path, std::uint64_t size) { return path != found.personal && size <= 8'000'000; },
        [&](const Garc& archive) { return holds_move_lists(archive, species_count); });
  }
  found.text = find_archive(
      rom, [](Path path, std::uint64_t) { return path.starts_with("a/0/3/"); },
      [&](const Garc& archive) { return holds_texts(archive, found.text_key); });
  require_all(found);
  return found;
}

} // namespace n3ds
