// Times the mod loader on a folder of many small mods, and measures the memory that it takes on a large disc.
#include "engine/formats/fsys_write.h"
#include "engine/mods/load.h"
#include "games/zorv/content/load_options.h"
#include "games/zorv/data/catalog.h"
#include "platform/disc/disc.h"
#include "testkit/bench.h"
#include "testkit/game_disc.h"
#include "testkit/noise.h"
#include "testkit/scratch.h"
#include "testkit/sound.h"

namespace {

using engine::mods::LoadOptions;
using engine::mods::LoadResult;

constexpr int kMods = 200;

// Writes many mods, each of which changes a table, an archive entry and a file of its own.
void WriteMods(const testkit::ScratchFolder& home) {
  std::string list = "[default]\n";
  for (int i = 0; i < kMods; ++i) {
    const std::string id = "mod-" + std::to_string(i);
    const std::string folder = "mods/" + id + "/";
    home.Write(folder + "mod.json", R"({"id": ")" + id + R"(", "game": "zorv"})");
    home.Write(folder + "data/a.json", R"({"moves": {"#)" + std::to_string(i) + R"(": {"pp": 9}}})");
    home.Write(folder + "fsys/common.fsys/#3.bin", id);
    home.Write(folder + "files/" + id + ".bin", id);
    list += id + " = on\n";
  }
  home.Write("mods.ini", list);
}

// Measures the memory for a large disc: the row job looks into every archive, and they hold hundreds of megabytes.
double MegabytesForALargeDisc(LoadOptions options) {
  constexpr int kArchives = 200;
  const base::Bytes archive = engine::formats::MakeFsys(
      1, std::vector<engine::formats::FsysMember>{{.name = "a", .stored = testkit::Noise(4 << 20)}});
  options.disc.read = [&archive, small = options.disc.read](const std::string& path, base::Bytes& out) {
    if (!path.starts_with("room_")) return small(path, out);
    out = archive;
    return true;
  };
  for (int i = 0; i < kArchives; ++i) options.disc.files.push_back("room_" + std::to_string(i) + ".fsys");
  options.build_rows = [](engine::mods::RowsJob& job) {
    base::Bytes entry;
    for (const std::string& file : job.disc_files) {
      if (file.starts_with("room_") && !job.read_entry(file, "a", entry)) std::abort();
    }
  };
  const testkit::ScratchFolder home;
  home.Write("mods/a/mod.json", std::string(R"({"id": "a", "game": "zorv"})"));
  home.Write("mods/a/objects/room.json", std::string("{}"));
  home.Write("mods.ini", std::string("[default]\na = on\n"));
  options.mods_folder = home / "mods";
  options.list_file = home / "mods.ini";
  const double before = testkit::PeakMegabytes();
  Load(options);
  return testkit::PeakMegabytes() - before;
}

// Measures how much longer the second load takes once one of the mods brings songs. The first load has encoded them.
double TimesLongerWithMusic(const testkit::ScratchFolder& home) {
  constexpr int kSongs = 20;
  constexpr std::size_t kSize = 4 << 20; // the size of three minutes in an Ogg file
  LoadOptions options = zorv::content::GameLoadOptions();
  options.mods_folder = home / "mods";
  options.list_file = home / "mods.ini";
  options.cache_folder = [&] { return home / "cache"; };
  const double without = testkit::BestSeconds([&] { Load(options); });

  std::string songs;
  for (int i = 0; i < kSongs; ++i) {
    const std::string name = std::to_string(i);
    songs += (i == 0 ? "" : ", ") + (R"({"name": ")" + name + R"(", "file": ")" + name + ".wav\"}");
    home.Write("mods/mod-0/sounds/" + name + ".wav",
               testkit::WavFile{.channels = 2, .rate = 44100, .data = testkit::Noise(kSize, i)}.Make());
  }
  home.Write("mods/mod-0/sounds/songs.json", "{\"songs\": [" + songs + "]}");
  if (Load(options).replacements.size() < kSongs) std::abort();
  return testkit::BestSeconds([&] { Load(options); }) / without;
}

} // namespace

int main() {
  const testkit::ScratchFolder home;
  WriteMods(home);
  if (MakeDiscImage(testkit::GameDisc()).Write(home / "game.iso")) return 1;
  if (!PortDisc_Open((home / "game.iso").c_str(), nullptr, 0)) return 1;
  LoadOptions options;
  options.mods_folder = home / "mods";
  options.list_file = home / "mods.ini";
  options.disc = engine::mods::OpenDiscView();
  options.build_catalog = zorv::data::BuildDataCatalog;
  const double seconds = testkit::BestSeconds([&] {
    if (Load(options).active.size() != kMods) std::abort();
  });
  testkit::ExpectAtMost("loading 200 small mods (ms)", seconds * 1000, 300);
  testkit::ExpectAtMost("memory on an 800 MB disc (MB)", MegabytesForALargeDisc(options), 150);
  testkit::ExpectAtMost("second load with 20 songs / without", TimesLongerWithMusic(home), 2);
  PortDisc_Close();
}
