#include "engine/modupdate/trust.h"

#include "base/fail.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace engine::modupdate {
namespace {

using base::Fail;
using base::Fmt;
using i18n::Tr;
using i18n::TrLater;
using modcheck::KeyFingerprint;

constexpr std::string_view kHttps = "https://", kHttp = "http://";

struct Meaning {
  std::string_view code;
  const char* text;
};
constexpr std::array<Meaning, 8> kPermissions = {{
    {"scripts",
     TrLater("Runs Luau scripts in the game's sandbox (they can read and change what the game offers them, nothing "
             "else)")},
    {"adds-rows", TrLater("Adds new entries to the game's tables (new Vorling, moves, items)")},
    {"adds-story", TrLater("Adds or changes story rooms, scripts or objects")},
    {"update-link", TrLater("Has an update link: the launcher may ask that address for newer versions")},
    {"replaces-files", TrLater("Replaces game files (whole files, or files inside the game's archives)")},
    {"changes-tables", TrLater("Changes numbers in the game's tables (stats, moves, trainers, shops...)")},
    {"textures", TrLater("Replaces pictures (textures)")},
    {"text-changes", TrLater("Rewrites game message text")},
}};

bool IsThisComputer(const std::string& url) {
  const std::string host = HostOf(url);
  const std::string_view name = std::string_view(host).substr(0, host.find(':'));
  return name == "127.0.0.1" || name == "localhost";
}

bool HoldsPassword(const std::string& url) {
  const std::size_t path = std::min(url.find('/', kHttps.size()), url.size());
  return url.find('@') < path;
}

void AddIfNew(std::vector<std::string>& codes, const std::string& code) {
  if (std::ranges::find(codes, code) == codes.end()) codes.push_back(code);
}

TrustVerdict Refused(std::string text) { return {.kind = TrustVerdict::refused, .text = std::move(text)}; }

} // namespace

bool AllowLocalForTests() {
  const char* const value = std::getenv("ZORV_MODUPDATE_ALLOW_LOCAL");
  return value != nullptr && std::string_view(value) == "1";
}

std::string HostOf(const std::string& url) {
  const std::size_t scheme = url.find("://");
  if (scheme == url.npos) return {};
  const std::string server = url.substr(scheme + 3, url.find_first_of("/?#", scheme + 3) - (scheme + 3));
  return server.substr(server.rfind('@') + 1);
}

bool UrlAllowed(const std::string& url, std::string& why) {
  const std::string lower = base::AsciiLower(url);
  if (lower.starts_with(kHttps)) {
    if (HostOf(url).empty()) return Fail(why, "the address has no server name");
    return !HoldsPassword(url) || Fail(why, "the address has a name and password in it");
  }
  const bool is_http = lower.starts_with(kHttp);
  if (is_http && AllowLocalForTests() && IsThisComputer(lower)) return true;
  return Fail(why, is_http ? "only https:// addresses are used for mod updates (this one is http://, which anyone on "
                             "the way could change)"
                           : "only https:// addresses are used for mod updates");
}

TrustVerdict EvaluateTrust(const modcheck::UpdateFile& file, const std::string& mod_id, const std::string& pinned_key,
                           const std::string& author_key) {
  if (!mod_id.empty() && !base::SameIgnoringCase(file.id, mod_id)) {
    return Refused("This update file is for another mod (\"" + file.id + "\"), not \"" + mod_id + "\". Refused.");
  }
  if (!file.signed_) {
    return Refused("The update file isn't signed, so the launcher can't tell that it comes from the mod's author. "
                   "Refused. (Mods without signing still work when you install them by hand; they just can't update "
                   "themselves.)");
  }
  if (!file.signature_ok) {
    return Refused("The update file's signature is wrong: it was changed after the author signed it, or it was signed "
                   "by someone else. Refused.");
  }

  const std::string& signer = file.public_key;
  std::string old_key; // the first that differs
  bool handed_over = true;
  for (const std::string& known : {pinned_key, author_key}) {
    if (known.empty() || known == signer) continue;
    if (old_key.empty()) old_key = known;
    handed_over = handed_over && KeyChainReaches(file.key_changes, known, signer);
  }
  const std::string now = KeyFingerprint(signer), before = KeyFingerprint(old_key);
  if (!handed_over) {
    return {TrustVerdict::different_key,
            Fmt(Tr("This update is signed with a DIFFERENT key (%s) than the one the mod's author used before (%s), "
                   "and the old key did not announce the change. That can mean the author lost the old key, or that "
                   "the mod changed hands, or that someone is pretending to be the author. Only go on if the author "
                   "told you, by a way you trust, that the new key is %s. Nothing is installed until you confirm."),
                now.c_str(), before.c_str(), now.c_str()),
            old_key, signer};
  }
  if (!old_key.empty()) {
    return {TrustVerdict::planned_change,
            "The author changed their signing key as planned: the old key " + before + " signed \"the new key is " +
                now + "\". This update is signed with the new key, which will be kept from now on.",
            old_key, signer};
  }
  if (!pinned_key.empty()) {
    return {TrustVerdict::same_key, "Signed with the author's key " + now + " (the same one as before).", "", ""};
  }
  return {TrustVerdict::first_use,
          "First update of this mod from the launcher: the author's key " + now +
              " will be remembered, and later updates must be signed with the same key.",
          "", ""};
}

TrustVerdict WithoutKnownKeys(const std::string& signer, const std::filesystem::path& unusable_file) {
  return {TrustVerdict::different_key,
          Fmt(Tr("The file with the authors' keys that the launcher has remembered is unusable (%s), so it can't tell "
                 "whether this update is signed with the same key as before. Only go on if the author told you, by a "
                 "way you trust, that the key is %s. Nothing is installed until you confirm. Delete that file to be "
                 "asked as for a first update again."),
              unusable_file.c_str(), KeyFingerprint(signer).c_str()),
          "", signer};
}

std::string PermissionText(const std::string& code) {
  const auto meaning = std::ranges::find(kPermissions, code, &Meaning::code);
  return meaning == kPermissions.end() ? code : Tr(meaning->text);
}

std::vector<std::string> PermissionTexts(const std::vector<std::string>& codes) {
  std::vector<std::string> texts;
  for (const std::string& code : codes) texts.push_back(PermissionText(code));
  return texts;
}

std::vector<std::string> AddedPermissions(const std::vector<std::string>& old_codes,
                                          const std::vector<std::string>& new_codes) {
  std::vector<std::string> added;
  for (const std::string& code : new_codes) {
    if (std::ranges::find(old_codes, code) == old_codes.end()) AddIfNew(added, code);
  }
  return added;
}

std::vector<std::string> PermissionCodes(const modcheck::Report& report) {
  std::vector<std::string> codes;
  for (const modcheck::Permission& permission : report.permissions) AddIfNew(codes, permission.code);
  return codes;
}

} // namespace engine::modupdate
