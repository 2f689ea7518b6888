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

// The pieces between separators, without the spaces around them. Empty ones are left out.
std::vector<std::string> Split(std::string_view text, char separator);

// Of a small file, without what ends it. Empty when there is none.
std::string FirstLine(const std::filesystem::path& file);
// Likewise all that aren't empty, without the spaces around them.
std::vector<std::string> LinesIn(const std::filesystem::path& file);

// An id as part of a file name: letters, digits, "_" and "-" stay.
std::string SafeId(std::string id);

std::string HexId(unsigned value); // eight digits

using base::Environment;

// The system layer's words for its places; those that the catalogues don't know stay as they are.
engine::i18n::Text SysWord(const char* word);
std::string ProgramsName();

} // namespace launcher
