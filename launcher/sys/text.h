// The launcher's log and the few texts that all its parts need.
#pragma once

#include "base/environment.h"
#include "engine/i18n/text.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace launcher {

// One line on standard error. Any thread may log.
void Log(const std::string& text);

// Returns the pieces between separators, without the spaces around them and without empty ones.
std::vector<std::string> Split(std::string_view text, char separator);

// Returns the first line of a small file, or nothing when there is no such file.
std::string FirstLine(const std::filesystem::path& file);
// Returns all lines of a small file that aren't empty, without the spaces around them.
std::vector<std::string> LinesIn(const std::filesystem::path& file);

// Makes an id fit for a file name: only letters, digits, "_" and "-" stay.
std::string SafeId(std::string id);

std::string HexId(unsigned value); // eight digits

// Tells an ending from a dot within a name, as in "Trip 24.12.".
bool HasEnding(const std::filesystem::path& file);
// Adds the ending to a name, and a number before it if there is such a file already.
std::filesystem::path FreeName(const std::filesystem::path& name, const std::string& ending);
// Adds the ending to a name that has none. The player wasn't asked about a file of the longer name, so none is
// replaced.
std::filesystem::path WithEnding(const std::filesystem::path& name, const std::string& ending);

using base::Environment;

// Translates a word of the system layer, such as the trash's name. A word that the catalogues lack stays as it is.
engine::i18n::Text SysWord(const char* word);
std::string ProgramsName();

} // namespace launcher
