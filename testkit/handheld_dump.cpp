#include "testkit/handheld_dump.h"

#include "testkit/fixtures.h"
#include "testkit/handheld/creature.h"

namespace testkit {
namespace {

constexpr std::size_t kHeaderSize = 512;

base::Bytes MakeGamePartition(const HandheldGame& game) {
  base::LittleEndianWriter header;
  header.Zeros(0x100).Text("NCCH").Zeros(0x150 - 0x104).Text(game.product_code).Zeros(0x18F - header.size());
  header.U8(game.encrypted ? 0 : 4).Zeros(0x1B0 - 0x190).U32(1).PadTo(kHeaderSize);
  return header.Add(game.file_system).Take();
}

// Makes the part of a digital copy that describes its contents.
base::Bytes MakeDescription(const DownloadDump& dump) {
  constexpr std::uint32_t kSignatureKind = 0x10004;
  constexpr std::size_t kSignatureSize = 320, kBeforeRecords = 2500;
  base::BigEndianWriter out;
  out.U32(kSignatureKind).Zeros(kSignatureSize + kBeforeRecords - out.size());
  out.Put(kSignatureSize + 0x4C, dump.title_kind);
  out.Put(kSignatureSize + 0x9E, static_cast<std::uint16_t>(dump.contents.size()));
  for (const DownloadDump::Content& content : dump.contents) {
    out.U32(0).U16(content.index).U16(content.encrypted ? 1 : 0).U64(content.size).Zeros(32);
  }
  return out.Take();
}

void AddWholeDumps(FixtureFolder& out) {
  const HandheldCreature small{.species = 9001, .segments = 20};
  HandheldGame game{.file_system = MakeHandheldFileSystem(
                        HandheldGameFiles({{0, small},
                                           {1, {.segments = 20, .damage = CreatureDamage::kCornerBeyondVertices}},
                                           {2, {.segments = 20, .damage = CreatureDamage::kTexturesCutShort}}}))};
  out.Group("Dumps of a handheld game with creatures");
  base::Bytes cartridge = MakeCartridgeDump(game), download = MakeDownloadDump({.game = game});
  out.Add("dumps/demo.3ds", "model group 0 has colour corrections; 1 and 2 are damaged", InFullLength(cartridge));
  out.Add("dumps/demo.cia", "the same as a digital copy", InFullLength(download));
  out.Add("dumps/cut.3ds", "a copy that has stopped in the models", cartridge);
  download.resize(0x2400);
  out.Add("dumps/cut.cia", "a digital copy's start alone", download);
  constexpr std::uint32_t kFirstFolder = 24, kSibling = 4;
  base::PutNumber<std::endian::little>(game.file_system, kHandheldFolderTable + kFirstFolder + kSibling, kFirstFolder);
  out.Add("dumps/loop.3ds", "a folder is its own neighbour", MakeCartridgeDump(game));

  game.file_system = MakeHandheldFileSystem(HandheldGameFiles({{10, {.species = 1, .segments = 20}},
                                                               {20, {}},
                                                               {30, {.species = 387, .segments = 20}},
                                                               {494, {.species = 494, .segments = 20}}}));
  out.Add("dumps/NUVO.3ds", "model groups 10, 20 (6,144 triangles), 30 and 494", InFullLength(MakeCartridgeDump(game)));
}

} // namespace

base::Bytes MakeCartridgeDump(const HandheldGame& game) {
  constexpr std::uint32_t kPartition = 0x1000;
  base::LittleEndianWriter out;
  out.Zeros(0x100).Text("NCSD").Zeros(0x120 - 0x104).U32(kPartition / 512).PadTo(kPartition);
  return out.Add(MakeGamePartition(game)).Take();
}

base::Bytes MakeDownloadDump(const DownloadDump& dump) {
  constexpr std::uint32_t kStart = 0x2020, kCertificates = 100, kTicket = 70, kMeta = 10;
  const base::Bytes description = MakeDescription(dump);
  base::LittleEndianWriter out;
  out.U32(kStart).U32(0).U32(kCertificates).U32(kTicket).U32(static_cast<std::uint32_t>(description.size()));
  out.U32(kMeta).U64(0).Zeros(0x2000);
  for (const DownloadDump::Content& content : dump.contents) {
    const std::size_t at = std::size_t{0x20} + content.index / 8;
    if (content.present) out.Put(at, static_cast<std::uint8_t>(out.bytes()[at] | 0x80 >> content.index % 8));
  }
  for (const std::uint32_t size : {kCertificates, kTicket}) out.PadTo(64).Zeros(size);
  out.PadTo(64).Add(description).PadTo(64);
  for (const DownloadDump::Content& content : dump.contents) {
    if (content.index == 0) return out.Add(MakeGamePartition(dump.game)).Take();
    if (content.present && content.size < 1 << 20) out.Zeros(content.size);
  }
  return out.Take();
}

DiscImage InFullLength(base::Bytes dump) {
  const std::uint64_t size = dump.size() + kModelArchiveSize;
  return {.content = std::move(dump), .size = size};
}

void AddHandheldDumps(FixtureFolder& out) {
  out.Group("Dumps of a handheld game, with one small file");
  out.Add("dumps/game.3ds", "a decrypted cartridge", MakeCartridgeDump());
  out.Add("dumps/encrypted.3ds", "an encrypted one", MakeCartridgeDump({.encrypted = true}));
  out.Add("dumps/game.cia", "a decrypted digital copy", MakeDownloadDump());
  out.Add("dumps/update.cia", "an update of the game", MakeDownloadDump({.title_kind = 0x4000E}));
  out.Add("dumps/more.cia", "extra content of the game", MakeDownloadDump({.title_kind = 0x4008C}));
  AddWholeDumps(out);
}

} // namespace testkit
