#include "engine/modupdate/update_file.h"

#include "base/fail.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/mods/manifest.h"
#include "engine/modupdate/internal.h"

#include <algorithm>
#include <optional>

namespace engine::modcheck {
namespace {

using base::Fail;
using json::Reader;
using json::Value;
using modupdate::JsonEscape;

constexpr std::size_t kMostBytes = 65536;
constexpr double kMostSize = 4e12;
constexpr std::size_t kMostKeyChanges = 16;
constexpr std::string_view kManifestName = "manifest";
constexpr std::string_view kSignedPrefix = "mod-update-1\n";
constexpr std::string_view kBlanks = " \t\n\r";

bool TextMember(const Value& object, std::string_view name, std::string& out) {
  const Value* const member = Find(object, name);
  if (member == nullptr || member->kind != Value::String) return false;
  out = member->text;
  return true;
}

bool TextsMember(const Value& object, const char* name, std::vector<std::string>& out, std::string& error) {
  const Value* const member = Find(object, name);
  if (member == nullptr) return true;
  if (member->kind != Value::Array) return Fail(error, base::Fmt("\"%s\" must be a list", name));
  for (const Value& item : member->items) {
    if (item.kind != Value::String) return Fail(error, base::Fmt("\"%s\" must hold only texts", name));
    out.push_back(item.text);
  }
  return true;
}

bool IsDigest(std::string_view text) {
  return text.size() == 64 && text.find_first_not_of("0123456789abcdef") == text.npos;
}

bool ReadManifestObject(const Value& object, UpdateFile& file, std::string& error) {
  if (object.kind != Value::Object) return Fail(error, "the update file is not one { ... } block");
  if (!TextMember(object, "id", file.id) || !TextMember(object, "version", file.version) ||
      !TextMember(object, "url", file.url) || !TextMember(object, "sha256", file.sha256)) {
    return Fail(error, "the update file is missing id, version, url or sha256");
  }
  TextMember(object, "notes", file.notes);
  TextMember(object, "date", file.date);
  const Value* const size = Find(object, "size");
  if (size == nullptr || size->kind != Value::Number || !(size->number >= 0 && size->number <= kMostSize)) {
    return Fail(error, "the update file has no usable \"size\"");
  }
  file.size = static_cast<std::uint64_t>(size->number);
  if (!TextsMember(object, "games", file.games, error)) return false;
  if (!TextsMember(object, "permissions", file.permissions, error)) return false;
  if (!IsDigest(file.sha256)) return Fail(error, "\"sha256\" must be 64 lower case hex digits");
  return mods::ValidModId(file.id) || Fail(error, "\"id\" is not a valid mod id");
}

// Gives the bytes of the one member called "manifest", as they stand in the text. Nothing when there are two of them,
// of which the signature could cover one and the reader believe the other, or when a byte-order mark comes first.
std::optional<std::string_view> ManifestBytes(std::string_view text) {
  Reader reader{text};
  std::optional<std::string_view> found;
  const auto skip = [&](std::string_view bytes) {
    reader.pos = std::min(text.find_first_not_of(bytes, reader.pos), text.size());
  };
  skip(kBlanks);
  if (!reader.Word("{")) return std::nullopt;
  for (skip(kBlanks); reader.pos < text.size() && text[reader.pos] == '"'; skip(" \t\n\r,")) {
    std::string name;
    if (!reader.String(name)) return std::nullopt;
    skip(" \t\n\r:");
    const std::size_t start = reader.pos;
    Value value;
    if (!reader.Parse(value, 1)) return std::nullopt;
    if (name != kManifestName) continue;
    if (found) return std::nullopt;
    found = text.substr(start, reader.pos - start);
  }
  return found;
}

bool IsSignatureGood(std::string_view text, const std::string& signature_text, const std::string& public_key) {
  base::Bytes signature, key;
  if (!update::HexDecode(signature_text, signature) || signature.size() != 64 || !DecodeKey(public_key, key)) {
    return false;
  }
  const auto manifest = ManifestBytes(text);
  return manifest && update::VerifyEd25519(std::span(key).first<32>(), std::span(signature).first<64>(),
                                           std::string(kSignedPrefix).append(*manifest));
}

void ReadChanges(const Value& object, std::vector<KeyChange>& changes) {
  for (const Value& item : ItemsIn(object, "key_changes")) {
    KeyChange change;
    if (changes.size() < kMostKeyChanges && TextMember(item, "old_key", change.old_key) &&
        TextMember(item, "new_key", change.new_key) && TextMember(item, "signature", change.signature)) {
      changes.push_back(std::move(change));
    }
  }
}

std::string QuotedList(std::vector<std::string> texts) {
  for (std::string& text : texts) text = JsonEscape(text);
  return "[" + base::Join(texts, ", ") + "]";
}

} // namespace

bool ParseUpdateFile(std::string_view text, UpdateFile& file, std::string& error) {
  file = {};
  if (text.size() > kMostBytes) return Fail(error, "the update file is too large");
  Value object;
  if (!Reader{text}.Document(object) || object.kind != Value::Object) {
    return Fail(error, "the update file is not valid JSON");
  }
  const Value* const manifest = Find(object, kManifestName);
  if (manifest == nullptr) return ReadManifestObject(object, file, error);
  if (!ReadManifestObject(*manifest, file, error)) return false;

  std::string signature, public_key;
  if (!TextMember(object, "signature", signature) || !TextMember(object, "public_key", public_key)) return true;
  file.signed_ = true;
  file.public_key = public_key;
  file.signature_ok = IsSignatureGood(text, signature, public_key);
  ReadChanges(object, file.key_changes);
  return true;
}

std::string UpdateManifestText(const UpdateFile& file) {
  const std::string date = file.date.empty() ? "" : "  \"date\": " + JsonEscape(file.date) + ",\n";
  return "{\n  \"format\": 1,\n  \"id\": " + JsonEscape(file.id) + ",\n  \"version\": " + JsonEscape(file.version) +
         ",\n" + date + "  \"url\": " + JsonEscape(file.url) + ",\n  \"sha256\": " + JsonEscape(file.sha256) +
         ",\n  \"size\": " + std::to_string(file.size) + ",\n  \"notes\": " + JsonEscape(file.notes) +
         ",\n  \"games\": " + QuotedList(file.games) + ",\n  \"permissions\": " + QuotedList(file.permissions) + "\n}";
}

std::string UpdateJson(const UpdateFile& file) { return UpdateManifestText(file) + "\n"; }

std::string SignedUpdateText(const UpdateFile& file, const update::Seed& secret, std::string& public_key_out,
                             const std::vector<KeyChange>& changes) {
  const std::string manifest = UpdateManifestText(file);
  update::Signature signature;
  update::PublicKey key;
  update::SignEd25519(secret, std::string(kSignedPrefix) + manifest, signature, key);
  public_key_out = update::HexEncode(key);

  std::vector<std::string> statements;
  for (const KeyChange& change : changes) {
    statements.push_back("{\"old_key\": \"" + change.old_key + "\", \"new_key\": \"" + change.new_key +
                         "\", \"signature\": \"" + change.signature + "\"}");
  }
  const std::string key_changes =
      statements.empty() ? "" : ",\n\"key_changes\": [\n  " + base::Join(statements, ",\n  ") + "\n]";
  return "{\n\"signature\": \"" + update::HexEncode(signature) + "\",\n\"public_key\": \"" + public_key_out +
         "\",\n\"manifest\": " + manifest + key_changes + "\n}\n";
}

} // namespace engine::modcheck
