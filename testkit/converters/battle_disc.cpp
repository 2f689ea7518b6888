// Makes the battle game's disc.
#include "base/text.h"
#include "engine/formats/fsys_write.h"
#include "testkit/converters/discs.h"
#include "testkit/converters/internal.h"

#include <algorithm>

namespace testkit {
namespace {

using namespace converters;
using engine::formats::FsysMember;
using engine::formats::MakeFsys;
using Writer = base::BigEndianWriter;
using Values = std::initializer_list<int>;

// Pictures and cries are made for species 387 to 493 only, while the tables have rows from 0.
constexpr int kFirstGen4 = 387, kSpecies = 493, kMoves = 467, kItems = 599, kMachines = 100;

// Keeps the low byte, which the rows rely on: n * 37 for species 493 is 18241 and is stored as 65.
void Put8(Writer& out, Values values) {
  for (const int value : values) out.U8(static_cast<std::uint8_t>(value));
}

void Put16(Writer& out, Values values) {
  for (const int value : values) out.U16(static_cast<std::uint16_t>(value));
}

// Makes a table of the rows 0 to `last` behind a blank header. Bytes that `put_row` leaves out are zero.
base::Bytes Table(int last, std::size_t row_size, void (*put_row)(Writer&, int), std::size_t header = 48) {
  Writer out;
  out.Zeros(header);
  for (int row = 0; row <= last; ++row) {
    // The end is fixed before the row is written, and the rest is filled up to it. A row function
    // mustn't write more than row_size, as the unsigned difference would wrap. PutPersonal writes
    // 50 of its 52 bytes.
    const std::size_t end = out.size() + row_size;
    put_row(out, row);
    out.Zeros(end - out.size());
  }
  return out.Take();
}

void PutPersonal(Writer& out, int n) {
  if (n == 0) return;
  std::uint32_t machines[4] = {};
  // One bit for each machine, 32 to a word: machine 40 is bit 8 of word 1. A species gets about
  // every third machine; species 1 has 1, 4, 7 and so on, counted from 0.
  for (int j = 0; j < kMachines; ++j) machines[j / 32] |= std::uint32_t{(n * 7 + j * 5) % 3 == 0} << j % 32;
  for (const std::uint32_t word : machines) out.U32(word);
  Put16(out, {n % 40, 0, 10, 100, 0, 0, 0});
  // Each value lies from 40 to 99, since the remainder is taken before 40 is added.
  for (const int step : {1, 3, 5, 7, 11, 13}) Put8(out, {40 + n * step % 60});
  Put8(out, {n % 17, n / 17 % 17, 45, 60 + n % 150, n * 37, n * 16, 127, 20, 70, n % 6, 0, 0, 1 + n % 123, 1 + n % 76});
}

void PutEvolutions(Writer& out, int n) {
  // Rows 100 and 101 aren't multiples of 3, so a row has one entry at most. They lead from older
  // species to 390 and 391. The last multiple is 492, so no entry points beyond species 493.
  if (n % 3 == 0 && n > 0) Put16(out, {4, 20, n + 1});
  if (n == 100) Put16(out, {7, 80, 390});
  if (n == 101) Put16(out, {4, 30, 391});
}

void PutLearnset(Writer& out, int n) {
  // Twelve entries of four bytes, with second values of 1, 6, 11 and so on up to 56. The moves are
  // 13 apart and 11 * 13 is less than 467, so none comes twice in a row.
  for (int k = 0; k < 12 && n > 0; ++k) {
    Put16(out, {1 + (n * 7 + 13 * k) % kMoves});
    Put8(out, {1 + 5 * k, 0});
  }
  // Follows the last entry; in row 0 it is all there is.
  out.U32(0xD0);
}

void PutMove(Writer& out, int move) {
  // Moves below 412 share the numbers 0 to 299, whereas those from 412 on have one each, 1412 to
  // 1467.
  Put16(out, {move < 412 ? move % 300 : move + 1000});
  out.Zeros(12);
  Put8(out, {move % 3, 40 + move % 80, move % 17, 100, 20, 10, 0, move % 64});
}

// Writes a machine's move. Only the first of the 42 machines that the game has no numbers for teaches a move that one
// of the game's own machines does.
void PutMachine(Writer& out, int machine) {
  constexpr int kHiddenMoves[] = {15, 18, 57, 69, 126, 147, 249, 291};
  const int later = machine - 50;
  // Machines 0 to 49 teach the moves 1, 4, 7 up to 148. Machine 51 teaches 356, machine 53 teaches
  // 203 because 3 divides its 3, and machines 92 to 99 take the eight hidden moves in order.
  Put16(out, {later < 0     ? 1 + machine * 3
              : later == 0  ? 2
              : later >= 42 ? kHiddenMoves[later - 42]
              : later % 3   ? 355 + later
                            : 200 + later});
}

// Writes the row that gives a species the picture of the same number.
void PutPictureRow(Writer& out, int n) { Put16(out, {0, n, n}); }
void PutPictureIds(Writer& out, int n) { Put16(out, {n, 0, n}); }

base::Bytes Messages() {
  std::vector<std::string> texts(2600);
  const auto name = [&texts](int before_first, int count, const char* word) {
    for (int n = 1; n <= count; ++n) texts[static_cast<std::size_t>(before_first + n)] = base::Fmt("%s%04d", word, n);
  };
  // The names fill the places 10 to 502, 506 to 972 and 1991 to 2589. They don't overlap and stay
  // below 2600; the other texts are empty.
  name(9, kSpecies, "MON");
  name(505, kMoves, "Move");
  name(1990, kItems, "Item");

  Writer out;
  // Sixteen bytes of header and one word for each text, which the loop fills in. The first text so
  // starts at 16 + 4 * 2600 = 10416.
  out.Text("MESG").U32(static_cast<std::uint32_t>(texts.size())).Zeros(8 + 4 * texts.size());
  for (std::size_t i = 0; i < texts.size(); ++i) {
    // The offset counts from the start of the file and is known only now, just before the text is
    // added. An empty text still gets one and ends at once.
    out.Put(16 + 4 * i, static_cast<std::uint32_t>(out.size()));
    for (const char letter : texts[i]) Put16(out, {letter});
    out.U16(0);
  }
  return out.Take();
}

// Draws a coloured disc in each square of that side.
base::Bytes Discs(int species, int side, int columns) {
  // Two rows of squares. With a side of 48 a disc has a radius of 21; outside it the colour is 0,
  // inside it is 1 to 200 and shifts with the species, so pictures of neighbours differ.
  return PalettePicture(side * columns, side * 2, [=](int x, int y) {
    const int across = x % side - side / 2, down = y % side - side / 2, radius = side / 2 - 3;
    return across * across + down * down > radius * radius ? 0 : 1 + (x + y + species) % 200;
  });
}

base::Bytes PictureArchive(std::uint32_t id, base::Bytes (*picture_of)(int species)) {
  std::vector<FsysMember> members;
  for (int n = kFirstGen4; n <= kSpecies; ++n) {
    // The species is the upper half of the id, and the lower half is the same for all pictures.
    members.push_back({.id = static_cast<std::uint32_t>(n) << 16 | kPictureId,
                       .type = kPictureKind,
                       .name = "p" + std::to_string(n),
                       .stored = picture_of(n)});
  }
  return MakeFsys(id, members);
}

// A sound stream of 32000 Hz whose coefficients are all 0, so that each sample is its code, scaled.
base::Bytes Cry(int species) {
  constexpr std::uint32_t kHead = 0x40, kInfo = 0x18, kChannelTable = 0x50, kChannel = 0x68, kCoefficients = 0x70;
  constexpr std::uint32_t kData = 0x100, kBlockFrames = 1024, kReference = 1 << 24;
  const auto n = static_cast<std::uint32_t>(species);
  // A frame holds 14 samples, and a started frame counts. Species 387 has 16000 samples, so 1143
  // frames in two blocks, the last with 119. Species 400 has a far longer cry, with ten blocks.
  const std::uint32_t samples = n == 400 ? 130000 : 16000 + 100 * (n % 9), frames = (samples + 13) / 14;
  const std::uint32_t blocks = (frames + kBlockFrames - 1) / kBlockFrames;
  // Species whose number divides by 4 have one channel and the others two, so both layouts occur.
  const std::uint8_t channels = n % 4 == 0 ? 1 : 2;

  Writer out;
  // The offset mustn't lie behind what is already written, because the difference is unsigned.
  const auto zeros_up_to = [&out](std::size_t offset) -> Writer& { return out.Zeros(offset - out.size()); };
  out.Text("RSTM").U16(0xFEFF).U16(0x100).Zeros(8).U32(kHead).Zeros(12).U32(kData);
  zeros_up_to(kHead).Text("HEAD").U32(kData - kHead);
  const std::size_t start = out.size(); // the offsets in the head count from here
  // These words take 24 bytes, which is kInfo, so the stream's description follows without
  // padding.
  out.U32(kReference).U32(kInfo).Zeros(8).U32(kReference).U32(kChannelTable);
  out.U8(2).U8(0).U8(channels).U8(0).U16(32000).Zeros(6).U32(samples).U32(kData + 32);
  // Sizes are 8 bytes and 14 samples a frame. The last block's size is given apart, as it is
  // usually shorter: 119 frames are 952 bytes.
  out.U32(blocks).U32(kBlockFrames * 8).U32(kBlockFrames * 14).U32((frames - (blocks - 1) * kBlockFrames) * 8);
  zeros_up_to(start + kChannelTable).U8(channels).Zeros(3);
  // Both channels point to the same record, and so share their coefficients.
  for (int channel = 0; channel < channels; ++channel) out.U32(kReference).U32(kChannel);
  zeros_up_to(start + kChannel).U32(kReference).U32(kCoefficients);
  zeros_up_to(kData).Text("DATA").Zeros(28);

  // Channels take turns by block: the whole block of the first, then that of the second.
  for (std::uint32_t first = 0; first < frames; first += kBlockFrames) {
    for (std::uint32_t channel = 0; channel < channels; ++channel) {
      for (std::uint32_t frame = first; frame < std::min(frames, first + kBlockFrames); ++frame) {
        // The top byte is the scale, 8 to 10, and the code byte fills the other seven, two samples
        // in each. Species 387 starts with 0x08 and seven times 0x47. The mask keeps the product
        // within 56 bits, clear of the scale.
        const std::uint64_t scale = 8 + frame / 40 % 3, codes = (0x17 + (n + frame / 25) * 16 + channel * 3) & 0xFF;
        out.U64(scale << 56 | codes * 0x01010101010101);
      }
      // Fills up a short last block: 952 bytes become 960.
      out.PadTo(32);
    }
  }
  // The size can be written only when all blocks are there.
  out.Put(kData + 4, static_cast<std::uint32_t>(out.size() - kData));
  return out.Take();
}

} // namespace

std::vector<DiscFile> BattleTables() {
  std::vector<FsysMember> tables;
  // The table's place is also the upper half of its id, so the unused places are kept as empty
  // members.
  for (std::uint32_t i = 0; i < 33; ++i) tables.push_back({.id = i << 16, .name = "t" + std::to_string(i)});
  tables[0].stored = Table(kSpecies, 16, PutPictureIds);
  tables[8].stored = Table(kSpecies, 52, PutPersonal);
  tables[9].stored = Table(kSpecies, 42, PutEvolutions);
  tables[21].stored = Table(kSpecies, 12, PutPictureRow);
  tables[29].stored = Table(kMachines - 1, 4, PutMachine);
  // The moves have a header of 64 bytes instead of the usual 48.
  tables[30].stored = Table(kMoves, 24, PutMove, 64);
  tables[32].stored = Table(kSpecies, 80, PutLearnset);
  // The blank member stands first, so that the messages come second, with the id to match.
  const FsysMember texts[] = {{.name = "blank"}, {.id = 1 << 16, .name = "mes_common", .stored = Messages()}};
  return {{"common.fsys", MakeFsys(1217, tables)}, {"mes_common.fsys", MakeFsys(1218, texts)}};
}

Disc BattleDisc(const std::vector<DiscModel>& models) {
  Disc disc{.game_id = "RWNE01", .title = "Made-up Battle Disc", .files = BattleTables(), .gaps_between_files = false};
  // Odd species get two columns of discs and even ones a single column, so pictures are 96 or 48
  // wide.
  disc.files.push_back({"menu_face.fsys", PictureArchive(1219, [](int n) { return Discs(n, 48, 1 + n % 2); })});
  disc.files.push_back({"menu_vorling.fsys", PictureArchive(1220, [](int n) { return Discs(n, 54, 1); })});
  for (const DiscModel& model : models) {
    // A model without a battle form gets no archive here.
    if (model.battle) disc.files.push_back(ModelArchive(model.number, "model", model.battle->Make()));
  }
  for (int n = kFirstGen4; n <= kSpecies; ++n) disc.files.push_back({base::Fmt("sound/sound/s%03d.brstm", n), Cry(n)});
  return disc;
}

} // namespace testkit
