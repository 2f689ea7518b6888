#include "testkit/handheld/whole_game.h"

#include "base/text.h"
#include "testkit/fixtures.h"
#include "testkit/handheld/creature.h"
#include "testkit/handheld_dump.h"

#include <algorithm>
#include <functional>

namespace testkit {
namespace {

using Writer = base::LittleEndianWriter;

constexpr int kSpecies = 808, kMoves = 729, kAbilities = 234, kItems = 960, kWaves = 40;
constexpr int kSpeciesOfForms[] = {3, 6, 6, 382, 19, 479};
constexpr int kRegionalForm = 812;
constexpr std::size_t kFirstCry = 4368, kEnglish = 2;

Writer& Bytes(Writer& out, std::initializer_list<int> values) {
  for (const int value : values) out.U8(static_cast<std::uint8_t>(value));
  return out;
}

Writer& Halves(Writer& out, std::initializer_list<int> values) {
  for (const int value : values) out.U16(static_cast<std::uint16_t>(value));
  return out;
}

Writer& Words(Writer& out, std::initializer_list<std::size_t> values) {
  for (const std::size_t value : values) out.U32(static_cast<std::uint32_t>(value));
  return out;
}

int Pick(int index, std::initializer_list<int> values) { return values.begin()[index % std::ssize(values)]; }

base::Bytes Personal(int n) {
  const auto forms = std::ranges::count(kSpeciesOfForms, n);
  const auto first_form = std::ranges::find(kSpeciesOfForms, n) - kSpeciesOfForms;
  Writer out;
  for (const int factor : {3, 5, 7, 11, 13, 17}) Bytes(out, {30 + n * factor % 90});
  if (n == 25) out = Writer().U32(0x5A283723).U16(0x3232);
  Bytes(out, {n % 18, (n % 3 != 0 ? n * 5 : n) % 18, 45 + n % 200, 0});
  Halves(out, {n % 0x400, n % 7, n % 5, 0});
  Bytes(out, {127, 20, 70, n % 6, 1, 2, n % 232 + 1, n % 100 + 1, n * 7 % 232 + 1, 0});
  Halves(out, {forms == 0 ? 0 : kSpecies + static_cast<int>(first_form), 0, 1 + static_cast<int>(forms)});
  Halves(out, {40 + n % 300, 4 + n % 40, 10 + n});
  for (int k = 0; k < 13; ++k) Bytes(out, {n * 31 + k});
  return out.PadTo(84).Take();
}

base::Bytes LevelUp(int n) {
  Writer out;
  if (n == 25) Halves(out, {84, 1});
  for (int k = 0; k < 3 + n % 24; ++k) Halves(out, {(n * 13 + k * 29) % 728 + 1, 1 + 3 * k});
  return out.U32(0xFFFFFFFF).Take();
}

base::Bytes Evolutions(int record) {
  Writer out;
  const auto add = [&](int method, int argument, int species, int level) {
    Bytes(Halves(out, {method, argument, species}), {0, level});
  };
  if (record == 133) {
    for (int k = 0; k < 6; ++k) add(8, 80 + k, 134 + k, 0);
  } else if (record == kRegionalForm) {
    add(4, 0, 20, 20);
  } else if (record < kSpecies - 1 && record % 3 != 0) {
    add(Pick(record, {4, 1, 8, 6, 13, 30}), record % 50, record + 1, record % 4 != 0 ? 16 + record % 20 : 0);
  }
  return out.Zeros(64 - out.size()).Take();
}

base::Bytes Move(int i) {
  const int power = i % 4 == 0 ? 0 : 20 + i % 11 * 10;
  Writer out;
  Bytes(out, {i % 18, i % 14, power == 0 ? 0 : 1 + i % 2, power, i % 9 == 0 ? 101 : 100 - i % 30, 5 + i % 7 * 5});
  Bytes(out, {Pick(i, {0, 1, -1}), i % 10 == 0 ? Pick(i, {0, 0x52, 0x22}) : 0});
  Bytes(Halves(out, {Pick(i, {0, 1, 4, 8})}), {i % 5 * 10, 0, 0, 0, 0, i % 12 == 0 ? 30 : 0});
  Bytes(Halves(out, {1 + i % 300}), {i % 7 == 0 ? Pick(i, {0, -33, 50}) : 0, i % 16 == 0 ? 50 : 0, i % 13});
  if (i % 5 == 0) Bytes(out, {1 + i % 9, 0, 0, Pick(i, {1, -1}), 0, 0, Pick(i, {0, 100, 30})});
  return Halves(out.PadTo(36), {0x109 + i % 128, 0}).Take();
}

base::Bytes MovePack(const WholeGame::Members& moves) {
  Writer out, records;
  Halves(out, {0, static_cast<int>(moves.size())});
  const std::size_t first = 4 + 4 * (moves.size() + 1);
  for (const base::Bytes& move : moves) {
    Words(out, {first + records.size()});
    records.Add(move);
  }
  return Words(out, {first + records.size()}).Add(records.bytes()).Take();
}

std::u16string Wide(std::string_view text) { return {text.begin(), text.end()}; }
std::u16string Number(int number) { return Wide(std::to_string(number)); }

std::string ItemName(int item) {
  constexpr int kFirstStone = 656, kStoneOf[] = {3, 9, 65, 94};
  if (item == 534 || item == 535) return item == 534 ? "Blue Orb" : "Red Orb";
  if (item == 660 || item == 661) return HandheldSpeciesName(6) + (item == 660 ? "ite X" : "ite Y");
  if (item >= kFirstStone && item < 660) return HandheldSpeciesName(kStoneOf[item - kFirstStone]) + "ite";
  return item == 0 ? "-" : base::Fmt("Item%04d", item);
}

// Makes the texts of a language. The two Japanese ones put a kana before each line; the others but English put a letter
// behind it.
WholeGame::Members Texts(std::size_t language) {
  const auto file = [](int count, const std::function<std::u16string(int)>& line) {
    std::vector<std::u16string> lines;
    for (int i = 0; i < count; ++i) lines.push_back(line(i));
    return MakeTextFile(lines);
  };
  const auto translated = [&](int count, const std::function<std::u16string(int)>& line) {
    return file(count, [&](int i) {
      if (language == kEnglish) return line(i);
      return language < kEnglish ? u'\u30AB' + line(i) : line(i) + static_cast<char16_t>(u'a' + language);
    });
  };
  const std::u16string variable = {0x10, 2, 0x100, 0};
  WholeGame::Members files(126);
  files[40] = translated(kItems, [](int i) { return Wide(ItemName(i)); });
  files[60] = MakeLz11(translated(kSpecies, [](int i) { return Wide(HandheldSpeciesName(i)); }));
  files[101] = translated(kAbilities, [](int i) { return Wide(i == 0 ? "-" : base::Fmt("Ability%03d", i)); });
  files[102] = translated(kAbilities, [](int i) { return u"Ability text\n" + Number(i) + u"."; });
  files[117] = translated(kMoves, [&](int i) { return u"Hits \u2019" + Number(i) + variable + u" times."; });
  files[118] = translated(kMoves, [](int i) { return Wide(i == 0 ? "-" : base::Fmt("Move%04d", i)); });
  files[121] = translated(kSpecies, [](int i) { return Wide(base::Fmt("Kind%03d Vorling", i)); });
  for (const int edition : {124, 125}) {
    files[static_cast<std::size_t>(edition)] = file(kSpecies, [&](int i) -> std::u16string {
      if (i == 0 || i == 300) return u"";
      return u"Entry " + Number(i) + u" of\nedition " + Number(edition) + u"\u2026 it\u2019s";
    });
  }
  return files;
}

// Draws a "T" with an orange bar, in tiles of 8 by 8 texels in Z order.
base::Bytes Icon(int number, const char* tag) {
  constexpr int kWidth = 40, kHeight = 32, kRgba8 = 4;
  Writer texels;
  for (int i = 0; i < kWidth * kHeight; ++i) {
    const int tile = i / 64;
    const int x = tile % (kWidth / 8) * 8 + ((i & 1) | (i >> 1 & 2) | (i >> 2 & 4));
    const int y = tile / (kWidth / 8) * 8 + ((i >> 1 & 1) | (i >> 2 & 2) | (i >> 3 & 4));
    if (x >= 8 && x < 30 && y < 8) {
      Bytes(texels, {255, 0, 10 * (number % 20), 250});
    } else {
      texels.U32(x >= 12 && x < 20 && y < 28 ? 0x0050C8FF : 0);
    }
  }
  return MakeHandheldTexture(base::Fmt("zibb_icon_%03d_%s_001", number, tag), kWidth, kHeight, kRgba8, texels.bytes());
}

std::map<int, HandheldCreature> Groups(WholeGameModels models) {
  if (models == WholeGameModels::kNone) return {};
  const int segments = models == WholeGameModels::kAllLarge ? 40 : 12;
  std::map<int, HandheldCreature> groups = {{10, {.species = 1, .segments = segments}},
                                            {20, {.species = 25}},
                                            {30, {.species = 387, .segments = segments}},
                                            {31, {.species = 390, .segments = segments}},
                                            {100, {.species = 6, .form = 51, .segments = segments}},
                                            {101, {.species = 6, .form = 52, .segments = segments}}};
  const int last = models == WholeGameModels::kFew ? 495 : kSpecies - 1;
  for (int species = 494; species <= last; ++species) groups[species] = {.species = species, .segments = segments};
  return groups;
}

base::Bytes Wave(int wave) {
  constexpr std::size_t kHeader = 64, kChannelTable = 28, kChannel = 20, kAdpcm = 46;
  const std::size_t channels = 1 + static_cast<std::size_t>(wave % 2), samples = 840 + static_cast<std::size_t>(wave);
  const int frames = static_cast<int>(samples + 13) / 14;
  const auto channel_at = [&](std::size_t k) { return 4 + 8 * channels + kChannel * k; };
  Writer info, data, out;
  Words(info.Text("INFO"), {0, 2, 22050, 0, samples, 0, channels});
  Words(data.Text("DATA"), {0}).PadTo(32);
  for (std::size_t k = 0; k < channels; ++k) Words(info, {0x7100, channel_at(k)});
  for (std::size_t k = 0; k < channels; ++k) {
    const std::size_t adpcm = channel_at(channels) + kAdpcm * k - (info.size() - kChannelTable);
    Words(info, {0x1F00, data.size() - 8, 0x300, adpcm, 0});
    for (int frame = 0; frame < frames; ++frame) {
      data.U8(6);
      for (int i = 0; i < 7; ++i) Bytes(data, {wave * 17 + frame * 29 + i * 53});
    }
  }
  for (std::size_t k = 0; k < channels; ++k) Halves(info, {1024 << k, -512}).Zeros(kAdpcm - 4);
  const std::size_t data_at = kHeader + info.PadTo(32).size();
  Halves(out.Text("CWAV"), {0xFEFF, kHeader});
  Words(out, {0x2010000, data_at + data.size(), 2, 0x7000, kHeader, info.size(), 0x7001, data_at, data.size()});
  return out.PadTo(kHeader).Add(info.bytes()).Add(data.bytes()).Take();
}

void AddWholeGame(FixtureFolder& out, const std::string& folder, const WholeGame& game) {
  out.Add(folder + "NUVO.3ds", "species, forms, moves, texts, cries, icons and models", game.Dump());
  for (const auto& [name, text] : WholeGameLists()) {
    out.Add(folder + "lists/" + name, "a list for --data", std::string_view(text));
  }
}

} // namespace

base::Bytes MakeHandheldCry(int wave) {
  const base::Bytes file = Wave(wave);
  Writer out;
  Halves(out.Text("CWAR"), {0xFEFF, 64});
  Words(out, {0x1000000, 128 + file.size(), 2, 0x6800, 64, 32, 0x6801, 96, 32 + file.size()}).PadTo(64);
  Words(out.Text("INFO"), {32, 1, 0x1F00, 24, file.size()}).PadTo(32);
  return Words(out.Text("FILE"), {32 + file.size()}).PadTo(32).Add(file).Take();
}

WholeGame::WholeGame(WholeGameModels with) : models(with) {
  for (int record = 0; record < kSpecies + std::ssize(kSpeciesOfForms); ++record) {
    const int species = record < kSpecies ? record : kSpeciesOfForms[record - kSpecies];
    personal.push_back(Personal(species));
    levelup.push_back(LevelUp(species));
    evolutions.push_back(Evolutions(record));
  }
  for (int move = 0; move < kMoves; ++move) moves.push_back(Move(move));
  for (int wave = 0; wave < kWaves; ++wave) cries.push_back(MakeHandheldCry(wave));
  icons = {Icon(494, "00"), Icon(494, "f"), Icon(495, "00"), Icon(700, "00"), Icon(999, "00")};
  for (std::size_t language = 0; language < texts.size(); ++language) texts[language] = Texts(language);
}

HandheldFiles WholeGame::Files() const {
  Members sounds(kFirstCry);
  sounds.insert(sounds.end(), cries.begin(), cries.end());
  HandheldFiles files = {{"a/0/1/1", {MakeGarc({MovePack(moves)})}},
                         {"a/0/1/3", {MakeGarc(levelup)}},
                         {"a/0/1/4", {MakeGarc(evolutions)}},
                         {"a/0/1/7", {MakeGarc(personal)}},
                         {"a/0/7/3", {MakeGarc(sounds)}},
                         {"a/0/9/4", MakeModelArchive(Groups(models))},
                         {"a/2/5/7", {MakeGarc(icons)}}};
  for (std::size_t i = 0; i < texts.size(); ++i) files["a/0/3/" + std::to_string(i)] = {MakeGarc(texts[i])};
  return files;
}

DiscImage WholeGame::Dump() const {
  return InFullLength(
      MakeCartridgeDump({.product_code = product_code, .file_system = MakeHandheldFileSystem(Files())}));
}

void WholeGame::Write(const std::filesystem::path& folder) const {
  FixtureFolder out(folder);
  AddWholeGame(out, "", *this);
  if (const std::error_code error = out.Finish()) throw std::filesystem::filesystem_error("dump", folder, error);
}

void AddWholeHandheldGame(FixtureFolder& out) {
  out.Group("A handheld game for the converter, with eight model groups");
  AddWholeGame(out, "converters/", WholeGame(WholeGameModels::kFew));
}

void AddLargeHandheldGames(FixtureFolder& out) {
  out.Group("The same handheld game with models for all species from 494 to 807");
  out.Add("converters/NUVO_all.3ds", "small ones", WholeGame(WholeGameModels::kAllSmall).Dump());
  out.Add("converters/NUVO_large.3ds", "of 6,144 triangles", WholeGame(WholeGameModels::kAllLarge).Dump());
}

} // namespace testkit
