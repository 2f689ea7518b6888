#include "testkit/game_files.h"

#include "engine/formats/fsys_write.h"
#include "games/zorv/data/dol_tables.h"
#include "testkit/game_data.h"
#include "testkit/game_rules.h"
#include "testkit/landscape.h"
#include "testkit/noise.h"
#include "testkit/picture.h"
#include "testkit/script.h"
#include "testkit/sound.h"

#include <algorithm>

namespace testkit {
namespace {

using engine::formats::FsysMember;
using engine::formats::MakeFsys;
using engine::formats::Packed;

// Types of archive members.
constexpr std::uint32_t kData = 1;
constexpr std::uint32_t kMessages = 5;
constexpr std::uint32_t kScript = 7;
constexpr std::uint32_t kTexture = 9;

constexpr Colour kRed = {200, 40, 40, 255};
constexpr Colour kBlue = {40, 80, 200, 255};
constexpr Colour kGreen = {40, 160, 80, 255};
constexpr Colour kViolet = {120, 60, 160, 255};

struct Texture {
  const char* archive;
  const char* name;
  int width;
  int height;
  Colour colour; // the colour of a face; without one it is a landscape
  TextureFormat format;
  bool behind_table = false; // the member begins with a table that says where the texture lies
};
constexpr Texture kTextures[] = {
    {"staffroll.fsys", "staffroll_logo", 640, 480, kRed, TextureFormat::kCompressed},
    {"zibb_face.fsys", "face249dark", 64, 96, kViolet, TextureFormat::kPalette256},
    {"zibb_face.fsys", "face133", 42, 84, kBlue, TextureFormat::kPalette256},
    {"zibb_face.fsys", "face196", 64, 96, kGreen, TextureFormat::kRgba8},
    {"zibb_face.fsys", "face197", 64, 96, kRed, TextureFormat::kPalette16},
    {"zibb_dance.fsys", "darkaerolith", 128, 128, kViolet, TextureFormat::kRgba8, true},
    {"zibb_dance.fsys", "tamseli", 128, 128, kGreen, TextureFormat::kCompressed, true},
    {"zibb_body.fsys", "body249", 96, 128, kBlue, TextureFormat::kRgb5a3},
    {"chara_small.fsys", "charaface_small_l_kestel_0101", 64, 64, kRed, TextureFormat::kPalette256},
    {"world_map.fsys", "menu_039", 512, 384, {}, TextureFormat::kRgb565},
    {"title.fsys", "menu_042", 256, 192, {}, TextureFormat::kIntensity},
};

FsysMember TextureMember(const Texture& texture, std::uint32_t index) {
  constexpr std::uint32_t kTableSize = 32;
  base::BigEndianWriter content;
  if (texture.behind_table) content.Zeros(12).U32(kTableSize).Zeros(kTableSize - 16);
  const Picture picture = texture.colour == Colour{} ? Draw(texture.width, texture.height, kDusk)
                                                     : DrawFace(texture.width, texture.height, texture.colour);
  content.Add(MakeTexture(picture, texture.format));
  return Packed({.id = (index + 1) << 16, .type = kTexture, .name = texture.name, .stored = content.Take()});
}

void Replace(base::Bytes& content, std::size_t offset, const base::Bytes& part) {
  std::copy(part.begin(), part.end(), content.begin() + static_cast<std::ptrdiff_t>(offset));
}

// The content of a table: the banner and the icon of the game's saves, and noise of its own for every other table.
base::Bytes TableContent(const zorv::data::DolTable& table) {
  const std::string_view name = table.name;
  if (name == "_memcardBannerImage") return Rgb5a3Pixels(DrawFace(96, 32, kRed));
  base::Bytes content = Noise(table.size, table.address);
  if (name == "_memcardIconImage") {
    const PalettePixels icon = MakePalettePixels(DrawFace(32, 32, kRed));
    Replace(content, 1024, icon.indices);
    Replace(content, 8192, icon.palette);
  }
  return content;
}

DolSection ModelTable() {
  constexpr std::uint32_t kRowSize = 8;
  DolSection table = {0x8040D0A8, base::Bytes(base::RoundUp(kModelRows * kRowSize, 32))};
  for (const int row : {1, 18, 25}) {
    base::PutNumber<std::endian::big>(table.content, static_cast<std::uint32_t>(row) * kRowSize, ModelArchiveId(row));
  }
  return table;
}

} // namespace

base::Bytes MainProgram() {
  Dol dol = SmallDol();
  dol.data = {{0x802F4D00, base::Bytes(0x116200)}, {0x804E7F80, base::Bytes(0x40)}, ModelTable()};
  dol.bss_address = 0x8040AF00; // the BSS reaches behind the second section
  dol.bss_size = 0xDF740;
  for (const zorv::data::DolTable& table : zorv::data::DolTables()) {
    DolSection& section = table.address < dol.data[1].address ? dol.data[0] : dol.data[1];
    Replace(section.content, table.address - section.address, TableContent(table));
  }
  for (const zorv::data::DiscTable& table : zorv::data::DiscTables()) {
    if (table.archives.empty()) Replace(dol.data[0].content, table.address - dol.data[0].address, RowsOf(table));
  }
  return MakeDol(dol);
}

base::Bytes OtherMainProgram(char edition) {
  base::Bytes program = MainProgram();
  program[kDolHeaderSize + 7] = static_cast<std::uint8_t>(edition);
  return program;
}

base::Bytes CommonArchive(const CommonModule& module, const base::Bytes& texts) {
  std::vector<FsysMember> members = {
      Packed({.id = 0x00010000, .type = kData, .name = "common_rel", .stored = module.Make()}),
      {.id = 0x00020E00, .type = kScript, .name = "common", .stored = MakeScript(SmallScript())},
      {.id = 0x00030000, .type = kData, .name = "twin", .stored = Noise(100, 1)},
      {.id = 0x00040000, .type = kData, .name = "twin", .full_name = "twin_two.bin", .stored = Noise(200, 2)},
      {.id = 0x00050000, .type = kData, .name = "empty"},
      Packed({.id = 0x00060000, .type = kMessages, .name = "messages", .stored = texts}),
  };
  const SoundBank full = SmallSoundBank();
  const base::Bytes nothing = base::BigEndianWriter().U32(0xFFFFFFFF).Take();
  const auto add = [&](const std::string& name, const base::Bytes& content) {
    const auto id = static_cast<std::uint32_t>(members.size() + 1) << 16;
    members.push_back({.id = id, .type = kData, .name = name, .stored = content});
  };
  for (const std::string bank : {"snd_se", "snd_se_battle", "snd_music_atmos"}) {
    const bool is_menu = bank == "snd_se";
    add(bank + "_proj", is_menu ? full.project : nothing);
    add(bank + "_pool", is_menu ? full.pool : nothing);
    add(bank + "_sdir", bank == "snd_music_atmos" ? nothing : full.directory);
  }
  return MakeFsys(1, members);
}

std::vector<DiscFile> SoundFiles() {
  constexpr std::uint32_t kStreamHeader = 20, kStreamData = 21;
  const std::vector<FsysMember> cries = {
      Packed({.id = 0x00012800, .type = kStreamHeader, .name = "cry1h", .stored = Noise(192, 21)}),
      Packed({.id = 0x00022A00, .type = kStreamData, .name = "cry1b", .stored = Noise(500, 22)}),
  };
  const base::Bytes samples = SmallSoundBank().samples;
  return {
      {"Sound/SND_SE.samp", samples},
      {"Sound/SND_SE_BATTLE.samp", samples},
      {"Sound/SND_MUSIC_ATMOS.samp"},
      {"stm_se_nakigoe_archive.fsys", MakeFsys(150, cries)},
  };
}

base::Bytes Banner() {
  base::BigEndianWriter banner;
  banner.Text("BNR1").Zeros(28).Add(Rgb5a3Pixels(DrawFace(96, 32, kRed)));
  const auto text = [&](std::string_view content, std::size_t size) {
    banner.Text(content).Zeros(size - content.size());
  };
  text("Made-up Disc", 32);
  text("Nobody", 32);
  text("Made-up Test Disc", 64);
  text("Nobody at all", 64);
  text("Made to try the suite.", 128);
  return banner.Take();
}

std::vector<DiscFile> PictureArchives(const std::map<std::string, FsysMember>& more) {
  std::vector<DiscFile> archives;
  std::vector<FsysMember> members;
  for (std::size_t i = 0; i < std::size(kTextures); ++i) {
    members.push_back(TextureMember(kTextures[i], static_cast<std::uint32_t>(members.size())));
    const std::string_view archive = kTextures[i].archive;
    if (i + 1 < std::size(kTextures) && kTextures[i + 1].archive == archive) continue;
    if (const auto last = more.find(kTextures[i].archive); last != more.end()) members.push_back(last->second);
    archives.push_back({std::string(archive), MakeFsys(static_cast<std::uint32_t>(100 + archives.size()), members)});
    members.clear();
  }
  return archives;
}

} // namespace testkit
