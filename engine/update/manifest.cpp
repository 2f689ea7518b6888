/*
 * Turns a signed JSON text into a Manifest, and picks the release notes a user hasn't seen yet.
 * ParseSignedManifest reads the envelope, has SignedPart check the signature over the manifest's
 * raw bytes, and only then lets ReadRelease, FindPackage and ReadPackage look at the members. They
 * fill a local Manifest, which reaches the caller only when all of them succeeded. NotesSince
 * works later on such a result and needs no JSON.
 */
#include "engine/update/manifest.h"
#include "base/fail.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/update/internal.h"
#include "engine/update/signature.h"
#include "engine/update/signed_json.h"
#include "engine/update/version.h"

#include <algorithm>

namespace engine::update {
namespace {

using base::Fail;
using i18n::Tr;

constexpr std::size_t kLongestText = 65536;
// 2^31 bytes, or 2 GiB; this size itself is still accepted.
constexpr std::int64_t kLargestPackage = std::int64_t{1} << 31;
constexpr std::string_view kSection = "##VERSION "; // a version's notes begin with it in the history

// A manifest without a list of systems describes the package of this one.
constexpr std::string_view kSystemOfPlainManifests = "windows";

// Reads a text. Returns false when the member is something else, or is required and missing.
bool TextMember(const Json& object, std::string_view name, std::string& out, bool required) {
  const Json* const member = object.Find(name);
  if (member == nullptr) return !required;
  if (member->kind != Json::kString) return false;
  out = member->text;
  return !required || !out.empty();
}

// Both bounds are included. A null `number` is simply not whole, so callers can pass on what Find
// returned without looking at it first.
bool IsWhole(const Json* number, std::int64_t least, std::int64_t most) {
  return number != nullptr && number->is_integer && number->integer >= least && number->integer <= most;
}

// Returns the manifest if its signature is right, or else null and a sentence in `error`.
const Json* SignedPart(std::string_view text, base::ByteView public_key, const Json& envelope, std::string& error) {
  const Json* const signature = envelope.Find("signature");
  const Json* const manifest = envelope.Find("manifest");
  if (signature == nullptr || signature->kind != Json::kString || manifest == nullptr ||
      manifest->kind != Json::kObject) {
    error = Tr("the update information has no signed manifest");
    return nullptr;
  }
  base::Bytes bytes;
  // The length has to be right before `first` below takes its fixed 64 bytes, because a shorter
  // view would make that call undefined.
  if (!HexDecode(signature->text, bytes) || bytes.size() != std::tuple_size_v<Signature>) {
    error = Tr("the update information's signature isn't readable");
    return nullptr;
  }
  // The signature covers the manifest's own bytes, with every blank as the publisher wrote it.
  std::string message(kSignedPrefix);
  // `start` and `end` count bytes in the text the Reader was given, so `text` must be that same
  // text, uncut. Writing the parsed values out again could change blanks or escapes, and a right
  // signature would fail.
  message += text.substr(manifest->start, manifest->end - manifest->start);
  if (!VerifyEd25519(public_key.first<std::tuple_size_v<PublicKey>>(),
                     base::ByteView(bytes).first<std::tuple_size_v<Signature>>(), message)) {
    error = Tr("the update information's signature is wrong: it was not made by this program's publisher, or it was "
               "changed after signing");
    return nullptr;
  }
  return manifest;
}

// Takes format 1 only; a missing or fractional format fails as well. The product is compared even
// though the signature was right, because one key may sign the manifests of several programs.
bool ReadRelease(const Json& manifest, std::string_view product, Manifest& out, std::string& error) {
  if (!IsWhole(manifest.Find("format"), 1, 1)) {
    return Fail(error, Tr("the update information is in a newer format: this version can't read it (download the new "
                          "version by hand)"));
  }
  if (!TextMember(manifest, "product", out.product, true) || !TextMember(manifest, "version", out.version, true) ||
      !TextMember(manifest, "date", out.date, false) || !TextMember(manifest, "notes", out.notes, false) ||
      !TextMember(manifest, "history", out.history, false)) {
    return Fail(error, Tr("the update information is missing something (product, version)"));
  }
  if (out.product != product) {
    return Fail(error, base::Fmt(Tr("the update information is for another program (%s)"), out.product.c_str()));
  }
  // Only whether the version can be parsed matters here; the parts are dropped, and `out.version`
  // keeps the text.
  std::vector<std::uint32_t> parts;
  if (!ParseVersion(out.version, parts)) {
    return Fail(error, base::Fmt(Tr("the update information's version isn't readable: %s"), out.version.c_str()));
  }
  return true;
}

// Sets `package` to the system's entry, or to null when there is none.
bool FindPackage(const Json& manifest, const std::string& system, const Json*& package, std::string& error) {
  package = nullptr;
  const Json* const systems = manifest.Find("systems");
  // Without `systems` the manifest itself serves as the package entry, so its `url`, `size` and
  // `sha256` stand beside `product`. A system it doesn't describe gets null and true: having no
  // package is no error.
  if (systems == nullptr) {
    if (system == kSystemOfPlainManifests) package = &manifest;
    return true;
  }
  if (systems->kind != Json::kObject) {
    return Fail(error, Tr("the update information's list of systems isn't readable"));
  }
  package = systems->Find(system);
  if (package == nullptr || package->kind == Json::kObject) return true;
  return Fail(error, base::Fmt(Tr("the update information's entry for %s isn't readable"), system.c_str()));
}

bool ReadPackage(const Json& package, Manifest& out, std::string& error) {
  if (!TextMember(package, "url", out.url, true) || !TextMember(package, "sha256", out.sha256, true)) {
    return Fail(error, Tr("the update information is missing something (url, sha256)"));
  }
  // 32 bytes make 64 digits. Capitals are refused because HexEncode writes small letters, so a
  // computed sum can be compared with this one as text.
  if (out.sha256.size() != 64 || out.sha256.find_first_not_of("0123456789abcdef") != out.sha256.npos) {
    return Fail(error, Tr("the update information's SHA-256 isn't readable"));
  }
  const Json* const size = package.Find("size");
  if (!IsWhole(size, 1, kLargestPackage)) {
    return Fail(error, Tr("the update information's package size isn't usable"));
  }
  // The range check above leaves no negative number, so the cast keeps the value.
  out.size = static_cast<std::uint64_t>(size->integer);
  if (std::ranges::none_of(std::array{"https://", "http://", "file:///"},
                           [&](const char* scheme) { return out.url.starts_with(scheme); })) {
    return Fail(error, Tr("the update information's download address isn't usable"));
  }
  return true;
}

} // namespace

bool ParseSignedManifest(std::string_view text, std::string_view public_key_hex, std::string_view product,
                         Manifest& out, std::string& error, std::string_view system) {
  // After a failure `out` is an empty Manifest whose `has_package` is true by default, so callers
  // must go by the returned value.
  out = {};
  if (text.size() > kLongestText) return Fail(error, Tr("the update information is too large"));
  if (text.starts_with("\xEF\xBB\xBF")) {
    return Fail(error, Tr("the update information starts with a byte order mark (sign_update never writes one)"));
  }
  base::Bytes public_key;
  if (!HexDecode(public_key_hex, public_key) || public_key.size() != std::tuple_size_v<PublicKey>) {
    return Fail(error, Tr("this version has no valid key to check updates with"));
  }
  Json envelope;
  Reader reader(text);
  if (!reader.Document(envelope)) {
    return Fail(error, base::Fmt(Tr("the update information can't be read (%s)"), reader.error().c_str()));
  }
  const Json* const manifest = SignedPart(text, public_key, envelope, error);
  if (manifest == nullptr) return false;

  Manifest read;
  const Json* package = nullptr;
  if (!ReadRelease(*manifest, product, read, error)) return false;
  if (!FindPackage(*manifest, std::string(system), package, error)) return false;
  // Without a package the call still succeeds, but `url`, `size` and `sha256` stay empty;
  // `has_package` has to be asked before they are used.
  read.has_package = package != nullptr;
  if (read.has_package && !ReadPackage(*package, read, error)) return false;
  out = std::move(read);
  return true;
}

std::string_view CurrentSystem() { return "linux"; }

// Cuts the history into sections at the `##VERSION ` lines and keeps those newer than `since`, in
// their order. With `since` 1.1, the sections 1.2 (`Fixes`) and 1.1 (`Old`) give `Version 1.2`, a
// line end and `Fixes`.
std::string NotesSince(const Manifest& manifest, std::string_view since) {
  std::string result, version, notes;
  const auto close_section = [&] {
    // For a section of nothing but line ends the search gives npos, and npos + 1 wraps to 0, so
    // everything is erased and the section is left out.
    notes.erase(notes.find_last_not_of("\r\n") + 1);
    if (!notes.empty() && IsNewer(version, since)) {
      if (!result.empty()) result += "\n\n";
      result += "Version " + version + "\n" + notes;
    }
    notes.clear();
  };
  std::string_view rest = manifest.history;
  while (!rest.empty()) {
    std::string_view line = rest.substr(0, rest.find('\n'));
    // The last line may have no line end; without the minimum the prefix would then be one byte
    // longer than the rest.
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.starts_with(kSection)) {
      close_section();
      version = line.substr(kSection.size());
    } else {
      notes.append(line) += '\n';
    }
  }
  // No heading follows the last section, so it has to be closed here.
  close_section();
  // A history that is empty or has nothing newer falls back to the notes of the release itself.
  return result.empty() ? manifest.notes : result;
}

} // namespace engine::update
