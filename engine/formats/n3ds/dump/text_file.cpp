/*
 * Copies the lines out of a text file, finds the keys that may have scrambled them, and
 * unscrambles them with a given key. The public functions all begin with the same reader, which
 * checks every offset and length against the file, so the later steps work on plain strings. The
 * key search takes a candidate from the first two lines for each rotation and keeps those that all
 * other lines agree with.
 */
#include "engine/formats/n3ds/dump/text_file.h"

#include "engine/formats/n3ds/fail.h"

#include <algorithm>
#include <bit>
#include <iterator>

namespace n3ds {
namespace {

// No scrambled text is all zeros.
bool is_gap(const std::u16string& line) { return line.find_first_not_of(u'\0') == std::u16string::npos; }

std::vector<std::u16string> scrambled_lines(base::ByteView file) {
  const base::LittleEndian in(file);
  const auto need = [&](std::uint64_t offset, std::uint64_t length) {
    if (!in.Holds(offset, length)) throw std::out_of_range("text file cut short");
  };
  need(0, 16);
  const std::uint64_t section = in.U32(12);
  std::vector<std::u16string> lines(in.U16(2));
  if (lines.empty()) throw Fail("text file without lines");
  // The table starts 4 bytes into the section, with 8 bytes for each line: a 32-bit offset from
  // the section, a 16-bit length in units, and 2 bytes that aren't read.
  std::uint64_t entry = section + 4, units = 0;
  const std::uint64_t end_of_table = entry + 8 * lines.size();
  for (std::u16string& line : lines) {
    need(entry, 6);
    const std::uint64_t start = section + in.U32(entry), length = in.U16(entry + 4);
    if (start < end_of_table) throw Fail("text file with a damaged table");
    need(start, 2 * length);
    units += length;
    // Many entries could point at the same text. This bounds the memory by the size of the file.
    if (2 * units > in.size()) throw Fail("text file with overlapping lines");
    for (std::uint64_t i = 0; i < length; ++i) line.push_back(in.U16(start + 2 * i));
    // A single 0 is allowed: an empty line holds only its closing unit, which shows the key
    // itself, and a key may be 0.
    if (length > 1 && is_gap(line)) throw Fail("text file with damaged lines");
    entry += 8;
  }
  return lines;
}

std::uint16_t key_of_line(const TextKey& key, std::size_t line) {
  return static_cast<std::uint16_t>(key.first + line * key.step);
}

// The closing 0 of a line shows its key, rotated once for each unit before.
std::uint16_t shown_key(const std::u16string& line, int rotation) {
  // The line must not be empty. With rotation 5 and 4 units, the last one was masked with the key
  // turned left by 15, so it is turned back by 15.
  return std::rotr(static_cast<std::uint16_t>(line.back()), rotation * static_cast<int>(line.size() - 1));
}

bool fits(const std::vector<std::u16string>& lines, const TextKey& key) {
  for (std::size_t i = 0; i < lines.size(); ++i) {
    if (!lines[i].empty() && shown_key(lines[i], key.rotation) != key_of_line(key, i)) return false;
  }
  return true;
}

} // namespace

std::vector<TextKey> fitting_text_keys(base::ByteView file) {
  const std::vector<std::u16string> lines = scrambled_lines(file);
  std::vector<TextKey> keys;
  if (lines.size() < 2 || lines[0].empty() || lines[1].empty()) return keys;
  for (int rotation = 0; rotation < 16; ++rotation) {
    const std::uint16_t first = shown_key(lines[0], rotation);
    const TextKey key{first, static_cast<std::uint16_t>(shown_key(lines[1], rotation) - first), rotation};
    // The first two lines fit by construction, so only further ones can rule a rotation out. A
    // file of just two lines gives all 16.
    if (fits(lines, key)) keys.push_back(key);
  }
  return keys;
}

std::vector<std::u16string> unscramble_text(base::ByteView file, const TextKey& key) {
  std::vector<std::u16string> lines = scrambled_lines(file);
  for (std::size_t i = 0; i < lines.size(); ++i) {
    std::uint16_t mask = key_of_line(key, i);
    for (char16_t& unit : lines[i]) {
      // XOR undoes itself. With rotation 5, the mask 0x5679 becomes 0xCF2A for the next unit.
      unit = static_cast<char16_t>(unit ^ mask);
      mask = std::rotl(mask, key.rotation);
    }
  }
  return lines;
}

std::vector<std::u32string> decode_text_units(base::ByteView file, const TextKey& key) {
  std::vector<std::u32string> lines;
  for (const std::u16string& units : unscramble_text(file, key)) {
    // The line is added before it is filled, so an empty one keeps its place and the numbers of
    // the lines stay right.
    std::ranges::remove_copy(units, std::back_inserter(lines.emplace_back()), u'\0');
  }
  return lines;
}

} // namespace n3ds
