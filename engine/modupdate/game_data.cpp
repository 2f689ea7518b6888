// Recognises what must never be shared: the game's own data and what belongs to one player.
#include "base/text.h"
#include "engine/modcheck/path_parts.h"
#include "engine/modupdate/pack.h"

#include <algorithm>
#include <array>

namespace engine::modcheck {
namespace {

constexpr std::array<std::string_view, 11> kDiscExtensions = {"iso", "gcm", "ciso", "wbfs", "rvz", "wia",
                                                              "tgc", "nfs", "dol",  "fsys", "rel"};
constexpr std::array<std::string_view, 8> kSaveExtensions = {"gci", "sav", "gcs", "mcd", "mci", "gcp", "raw", "srm"};
constexpr std::array<std::string_view, 4> kLogExtensions = {"log", "dmp", "mdmp", "dff"};
constexpr std::array<std::string_view, 5> kPlayerFiles = {"mods.ini", "slots.json", "settings.ini", "mc_system_area",
                                                          "data_location.json"};
constexpr std::array<std::string_view, 2> kSoundChipDumps = {"dsp_coef.bin", "dsp_rom.bin"};
constexpr std::array<std::string_view, 11> kOwnFolders = {
    "texture_dump", "card a", "card b",     "save_backups", "saves",          "recordings",
    "reports",      "logs",   "cmr_models", "extra_assets", "dumped_textures"};
constexpr std::string_view kReportFolder = "report_";

constexpr std::string_view kArchiveMagic = "FSYS";
constexpr std::array<std::string_view, 4> kPackedDiscMagics = {"CISO", "WBFS", "RVZ\x01", "WIA\x01"};
constexpr std::size_t kDiscMagicOffset = 28;
constexpr std::string_view kDiscMagic = "\xC2\x33\x9F\x3D";
constexpr std::size_t kSaveHeaderSize = 64;
constexpr std::array<std::string_view, 6> kSaveMagics = {"GQVE01", "GQVJ01", "GQVP01", "GM4E01", "GM4J01", "GM4P01"};

bool IsOneOf(const auto& texts, std::string_view text) { return std::ranges::find(texts, text) != texts.end(); }

bool StartsWithOneOf(std::string_view text, const auto& starts) {
  return std::ranges::any_of(starts, [&](std::string_view start) { return text.starts_with(start); });
}

// Takes names like "play_20240131_183000.txt".
bool IsRecording(std::string_view file_name) {
  if (!file_name.starts_with("play_") && !file_name.starts_with("test_")) return false;
  const std::string_view date = file_name.substr(5);
  return std::min(date.find_first_not_of("0123456789"), date.size()) >= 8 && date.ends_with(".txt");
}

// Gives the first folder of the path in which the suite keeps files of its own.
std::string_view OwnFolder(std::string_view path) {
  for (const std::string_view part : Split(path.substr(0, std::min(path.rfind('/'), path.size())))) {
    if (IsOneOf(kOwnFolders, part) || part.starts_with(kReportFolder)) return part;
  }
  return {};
}

} // namespace

std::vector<Refusal> GameDataReasons(const std::string& name, base::ByteView start) {
  const std::string lower = base::AsciiLower(name);
  const std::string file = lower.substr(lower.rfind('/') + 1);
  const std::size_t dot = file.rfind('.');
  const std::string extension = dot == file.npos ? "" : file.substr(dot + 1);
  const std::string folder(lower.find('/') == lower.npos ? "" : OwnFolder(lower));
  const std::string_view bytes(reinterpret_cast<const char*>(start.data()), start.size());

  std::vector<Refusal> reasons;
  const auto refuse = [&](bool applies, const char* code, const std::string& reason) {
    if (applies) reasons.push_back({name, code, reason});
  };
  refuse(IsOneOf(kDiscExtensions, extension), "game-archive",
         "a disc image or disc-format file (." + extension +
             "): game data, never shared. Share your own changes (data/, scripts/) or single changed entries under "
             "fsys/");
  refuse(IsOneOf(kSaveExtensions, extension), "save",
         "a save file or memory card image (." + extension + "): it belongs to one player");
  refuse(IsOneOf(kLogExtensions, extension), "log",
         "a log, crash dump or capture (." + extension + "): it can hold the player's names and paths");
  refuse(IsOneOf(kPlayerFiles, file), "save",
         "one of the port's own player files (" + file + "): it belongs to one player");
  refuse(IsOneOf(kSoundChipDumps, file), "game-data", "a sound chip dump (" + file + "): it comes from a console");
  refuse(IsRecording(file), "log", "a recording of a play session: it belongs to one player");
  refuse(!folder.empty(), "game-data",
         "inside a folder (\"" + folder + "\") that holds the port's dumps, saves or generated assets");
  refuse(bytes.starts_with(kArchiveMagic), "game-archive",
         "the contents are a game archive (FSYS): game data, never shared");
  refuse(StartsWithOneOf(bytes, kPackedDiscMagics), "game-archive", "the contents are a compressed disc image");
  refuse(bytes.size() >= kDiscMagicOffset && bytes.substr(kDiscMagicOffset).starts_with(kDiscMagic), "game-archive",
         "the contents are a GameCube disc image");
  refuse(bytes.size() >= kSaveHeaderSize && StartsWithOneOf(bytes, kSaveMagics), "save",
         "the contents are a memory card save of the game");
  return reasons;
}

} // namespace engine::modcheck
