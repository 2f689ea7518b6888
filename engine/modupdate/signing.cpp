/*
 * Keeps the Ed25519 keys that sign mod updates, and lets an author move to a new key without
 * losing those who trust the old one. A key file is plain text with a secret key and, after a
 * change of keys, statements in which an old key names its successor. `RotateKeyFile` ties the
 * steps together: it reads the old key, makes or reads the new one, signs the change and appends
 * it with the earlier statements to the new file. `KeyChainReaches` is the other end, following
 * such statements from a known key to the present one.
 */
#include "engine/modupdate/signing.h"

#include "base/fail.h"
#include "base/files.h"
#include "engine/modcheck/shared.h"
#include "engine/modupdate/internal.h"
#include "engine/update/download.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <optional>
#include <sys/random.h>
#include <unistd.h>

namespace engine::modcheck {
namespace {

namespace fs = std::filesystem;
using base::Fail;

constexpr std::string_view kSecretLine = "private:", kChangeLine = "change:";
// This is part of the signed bytes, so any change to it makes the signatures of existing
// statements fail.
constexpr std::string_view kChangePrefix = "mod-key-change-1\n";
constexpr std::uint64_t kMostKeyFileBytes = std::uint64_t{1} << 20;
constexpr std::size_t kKeyBytes = 32;
constexpr int kMostSteps = 8;

constexpr std::string_view kKeyFileStart =
    "# Mod update signing key. Whoever has this file can publish updates that launchers trust as yours.\r\n"
    "# Never share it, never put it in a mod or a repository. Keep a backup.\r\n";

// Returns the rest of each line that begins with the word.
std::vector<std::string_view> LinesOf(std::string_view text, std::string_view word) {
  std::vector<std::string_view> rests;
  for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
    // The word counts only at the start of a line, so a mention within a comment or another value
    // isn't taken for an entry.
    if (at != 0 && text[at - 1] != '\n') continue;
    std::string_view rest = text.substr(at + word.size());
    rest = rest.substr(0, rest.find('\n'));
    // For a blank rest the search gives `npos`, and adding one makes that 0, so the result is
    // empty. The views point into `text`, which must outlive them.
    rest = rest.substr(0, rest.find_last_not_of("\r ") + 1);
    rests.push_back(rest.substr(std::min(rest.find_first_not_of(' '), rest.size())));
  }
  return rests;
}

std::string PublicKeyOf(const update::Seed& secret) {
  update::Signature signature;
  update::PublicKey key;
  // The public key comes as a by-product of signing, so an empty message will do and the signature
  // is thrown away.
  update::SignEd25519(secret, "", signature, key);
  return update::HexEncode(key);
}

std::string Statement(const KeyChange& change) {
  return std::string(kChangePrefix) + change.old_key + "\n" + change.new_key;
}

// Writes to the file's end. Only the owner can read a file that this makes.
bool Append(const fs::path& path, std::string_view text, int more_flags) {
  const int file = open(path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC | more_flags, 0600);
  if (file < 0) return false;
  bool good = true;
  while (good && !text.empty()) {
    const ssize_t count = write(file, text.data(), text.size());
    if (count > 0) text.remove_prefix(static_cast<std::size_t>(count));
    // A write may take only part of the text, so the loop goes on with what is left. An
    // interrupted call is tried again; any other error, or a count of 0, ends it as a failure.
    good = count > 0 || (count < 0 && errno == EINTR);
  }
  return close(file) == 0 && good;
}

// Splits `old:new:signature` at the first two colons and checks nothing else, so the result means
// nothing until `VerifyKeyChange` accepts it.
std::optional<KeyChange> ParseChange(std::string_view line) {
  const std::size_t first = line.find(':');
  const std::size_t second = first == line.npos ? line.npos : line.find(':', first + 1);
  if (second == line.npos) return std::nullopt;
  return KeyChange{std::string(line.substr(0, first)), std::string(line.substr(first + 1, second - first - 1)),
                   std::string(line.substr(second + 1))};
}

std::string ChangeLine(const KeyChange& change) {
  return std::string(kChangeLine) + " " + change.old_key + ":" + change.new_key + ":" + change.signature + "\r\n";
}

} // namespace

