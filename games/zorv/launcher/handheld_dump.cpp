/*
 * Checks whether a file can be used as a 3DS game dump and names the game in it. IdentifyN3dsDump
 * hands the file to Identify, which opens it and has ReadProductCode find the game's partition,
 * read its header and try its file table. The steps report through one kind of value: null to go
 * on, or an English sentence that ends the check. The first failed step therefore decides what the
 * player reads.
 */
#include "games/zorv/launcher/handheld_dump.h"

#include "base/folders.h"
#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/n3ds/dump/partition.h"
#include "engine/formats/n3ds/dump/romfs.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/i18n/i18n.h"

#include <algorithm>

namespace zorv {
namespace {

using engine::i18n::TrLater;

// These sentences are also the keys given to Text::OfKey at the end, so a changed wording is a new
// key for the translations.
constexpr const char* kFolder = TrLater(
    "That is a folder. The converter needs the game as one file (.3ds, .cci or .cia); an unpacked folder can't be used "
    "yet.");
constexpr const char* kNotOpened = TrLater("That file can't be opened.");
constexpr const char* kNoDump = TrLater(
    "That is not a 3DS game file (.3ds, .cci or .cia). An .nds / .gba file or a disc image can't be used here.");
constexpr const char* kCutShort =
    TrLater("That dump looks cut short or damaged: the game's data is not where the header says.");
constexpr const char* kEmpty = TrLater("That dump has no game in it (its first partition is empty).");
constexpr const char* kNoCode = TrLater("That dump has no readable game code.");
constexpr const char* kEncryptedCartridge = TrLater(
    "That dump is encrypted. The converter only reads decrypted dumps and does not decrypt anything itself: use a "
    "decrypted copy of your own cartridge.");
constexpr const char* kEncryptedDownload =
    TrLater("That .cia is encrypted. The converter only reads decrypted copies and does not decrypt anything itself: "
            "export the game again as a decrypted .cia with your own dumping tool.");
constexpr const char* kUpdate =
    TrLater("That .cia is the game's update, not the game itself. Choose the game's own .cia (or .3ds / .cci) file.");
constexpr const char* kExtraContent = TrLater(
    "That .cia is the game's extra content (DLC), not the game itself. Choose the game's own .cia (or .3ds / .cci) "
    "file.");
constexpr const char* kNoGame = TrLater("That .cia is not a game (it is an app, a system file or something else).");

// Why a dump can't be used, in English.
using Refusal = const char*;

// Null means that nothing speaks against the dump. Refusals without a case of their own end as
// "not a 3DS game file".
Refusal SentenceOf(n3ds::Refusal refusal, bool is_package) {
  switch (refusal) {
  case n3ds::Refusal::kNone:
    return nullptr;
  case n3ds::Refusal::kPackageCutShort:
  case n3ds::Refusal::kNoPartition:
    return kCutShort;
  case n3ds::Refusal::kPackageEncrypted:
  case n3ds::Refusal::kPartitionEncrypted:
    // Both kinds of encryption share this choice, since the advice depends on the file: an
    // encrypted partition inside a .cia gets the sentence about exporting again, one in a
    // cartridge dump the other.
    return is_package ? kEncryptedDownload : kEncryptedCartridge;
  case n3ds::Refusal::kUpdate:
    return kUpdate;
  case n3ds::Refusal::kExtraContent:
    return kExtraContent;
  case n3ds::Refusal::kNoGame:
    return kNoGame;
  default:
    return kNoDump;
  }
}

bool HoldsItsFiles(const n3ds::ByteFile& dump, std::uint64_t game) {
  try {
    // Building the object is the whole test: it throws when the file table can't be read, and the
    // result is thrown away.
    n3ds::RomFs(dump, game);
    return true;
  } catch (const cmr::DriveFailed&) {
    // A failing drive says nothing about the dump, so it must not turn into "cut short or
    // damaged".
    throw;
  } catch (const n3ds::Fail&) {
    return false;
  }
}

// Sets `code` before the last check, so it may be filled although a refusal comes back. Callers
// may use it only after null.
Refusal ReadProductCode(const n3ds::ByteFile& dump, std::string& code) {
  constexpr std::size_t kCodeLength = 9; // without the letter of the region
  const n3ds::GamePlace place = n3ds::locate_game(dump, 0);
  if (const Refusal refusal = SentenceOf(place.refusal, place.is_package)) return refusal;
  // No refusal, yet no place either: the first partition is empty.
  if (place.offset == 0) return kEmpty;
  const n3ds::PartitionHeader header = n3ds::read_partition_header(dump, place.offset);
  if (const Refusal refusal = SentenceOf(header.refusal, place.is_package)) return refusal;
  if (header.product_code.size() < kCodeLength) return kNoCode;
  // Cuts off the region, so all regions of a game match one title: "CTR-P-H5TE" becomes
  // "CTR-P-H5T".
  code = header.product_code.substr(0, kCodeLength);
  return HoldsItsFiles(dump, place.offset) ? nullptr : kCutShort;
}

Refusal Identify(const std::string& file, std::string& code) {
  // Asked first, so a folder gets its own advice instead of "can't be opened".
  if (base::IsFolder(file)) return kFolder;
  try {
    // The try covers the headers as well as the opening, so an n3ds::Fail from either ends in the
    // same sentence. Only failures in the file table are told apart, by HoldsItsFiles.
    return ReadProductCode(n3ds::ByteFile(file), code);
  } catch (const n3ds::Fail&) {
    return kNotOpened;
  }
}

std::string TitleOf(std::string_view product_code) {
  constexpr std::pair<std::string_view, const char*> kTitles[] = {
      {"CTR-P-H5T", "Vorling Nuvo Solenne"}, {"CTR-P-H5V", "Vorling Nuvo Lunette"}, {"CTR-P-K8N", "Vorling Lunette"},
      {"CTR-P-K8M", "Vorling Solenne"},      {"CTR-P-J6W", "Vorling Pellar"},       {"CTR-P-J6X", "Vorling Tovin"},
      {"CTR-P-M2F", "Vorling Halvern"},      {"CTR-P-M2G", "Vorling Wendmoor"}};
  const auto title = std::ranges::find_if(kTitles, [&](const auto& known) { return known.first == product_code; });
  // An unknown code gives an empty title, and the dump is still accepted.
  return title == std::end(kTitles) ? "" : title->second;
}

} // namespace

// On failure only `message` is written; on success only `product_code` and `title`.
bool IdentifyN3dsDump(const std::string& file, std::string& product_code, std::string& title,
                      engine::i18n::Text& message) {
  std::string code;
  if (const Refusal refusal = Identify(file, code)) {
    message = engine::i18n::Text::OfKey(refusal);
    return false;
  }
  // Must come before the next line, which moves `code` away.
  title = TitleOf(code);
  product_code = std::move(code);
  return true;
}

} // namespace zorv
