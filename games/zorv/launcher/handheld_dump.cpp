#include "games/zorv/launcher/handheld_dump.h"

#include "base/bytes.h"
#include "base/folders.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <fstream>
#include <optional>

namespace zorv {
namespace {

using base::Bytes;
using LittleEndian = base::LittleEndian;
using BigEndian = base::BigEndian;

constexpr char kFolder[] =
    "That is a folder. The converter needs the game as one file (.3ds, .cci or .cia); an unpacked folder can't be used "
    "yet.";
constexpr char kNotOpened[] = "That file can't be opened.";
constexpr char kNoDump[] =
    "That is not a 3DS game file (.3ds, .cci or .cia). An .nds / .gba file or a disc image can't be used here.";
constexpr char kCutShort[] = "That dump looks cut short or damaged: the game's data is not where the header says.";
constexpr char kEmpty[] = "That dump has no game in it (its first partition is empty).";
constexpr char kNoCode[] = "That dump has no readable game code.";
constexpr char kEncryptedCartridge[] =
    "That dump is encrypted. The converter only reads decrypted dumps and does not decrypt anything itself: use a "
    "decrypted copy of your own cartridge.";
constexpr char kEncryptedDownload[] = "That .cia is encrypted. The converter only reads decrypted copies and does not "
                                      "decrypt anything itself: export the "
                                      "game again as a decrypted .cia with your own dumping tool.";
constexpr char kUpdate[] =
    "That .cia is the game's update, not the game itself. Choose the game's own .cia (or .3ds / .cci) file.";
constexpr char kExtraContent[] =
    "That .cia is the game's extra content (DLC), not the game itself. Choose the game's own .cia (or .3ds / .cci) "
    "file.";
constexpr char kNoGame[] = "That .cia is not a game (it is an app, a system file or something else).";

// Why a dump can't be used, in English.
using Refusal = const char*;

constexpr std::size_t kHeaderSize = 512;
constexpr std::size_t kCodeLength = 9; // without the letter of the region

class DumpFile {
public:
  explicit DumpFile(const std::string& path) {
    if (!base::IsFile(path)) return;
    in_.open(path, std::ios::binary | std::ios::ate);
    if (in_) size_ = static_cast<std::uint64_t>(in_.tellg());
  }

  bool is_open() const { return in_.is_open(); }
  std::uint64_t size() const { return size_; }