bool DecodeKey(std::string_view text, base::Bytes& key) {
  return update::HexDecode(text, key) && key.size() == kKeyBytes;
}

// The word alone isn't enough: true needs a line whose rest decodes to a key of 32 bytes, which is
// 64 hex digits.
bool HoldsSecretKey(std::string_view text) {
  base::Bytes key;
  return std::ranges::any_of(LinesOf(text, kSecretLine), [&](std::string_view rest) { return DecodeKey(rest, key); });
}

bool ReadKeyFile(const fs::path& path, update::Seed& secret, std::string& public_key, std::string& error) {
  std::error_code problem;
  const auto text = base::ReadTextFile(path, kMostKeyFileBytes, problem);
  if (!text) return Fail(error, "no signing key at " + PathText(path));
  const std::vector<std::string_view> secrets = LinesOf(*text, kSecretLine);
  base::Bytes key;
  // If there are several secret lines, the last one counts, and it has to be valid even if an
  // earlier one is. The public key is worked out from the secret; the file's own "public:" line
  // isn't read.
  if (secrets.empty() || !DecodeKey(secrets.back(), key)) {
    return Fail(error, PathText(path) + " is not a signing key file (it needs a line \"private: <64 hex digits>\")");
  }
  std::ranges::copy(key, secret.begin());
  public_key = PublicKeyOf(secret);
  return true;
}

bool MakeKeyFile(const fs::path& path, std::string& public_key, std::string& error) {
  std::error_code problem;
  // The status of the link itself is asked for, so a link that leads nowhere also counts as
  // existing. Should a file appear after this check, `O_EXCL` below still keeps it from being
  // written to.
  if (fs::exists(fs::symlink_status(path, problem))) {
    return Fail(error, PathText(path) + " exists already; a new key would make every launcher that pinned the old one "
                                        "refuse your updates. Delete it yourself if you really mean it.");
  }
  update::Seed secret;
  if (getentropy(secret.data(), secret.size()) != 0) {
    return Fail(error, "the system has no random numbers to make a key from");
  }
  public_key = PublicKeyOf(secret);
  fs::create_directories(path.parent_path(), problem);
  const std::string text = std::string(kKeyFileStart) + std::string(kSecretLine) + " " + update::HexEncode(secret) +
                           "\r\npublic: " + public_key + "\r\n";
  return Append(path, text, O_CREAT | O_EXCL) || Fail(error, "could not write " + PathText(path));
}

bool MakeKeyChange(const update::Seed& old_secret, const std::string& new_public_key, KeyChange& change,
                   std::string& error) {
  base::Bytes key;
  if (!DecodeKey(new_public_key, key)) return Fail(error, "the new public key is not 64 hex digits");
  // Both keys must be in place before `Statement` is called, as they are what gets signed.
  change = {.old_key = PublicKeyOf(old_secret), .new_key = new_public_key};
  update::Signature signature;
  update::PublicKey signer;
  update::SignEd25519(old_secret, Statement(change), signature, signer);
  change.signature = update::HexEncode(signature);
  return true;
}

// The old key must have signed the statement, so only its holder can name a successor. The sizes
// are checked before the spans are cut, because `first<32>()` and `first<64>()` need that many
// bytes to be there. A change from a key to itself is refused.
bool VerifyKeyChange(const KeyChange& change) {
  base::Bytes old_key, new_key, signature;
  return DecodeKey(change.old_key, old_key) && DecodeKey(change.new_key, new_key) &&
         update::HexDecode(change.signature, signature) && signature.size() == 64 && change.old_key != change.new_key &&
         update::VerifyEd25519(std::span(old_key).first<32>(), std::span(signature).first<64>(), Statement(change));
}

// Follows one change per step, whatever their order in `changes`: with A to B and B to C, A
// reaches C in two steps. Equal keys need no change at all. The limit of 8 steps also ends a
// circle such as A to B to A.
bool KeyChainReaches(const std::vector<KeyChange>& changes, const std::string& from_key, const std::string& to_key) {
  std::string key = from_key;
  for (int step = 0; step < kMostSteps && key != to_key; ++step) {
    const auto next = std::ranges::find_if(
        changes, [&](const KeyChange& change) { return change.old_key == key && VerifyKeyChange(change); });
    if (next == changes.end()) return false;
    key = next->new_key;
  }
  return key == to_key;
}

