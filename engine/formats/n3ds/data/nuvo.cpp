/*
 * Opens a dump, finds out which game it holds, and reads its archives on demand. A request goes
 * from an archive path to a cached `Garc`, then to one unpacked member, and from there to a
 * parser. Archives, text lines and moves are kept after the first successful read, while species
 * records are read anew at each call. The work on an archive runs inside `read_part` with a name
 * for it, which is how a failure comes to tell the place that could not be read.
 */
#include "engine/formats/n3ds/data/nuvo.h"

#include "base/text.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/dump/packing.h"
#include "engine/formats/n3ds/fail.h"

#include <algorithm>

namespace n3ds {
namespace {

constexpr char kMoveArchive[] = "a/0/1/1";

// Text files stay below a megabyte. A damaged one can unpack to a hundred, and dozens are kept at a time.
constexpr std::uint64_t kLongestTextFile = 4 << 20;

std::string text_archive(const std::string& language) {
  constexpr std::string_view kLanguages[] = {"ja", "jak", "en", "fr", "it", "de", "es", "ko"};
  // The place in the list is the archive's last number, so the order matters: "en" is at 2 and
  // gives "a/0/3/2".
  const auto known = std::ranges::find(kLanguages, language);
  if (known == std::end(kLanguages)) throw Fail("unknown text language " + language);
  return "a/0/3/" + std::to_string(known - std::begin(kLanguages));
}

} // namespace

std::string text_of_line(std::u16string_view units) {
  // The last of a variable's first four units counts those that follow.
  constexpr char16_t kVariable = 0x10;
  constexpr std::size_t kVariableHead = 4;
  std::string text;
  for (std::size_t at = 0; at < units.size() && units[at] != 0;) {
    // A 0x10 with fewer than three units after it is kept as a plain character. A 0 inside a
    // variable is skipped with it and doesn't end the line.
    if (units[at] == kVariable && at + kVariableHead <= units.size()) {
      text += kVariableMark;
      // With a count of 1 this steps over 4 + 1 = 5 units. A count beyond the end only ends the
      // loop.
      at += kVariableHead + units[at + kVariableHead - 1];
    } else {
      base::AppendUtf8(units[at++], text);
    }
  }
  return text;
}

// `found` is worked out from `rom`, so `rom` must stay declared before it.
Nuvo::Nuvo(const std::string& dump_path) : rom(open_dump(dump_path)), found(detect(rom)) {}

const Garc& Nuvo::garc(const std::string& path) {
  const auto open = garcs_.find(path);
  if (open != garcs_.end()) return open->second;
  // A map never moves its elements, so references given out earlier outlast later insertions. If
  // reading throws, nothing is inserted.
  return garcs_.emplace(path, read_part(path, [&] { return garc_at(rom, path); })).first->second;
}

base::Bytes Nuvo::read_entry(const std::string& path, std::uint64_t member) {
  const Garc& archive = garc(path);
  return read_part(path, [&] { return lz11_maybe(archive.read(member)); });
}

base::Bytes Nuvo::read_list(const std::string& path, int record) {
  const Garc& archive = garc(path);
  return read_part(path, [&] { return unpack_record(archive.read(static_cast<std::size_t>(record))); });
}

const std::vector<std::string>& Nuvo::lines(const std::string& language, int file) {
  if (const auto known = texts_.find({language, file}); known != texts_.end()) return known->second;
  std::vector<std::string> decoded;
  const base::Bytes bytes = text_file(language, file);
  const std::vector<std::u16string> scrambled =
      read_part(text_archive(language), [&] { return unscramble_text(bytes, found.text_key); });
  for (const std::u16string& units : scrambled) decoded.push_back(text_of_line(units));
  // Stored only once every line is decoded, so a failed read is tried again at the next call.
  return texts_[{language, file}] = std::move(decoded);
}

const std::string& Nuvo::line(const std::string& language, int file, int number) {
  const std::vector<std::string>& all = lines(language, file);
  // The lambda returns a pointer because its deduced type would drop a reference and copy the
  // string.
  return *read_part(text_archive(language), [&] {
    // `cmp_less` counts -1 as less than any size, hence the separate test for negatives.
    if (number >= 0 && std::cmp_less(number, all.size())) return &all[static_cast<std::size_t>(number)];
    throw Fail(base::Fmt("text file %d has no line %d", file, number));
  });
}

std::vector<std::u32string> Nuvo::text_units(const std::string& language, int file) {
  const base::Bytes bytes = text_file(language, file);
  return read_part(text_archive(language), [&] { return decode_text_units(bytes, found.text_key); });
}

PersonalRec Nuvo::personal(int record) { return read_personal(garc(found.personal), record); }

LevelUpList Nuvo::levelup(int record) { return parse_levelup(read_list(found.levelup, record)); }

std::vector<EvoRec> Nuvo::evolutions(int record) { return parse_evolutions(read_list(kEvolutionArchive, record)); }

const std::vector<MoveRec>& Nuvo::moves() {
  if (moves_read_) return move_recs_;
  const base::Bytes pack = read_entry(kMoveArchive, 0);
  move_recs_ = read_part(kMoveArchive, [&] { return parse_move_pack(pack); });
  // Set last, so that a parse that throws leaves the moves unread.
  moves_read_ = true;
  return move_recs_;
}

base::Bytes Nuvo::text_file(const std::string& language, int file) {
  const std::string archive = text_archive(language);
  base::Bytes bytes = read_entry(archive, static_cast<std::uint64_t>(file));
  return read_part(archive, [&] {
    if (bytes.size() > kLongestTextFile) throw Fail(base::Fmt("text file %d is too long", file));
    return std::move(bytes);
  });
}

} // namespace n3ds