  // Fewer bytes where the file ends.
  Bytes Read(std::uint64_t offset, std::size_t length) {
    if (offset >= size_) return {};
    Bytes bytes(static_cast<std::size_t>(std::min<std::uint64_t>(length, size_ - offset)));
    in_.clear();
    in_.seekg(static_cast<std::streamoff>(offset));
    in_.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    bytes.resize(static_cast<std::size_t>(in_.gcount()));
    return bytes;
  }

private:
  std::ifstream in_;
  std::uint64_t size_ = 0;
};

// The game partition, which both kinds of dump hold.
Refusal ReadProductCode(DumpFile& dump, std::uint64_t offset, Refusal encrypted, std::string& code) {
  constexpr std::uint8_t kNotEncrypted = 4;
  const Bytes bytes = dump.Read(offset, kHeaderSize);
  const LittleEndian header(bytes);
  if (bytes.size() < kHeaderSize || header.Text(0x100, 4) != "NCCH") return kCutShort;
  if ((header.U8(0x18F) & kNotEncrypted) == 0) return encrypted;
  const std::string_view field = header.Text(0x150, 16);
  if (field.size() < kCodeLength) return kNoCode;
  code = field.substr(0, kCodeLength);
  return nullptr;
}

Refusal ReadCartridge(DumpFile& dump, const LittleEndian& header, std::string& code) {
  constexpr std::uint64_t kUnit = 512;
  if (header.size() < kHeaderSize) return kNoDump;
  const std::uint64_t offset = header.U32(0x120) * kUnit;
  return offset == 0 ? kEmpty : ReadProductCode(dump, offset, kEncryptedCartridge, code);
}

// ---- Digital copies: a header, certificates, a ticket, the description of the title and its contents

constexpr std::uint64_t kDownloadHeader = 0x2020;

constexpr std::uint64_t Aligned(std::uint64_t size) { return (size + 63) / 64 * 64; }

// The description of the title begins with a signature, whose kind tells how long it is.
std::optional<std::uint64_t> SignatureSize(const BigEndian& description) {
  constexpr std::uint64_t kSizes[] = {576, 320, 128, 576, 320, 128};
  const std::uint32_t kind = description.U32(0) - 0x10000;
  if (kind >= std::size(kSizes)) return std::nullopt;
  return kSizes[kind];
}

Refusal CheckTitle(std::uint32_t title_kind) {
  switch (title_kind) {
  case 0x40000:
    return nullptr;
  case 0x4000E:
    return kUpdate;
  case 0x4008C:
    return kExtraContent;
  default:
    return kNoGame;
  }
}

// Moves `offset` from the first of the contents to the game's.
Refusal FindGame(const LittleEndian& header, const BigEndian& records, std::uint64_t file_size, std::uint64_t& offset) {
  constexpr std::uint64_t kRecordSize = 48;
  constexpr std::uint16_t kEncrypted = 1;
  for (std::uint64_t record = 0; record < records.size(); record += kRecordSize) {
    const std::uint16_t index = records.U16(record + 4);
    const bool is_there = (header.U8(0x20 + index / 8) & (0x80 >> index % 8)) != 0;
    if (!is_there) continue;
    if (index == 0) return (records.U16(record + 6) & kEncrypted) != 0 ? kEncryptedDownload : nullptr;
    const std::uint64_t size = records.U64(record + 8);
    if (offset > file_size || size > file_size - offset) return kCutShort;
    offset += size;
  }
  return kCutShort;
}

Refusal ReadDownload(DumpFile& dump, std::string& code) {
  constexpr std::uint64_t kLeastDescription = 256, kLongestDescription = 65536;
  constexpr std::uint64_t kBeforeRecords = 2500, kRecordSize = 48;
  const Bytes header_bytes = dump.Read(0, kDownloadHeader);
  if (header_bytes.size() < kDownloadHeader) return kCutShort;
  const LittleEndian header(header_bytes);
  const std::uint64_t size = header.U32(0x10);
  const std::uint64_t start = Aligned(kDownloadHeader) + Aligned(header.U32(0x08)) + Aligned(header.U32(0x0C));
  if (size < kLeastDescription || size > kLongestDescription || start + size > dump.size()) return kCutShort;

  const Bytes description_bytes = dump.Read(start, size);
  const BigEndian description(description_bytes);
  const std::optional<std::uint64_t> signature = SignatureSize(description);
  if (description_bytes.size() < size || !signature || !description.Holds(*signature, kBeforeRecords)) return kCutShort;
  if (const Refusal refusal = CheckTitle(description.U32(*signature + 0x4C))) return refusal;

  const std::uint64_t records = description.U16(*signature + 0x9E) * kRecordSize;
  if (records == 0 || !description.Holds(*signature + kBeforeRecords, records)) return kCutShort;
  std::uint64_t offset = start + Aligned(size) + Aligned(header.U32(0x14));
  const BigEndian record_list(description.Slice(*signature + kBeforeRecords, records));
  if (const Refusal refusal = FindGame(header, record_list, dump.size(), offset)) return refusal;
  return ReadProductCode(dump, offset, kEncryptedDownload, code);
}

Refusal Identify(const std::string& file, std::string& code) {
  if (base::IsFolder(file)) return kFolder;
  DumpFile dump(file);
  if (!dump.is_open()) return kNotOpened;
  const Bytes start = dump.Read(0, kHeaderSize);
  const LittleEndian header(start);
  if (header.Text(0x100, 4) == "NCSD") return ReadCartridge(dump, header, code);
  constexpr std::size_t kKindEnd = 8;
  const bool is_download = start.size() >= kKindEnd && header.U32(0) == kDownloadHeader && header.U16(4) == 0;
  return is_download ? ReadDownload(dump, code) : kNoDump;
}

std::string TitleOf(std::string_view product_code) {
  constexpr std::pair<std::string_view, const char*> kTitles[] = {
      {"CTR-P-H5T", "Vorling Nuvo Solenne"}, {"CTR-P-H5V", "Vorling Nuvo Lunette"}, {"CTR-P-K8N", "Vorling Lunette"},
      {"CTR-P-K8M", "Vorling Solenne"},      {"CTR-P-J6W", "Vorling Pellar"},       {"CTR-P-J6X", "Vorling Tovin"},
      {"CTR-P-M2F", "Vorling Halvern"},      {"CTR-P-M2G", "Vorling Wendmoor"}};
  const auto title = std::ranges::find_if(kTitles, [&](const auto& known) { return known.first == product_code; });
  return title == std::end(kTitles) ? "" : title->second;
}

} // namespace

bool IdentifyN3dsDump(const std::string& file, std::string& product_code, std::string& title, std::string& message) {
  std::string code;
  if (const Refusal refusal = Identify(file, code)) {
    message = engine::i18n::Tr(refusal);
    return false;
  }
  title = TitleOf(code);
  product_code = std::move(code);
  return true;
}

} // namespace zorv
