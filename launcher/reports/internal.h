// What the readers and writers of problem reports and play sessions share.
#pragma once

#include "engine/i18n/i18n.h"
#include "launcher/reports/reports.h"
#include "platform/zip_store.h"

#include <optional>
#include <string_view>
#include <utility>

namespace launcher::reports {

inline constexpr std::uint64_t kLongestLog = 16 << 20;    // of the log in an export: its end
inline constexpr std::uint64_t kLongestFile = 0xFFFFFFFE; // that fits into a zip

// Many texts are made twice: for the player, and in English for the developers.
using Translate = const char* (*)(const char* text);
inline const char* InEnglish(const char* text) { return text; }

// Says what a file is. `text` makes the sentence with the translator that it gets.
void Describe(auto& file, const auto& text) {
  file.what = text(static_cast<Translate>(engine::i18n::Tr));
  file.what_english = text(InEnglish);
}

std::string SizeText(std::uint64_t bytes, Translate translate);
std::string DurationText(std::int64_t seconds, Translate translate);
const char* KindName(Report::Kind kind, Translate translate);

// Tells whether the name has a moment such as 2024-01-31_12-34-56 at `at`.
bool HasStamp(std::string_view name, std::size_t at);
inline constexpr std::size_t kStampLength = 19;
// Writes such a moment as 2024-01-31 12:34:56.
std::string MomentText(std::string_view stamp);

std::uint64_t SizeOf(const std::filesystem::path& file); // 0 when it can't be told

// Reads up to `count` bytes from `offset` on. Returns nothing when the file can't be read.
std::optional<std::string> ReadPart(const std::filesystem::path& file, std::uint64_t offset, std::uint64_t count);

// Tells whether the target would lie directly in the folder.
bool LiesIn(const std::filesystem::path& target, const std::filesystem::path& folder);

// Tells a text by its content, since older logs such as "log.txt.1" don't show it by their names.
bool IsText(std::string_view content);

// Tells whether the game program can play a whole session again from the file.
bool IsSessionRecording(const std::string& file);

// Does the same as `Scrub`, but leaves a recording fit to be played.
std::string ScrubFile(const std::string& name, const std::string& text, const Identity& identity);

// Leaves out of the files what others of them hold too. Returns the text of shortened.txt, which is empty when there
// was nothing to leave out, and adds a line to `left_out` for each file that is gone. `explanations` has one entry for
// each file. `program` is the name of the game.
std::string Shorten(std::vector<port_zip::File>& files, std::vector<std::string>& explanations,
                    std::vector<std::string>& left_out, const std::string& program);

} // namespace launcher::reports