// A file that can't be read gives no changes, and lines that don't verify are dropped. Each change
// is checked alone, not whether they form a chain.
std::vector<KeyChange> ReadKeyChanges(const fs::path& path) {
  std::error_code problem;
  const auto text = base::ReadTextFile(path, kMostKeyFileBytes, problem);
  std::vector<KeyChange> changes;
  if (!text) return changes;
  for (const std::string_view line : LinesOf(*text, kChangeLine)) {
    const auto change = ParseChange(line);
    if (change && VerifyKeyChange(*change)) changes.push_back(*change);
  }
  return changes;
}

bool RotateKeyFile(const fs::path& old_path, const fs::path& new_path, std::string& report, std::string& error) {
  update::Seed old_secret, new_secret;
  std::string old_key, new_key;
  if (!ReadKeyFile(old_path, old_secret, old_key, error)) return false;
  std::error_code problem;
  const bool is_new = !fs::exists(fs::symlink_status(new_path, problem));
  if (is_new && !MakeKeyFile(new_path, new_key, error)) return false;
  // The key is read back even when it was just made, so what gets signed is the key that the file
  // really holds.
  if (!ReadKeyFile(new_path, new_secret, new_key, error)) return false;
  if (new_key == old_key) {
    return Fail(error, "the new key file holds the same key as the old one; a key change needs a different key");
  }
  KeyChange change;
  if (!MakeKeyChange(old_secret, new_key, change, error)) return false;

  // The whole chain of changes is carried on, so that launchers that know an earlier key can follow it.
  std::vector<KeyChange> carried = ReadKeyChanges(old_path);
  carried.push_back(change);
  const std::vector<KeyChange> present = ReadKeyChanges(new_path);
  const auto text = base::ReadTextFile(new_path, kMostKeyFileBytes, problem);
  // Without a line break at the file's end, the first statement would be glued to the last line,
  // and `LinesOf` wouldn't find it.
  std::string lines = text && !text->ends_with('\n') ? "\r\n" : "";
  int written = 0;
  for (const KeyChange& statement : carried) {
    // Statements that the new file has already are skipped, so a second run with the same files
    // writes none. If the old file holds A to B and the new key is C, the first run writes two: A
    // to B and B to C.
    if (std::ranges::any_of(present, [&](const KeyChange& known) {
          return known.old_key == statement.old_key && known.new_key == statement.new_key;
        })) {
      continue;
    }
    lines += ChangeLine(statement);
    ++written;
  }
  const std::string file = PathText(new_path);
  if (!Append(new_path, lines, 0)) return Fail(error, "could not write " + file);
  const std::string old_print = KeyFingerprint(old_key), new_print = KeyFingerprint(new_key);
  report = (is_new ? "Made the new key " : "Used the new key ") + file + " (public key " + new_key + ", fingerprint " +
           new_print + ").\nThe old key (fingerprint " + old_print + ") signed \"the new key is " + new_print + "\"; " +
           std::to_string(written) + " statement(s) were written into the new key file.\nFrom now on pack with --key " +
           file +
           ": launchers that trust the old key follow the change by themselves. Put the new public key in mod.json's "
           "\"author_key\".\nKeep the old key file until every player has updated once.";
  return true;
}

// Shows the first 16 hex digits of the SHA-256 of the key's bytes in four groups, such as
// `0123-4567-89ab-cdef`. This is short enough for people to compare, but the code compares whole
// keys.
std::string KeyFingerprint(const std::string& public_key) {
  base::Bytes key;
  if (!DecodeKey(public_key, key)) return "(no key)";
  const std::string digest = update::Sha256Hex({reinterpret_cast<const char*>(key.data()), key.size()});
  return digest.substr(0, 4) + "-" + digest.substr(4, 4) + "-" + digest.substr(8, 4) + "-" + digest.substr(12, 4);
}

} // namespace engine::modcheck
