// The programs that make assets from other games' discs: where they are and how they are called.
#pragma once

#include "launcher/game/game_info.h"

#include <string_view>

namespace launcher::extra {

// These two ignore the case of letters. `FindSource` gives null when no source has the id.
const GameInfo::ExtraSource* FindSource(const std::vector<GameInfo::ExtraSource>& sources, std::string_view id);
bool AcceptsGameId(const GameInfo::ExtraSource& source, std::string_view game_id);

// Says where the source's converter has to be; `game_folder` holds the game program.
std::filesystem::path ConverterPath(const GameInfo::ExtraSource& source, const std::filesystem::path& game_folder);

struct ConverterFiles {
  std::string disc;                       // the other game's
  std::string game_disc;                  // this game's
  std::vector<std::filesystem::path> out; // the models' folder, and those of the products
  std::filesystem::path game_program;
  std::filesystem::path data_folder;
};
std::vector<std::string> ConverterArguments(const GameInfo::ExtraSource& source, const ConverterFiles& files);

struct GameDiscChoice {
  std::string path;
  Text refusal; // why there is no path
};
// Chooses the game disc for the converter. `edition` is the edition of `disc`; `plain_disc` is the plain game's disc,
// as last seen.
GameDiscChoice ChooseGameDisc(const GameInfo::ExtraSource& source, const std::string& disc, const std::string& edition,
                              const std::string& plain_disc, const std::function<bool(const std::string&)>& usable);

// Asks the converter for its version. Empty when it doesn't answer in time.
std::string QueryVersion(const std::filesystem::path& program, std::int32_t milliseconds,
                         const std::string& version_argument);

} // namespace launcher::extra
