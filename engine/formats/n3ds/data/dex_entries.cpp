/*
 * Reads the species' descriptions for each language and edition, reduces them to characters the
 * font has and writes one text file for each pair. write_entries handles a pair: it fetches the
 * lines, checks that they are descriptions, cleans them and saves them. A text that can't be read
 * or is of the wrong kind becomes a message and the run goes on, but a failed drive or a failed
 * write ends it.
 */
#include "engine/formats/n3ds/data/dex_entries.h"

#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <filesystem>

namespace n3ds {
namespace {

struct Edition {
  const char* key;
  int text_file;
};

constexpr Edition kEditions[] = {{"solenne", 124}, {"lunette", 125}};
constexpr const char* kLanguages[] = {"ja", "en", "fr", "it", "de", "es"};

// Gives what the game's font has for a character.
std::u32string plain_form(char32_t c) {
  // The result is a string because one character may become three, as the ellipsis does, or none.
  switch (c) {
  case U'\n':
  case U'\r':
  case U'\u00A0':
  case U'\u3000':
    return U" ";
  case U'\u2013':
  case U'\u2014':
    return U"-";
  case U'\u2018':
  case U'\u2019':
    return U"'";
  case U'\u201C':
  case U'\u201D':
    return U"\"";
  case U'\u2026':
    return U"...";
  case U'\u2640':
  case U'\u2642':
    return U"";
  }
  // The range joins the surrogates, which UTF-8 can't hold, and the private characters that follow
  // them directly.
  const bool is_private = c >= 0xD800 && c <= 0xF8FF;
  return c < U' ' || is_private ? U"" : std::u32string(1, c);
}

std::string cleaned(std::u32string_view line) {
  std::u32string text;
  while (!line.empty()) {
    const bool is_spelt_break = line.starts_with(U"\\n");
    const std::u32string next = is_spelt_break ? U" " : plain_form(line.front());
    // A space after a space is dropped, also when a removed character stood between them: "a",
    // space, U+2640, space, "b" keeps one space.
    if (next != U" " || !text.ends_with(U' ')) text += next;
    line.remove_prefix(is_spelt_break ? 2 : 1);
  }
  return py_strip(to_utf8(text));
}

// The names of the species are as many lines, but shorter than entries.
bool are_entries(const std::vector<std::u32string>& lines) {
  constexpr std::size_t kKnownSpecies = 25, kItsNameLength = 7;
  return lines.size() >= kLastGen57Species && lines[kKnownSpecies].size() > kItsNameLength;
}

std::string entries_file(const std::vector<std::u32string>& lines) {
  std::string file;
  for (std::size_t species = 1; species <= kLastGen57Species && species < lines.size(); ++species) {
    const std::string text = cleaned(lines[species]);
    // The cleaned text holds no tab or line break, so the tab splits number from text and each
    // break ends one species. The count of texts in write_entries relies on that.
    if (!text.empty()) file += std::to_string(species) + '\t' + text + '\n';
  }
  return file;
}

struct Outcome {
  bool written = false;
  std::string message;
};

Outcome write_entries(Nuvo& nuvo, const std::string& language, const Edition& edition,
                      const std::filesystem::path& folder) {
  std::vector<std::u32string> lines;
  try {
    lines = nuvo.text_units(language, edition.text_file);
  } catch (const cmr::DriveFailed&) {
    // This handler must stand before the general one, which would report a failed drive as a
    // missing text.
    throw;
  } catch (const std::exception& error) {
    return {.message = "not found (" + std::string(error.what()) + ")"};
  }
  if (!are_entries(lines))
    return {.message = "entry " + std::to_string(edition.text_file) + " is not the Zibbdex text"};

  const std::string file = entries_file(lines);
  write_file(folder / ("entries_" + language + "_" + edition.key + ".txt"), file);
  return {.written = true, .message = std::to_string(std::ranges::count(file, '\n')) + " texts"};
}

} // namespace

int make_dex_entries(const std::string& dump_path, const std::string& out_folder, const cmr::Log& log) {
  Nuvo nuvo(dump_path);
  int written = 0;
  for (const std::string language : kLanguages) {
    for (const Edition& edition : kEditions) {
      const Outcome outcome = write_entries(nuvo, language, edition, out_folder);
      if (log) log(language + " " + edition.key + ": " + outcome.message);
      if (outcome.written) ++written;
    }
  }
  return written;
}

} // namespace n3ds
