#include "games/zorv/launcher/pack_match.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/hash.h"
#include "base/text.h"
#include "launcher/extra/json_file.h"

#include <algorithm>
#include <charconv>

namespace zorv::packmatch {
namespace {

namespace fs = std::filesystem;

constexpr std::uint64_t kLongestFile = 64 << 20;
constexpr std::string_view kSoundRow = "row snd_file ";
constexpr std::string_view kWave = "wave ";
constexpr std::uint32_t kFirstAddedRow = 516; // the first row behind the game's own sound files
constexpr std::uint32_t kReservedRows = 106;  // unless the pack says otherwise

std::string ReadTables(const fs::path& pack_folder) {
  std::error_code error;
  return base::ReadTextFile(pack_folder / "tables.txt", kLongestFile, error).value_or("");
}

bool HoldsGen4(const fs::path& pack_folder) {
  std::error_code error;
  return fs::exists(pack_folder / "gen4.json", error);
}

// How many sound rows the pack's own Gen 4 pack had; negative when the pack doesn't go by that.
std::int64_t Gen4RowsOf(const Gen57Pack& pack) { return std::int64_t{pack.first_sound_row} - kFirstAddedRow; }

// A pack with cries of its own goes on from the list of archives of its Gen 4 pack, any other from that one's sound
// rows. A pack that doesn't say what it was made with fits any.
bool IsMadeWith(const Gen57Pack& pack, const Gen4Pack& gen4) {
  if (!pack.own_cries) return Gen4RowsOf(pack) < 0 || gen4.sound_rows == Gen4RowsOf(pack);
  return pack.gen4_toc.empty() || gen4.toc_hash.empty() || gen4.toc_hash == pack.gen4_toc;
}

// Ask this only of a pack with cries of its own, which begin behind the room left for the Gen 4 pack.
bool HasRoomFor(const Gen57Pack& pack, const Gen4Pack& gen4) {
  const std::int64_t room = pack.cry_rows_reserved != 0 ? pack.cry_rows_reserved : kReservedRows;
  return std::max(gen4.sound_rows, gen4.waves) <= room;
}

} // namespace

std::string Fnv64Hex(base::ByteView bytes) {
  return base::Fmt("%016llx", static_cast<unsigned long long>(base::Fnv1a(base::kFnvStandardStart, bytes)));
}

Gen4Pack ReadGen4(const fs::path& pack_folder) {
  Gen4Pack pack{.present = HoldsGen4(pack_folder), .pack_folder = pack_folder};
  if (!pack.present) return pack;
  const std::string tables = ReadTables(pack_folder);
  for (std::string_view rest = tables; !rest.empty();) {
    pack.sound_rows += rest.starts_with(kSoundRow);
    pack.waves += rest.starts_with(kWave);
    rest.remove_prefix(std::min(rest.find('\n'), rest.size() - 1) + 1);
  }
  // The pack spells the name as its disc does.
  for (const fs::directory_entry& file : base::ListFolder(pack_folder / "files")) {
    if (!base::SameIgnoringCase(file.path().filename().native(), "Jnfsys.toc")) continue;
    std::error_code error;
    if (const auto archives = base::ReadFile(file, kLongestFile, error)) pack.toc_hash = Fnv64Hex(*archives);
  }
  return pack;
}

Gen57Pack ReadGen57(const fs::path& pack_folder) {
  const engine::json::Value description = launcher::ReadJsonFile(pack_folder / "gen57.json");
  if (description.kind != engine::json::Value::Object) return {};
  Gen57Pack pack{.present = true,
                 .own_cries = TextIn(description, "cry_archive") == "own",
                 .cry_rows_reserved =
                     static_cast<std::uint32_t>(launcher::CountIn(description, "cry_rows_reserved", 0)),
                 .gen4_toc = TextIn(description, "gen4_toc")};
  const std::string tables = ReadTables(pack_folder);
  if (const std::size_t row = tables.find(kSoundRow); row != tables.npos) {
    std::from_chars(tables.data() + row + kSoundRow.size(), tables.data() + tables.size(), pack.first_sound_row);
  }
  return pack;
}

fs::path Gen4Folder(const fs::path& extra_assets, bool match) {
  const fs::path disc = extra_assets / "cmr_gen4", handheld = extra_assets / "nuvo_gen4";
  const fs::path& usual = HoldsGen4(disc) || !HoldsGen4(handheld) ? disc : handheld;
  if (!match) return usual;
  const Gen57Pack pack = ReadGen57(extra_assets / "nuvo_gen57");
  if (!pack.present) return usual;
  for (const fs::path& folder : {disc, handheld}) {
    const Gen4Pack gen4 = ReadGen4(folder);
    if (gen4.present && IsMadeWith(pack, gen4)) return folder;
  }
  return usual;
}

Match CheckGen57(const fs::path& extra_assets) {
  const Gen57Pack pack = ReadGen57(extra_assets / "nuvo_gen57");
  const Gen4Pack gen4 = ReadGen4(Gen4Folder(extra_assets, true));
  if (!pack.present || !gen4.present) return Match::kFits;
  if (!IsMadeWith(pack, gen4)) return pack.own_cries ? Match::kGen4Changed : Match::kGen4Gone;
  if (pack.own_cries && !HasRoomFor(pack, gen4)) return Match::kTooManySoundRows;
  return Gen4Folder(extra_assets, false) == gen4.pack_folder ? Match::kFits : Match::kFitsOther;
}

} // namespace zorv::packmatch
