/*
 * Fetches an author's update file, judges it against the installed mod, then downloads and checks
 * the zip it names. `FetchOffer` comes first; its caller has to weigh `error` and `trust` in the
 * `Offer`, because `Download` looks at neither. `Download` passes one `Staged` through its steps
 * in a fixed order, and the first refusal ends the work. What was fetched stays in a staging
 * folder of its own, after a refusal too, until the caller hands the `Staged` to `DropStaged`.
 */
#include "engine/modupdate/offer.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/modcheck/archive.h"
#include "engine/modcheck/shared.h"
#include "engine/modupdate/internal.h"
#include "engine/update/download.h"

#include <atomic>
#include <chrono>

namespace engine::modupdate {
namespace {

namespace fs = std::filesystem;
using modcheck::Fmt;
using modcheck::Severity;
using modcheck::UpdateFile;

constexpr std::uint64_t kMostUpdateFileBytes = 65536;
constexpr std::int32_t kUpdateFileTimeout = 15000, kZipTimeout = 30000; // ms
constexpr char kNoVirusScan[] =
    "no system virus scan is available on this system; only the launcher's own checks were made";

// `https_only` follows the given address: one that starts with https in capitals or small letters
// sets it, and a plain http address leaves it off.
update::FetchOptions OptionsFor(const std::string& url, std::uint64_t max_bytes, std::int32_t timeout) {
  return {.max_bytes = max_bytes,
          .user_agent = "ZORVPortModUpdater/1",
          .timeout_ms = timeout,
          .https_only = base::AsciiLower(url).starts_with("https://")};
}

// Puts the scheme in small letters, since downloads know no others.
std::string WithLowerScheme(const std::string& url) {
  // Without a colon `find` gives `npos`, which `min` turns into the text's length, so `substr`
  // can't throw. The part from the colon on is kept as it is, since a path can depend on its
  // capitals: "HTTPS:" becomes "https:", but "/Mod.zip" keeps its "M".
  const std::size_t end = std::min(url.find(':'), url.size());
  return base::AsciiLower(url.substr(0, end)) + url.substr(end);
}

// Returns a new folder for each download, since several can run at the same time.
fs::path StagingFolder(const Folders& folders, const std::string& id) {
  static std::atomic<std::uint32_t> counter{0};
  // The time part starts again after a tenth of a second (100,000,000 ns), so it is the counter
  // that keeps names apart within one run. The time makes a clash with a folder left by an earlier
  // run unlikely.
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  const auto nanoseconds = std::chrono::duration_cast<std::chrono::nanoseconds>(now).count();
  return folders.Temp() / (id + "-" + std::to_string(nanoseconds % 100'000'000) + "-" + std::to_string(counter++));
}

// Judges the update file's key against the one pinned for the mod. If the key store couldn't be
// used, an empty `pinned` doesn't prove that the mod has no known key, so a verdict that would
// pass as a first use or a planned change is replaced by the one from `WithoutKnownKeys`. Verdicts
// of other kinds are returned unchanged.
TrustVerdict TrustIn(const UpdateFile& file, const std::string& mod_id, const std::string& author_key,
                     const KeyStore& key_store) {
  const std::string pinned = key_store.Pinned(mod_id.empty() ? file.id : mod_id);
  const TrustVerdict verdict = EvaluateTrust(file, mod_id, pinned, author_key);
  const bool passes = verdict.kind == TrustVerdict::first_use || verdict.kind == TrustVerdict::planned_change;
  const bool is_in_doubt = passes && pinned.empty() && !key_store.unusable_file.empty();
  return is_in_doubt ? WithoutKnownKeys(file.public_key, key_store.unusable_file) : verdict;
}

// Each step of a download returns the sentence with which it refuses, or nothing when all is well.

std::string FetchZip(const UpdateFile& file, const fs::path& zip,
                     const std::function<bool(std::uint64_t, std::uint64_t)>& progress) {
  std::string why;
  if (!UrlAllowed(file.url, why)) return why;
  // The limit is the size the update file states, so a server that sends more is cut off at that
  // point. A shorter download gets past this step and is caught by `CompareWithFile`.
  update::FetchOptions options = OptionsFor(file.url, std::min(file.size, kMostDownloadBytes), kZipTimeout);
  options.progress = progress;
  if (update::FetchToFile(WithLowerScheme(file.url), zip, options, why)) return {};
  return why == update::kStopped ? "Cancelled." : "The download failed: " + why;
}

// Compares the size first, which gives a clearer message than a wrong fingerprint. A size that
// can't be read is reported as 0 bytes, and a zip that can't be hashed is refused like one that
// doesn't match. The stated fingerprint may have capital letters.
std::string CompareWithFile(const UpdateFile& file, const fs::path& zip) {
  std::error_code error;
  const std::uintmax_t size = fs::file_size(zip, error);
  if (error || size != file.size) {
    return "The download is " + std::to_string(error ? 0 : size) + " bytes but the update file says " +
           std::to_string(file.size) + ". Refused.";
  }
  std::string digest, why;
  if (update::Sha256File(zip, digest, why) && digest == base::AsciiLower(file.sha256)) return {};
  return "The download's sha256 fingerprint doesn't match the one in the signed update file, so it is not the file the "
         "author published. Refused.";
}

std::string UnpackAndCheck(const modcheck::Options& options, const fs::path& zip, Staged& staged) {
  base::Bytes bytes;
  if (!modcheck::ReadFileBytes(zip, bytes, kMostDownloadBytes)) return "The download couldn't be read back.";
  const bool good = modcheck::CheckAndExtractArchive(bytes, staged.mod, options, {}, staged.report);
  // The checker may report another folder than the one it was told to unpack to; from here on
  // `staged.mod` has to name the one where the mod really lies.
  if (!staged.report.folder.empty()) staged.mod = staged.report.folder;
  staged.permissions = PermissionCodes(staged.report);
  if (good) return {};
  // A stopped check also comes back as not good, so this is asked before the findings are blamed.
  if (options.IsStopped()) return "Cancelled.";
  staged.report_text = staged.report.Format();
  return "The safety scan or the checker found problems in the download, so it was not installed (details below).";
}

// Compares the mod with what the author signed: the update file.
std::string CompareMod(const UpdateFile& file, const Staged& staged) {
  if (!staged.report.has_manifest) return "The downloaded mod has no usable mod.json. Refused.";
  const mods::Manifest& manifest = staged.report.manifest;
  if (!base::SameIgnoringCase(manifest.id, file.id)) {
    return "The downloaded mod's id (\"" + manifest.id + "\") isn't the one in the update file (\"" + file.id +
           "\"). Refused.";
  }
  if (manifest.version != file.version) {
    return "The downloaded mod says version " + manifest.version + " but the update file says " + file.version +
           ". Refused.";
  }
  // Gives what the mod needs beyond the signed list. The order matters: the first list is what is
  // already known, the second is searched for additions. If the file lists A and the mod needs A
  // and B, B is the reason to refuse.
  const std::vector<std::string> concealed = AddedPermissions(file.permissions, staged.permissions);
  if (!concealed.empty()) {
    return Fmt(i18n::Tr("The update file leaves out permissions the mod really needs (%s). Refused."),
               base::Join(PermissionTexts(concealed), "; ").c_str());
  }
  if (!manifest.author_key.empty() && manifest.author_key != file.public_key) {
    return "The mod names a different author key than the one that signed the update file. Refused.";
  }
  return {};
}

// Lists what is worth reading before the install.
std::string Remarks(const modcheck::Report& report) {
  std::string text;
  for (const modcheck::Finding& finding : report.findings) {
    // Notes are left out. A finding without a path loses its line number too, since a line means
    // nothing without its file.
    if (finding.severity == Severity::note) continue;
    const std::string line = finding.line > 0 ? " line " + std::to_string(finding.line) : "";
    text += "warning " + (finding.path.empty() ? "" : finding.path + line + ": ") + finding.text + "\n";
  }
  return text;
}

} // namespace

// Returns early with `error` set when a step fails, so the fields after that step keep their
// defaults. A refused download address or size still leaves `file`, `trust` and `newer` filled in.
// An untrusted key is not an error here: it shows in `trust` alone.
Offer FetchOffer(const std::string& url, const std::string& mod_id, const std::string& installed_version,
                 const fs::path& mod_folder, const std::string& author_key, const KeyStore& key_store,
                 const modcheck::GameRules* rules, const std::function<bool()>& cancelled) {
  Offer offer{.installed_version = installed_version};
  if (!UrlAllowed(url, offer.error)) return offer;
  std::string text, why;
  update::FetchOptions options = OptionsFor(url, kMostUpdateFileBytes, kUpdateFileTimeout);
  options.progress = [&](std::uint64_t, std::uint64_t) { return !cancelled || !cancelled(); };
  if (!update::FetchToString(WithLowerScheme(url), options, text, why)) {
    offer.error = "Couldn't get the update file from " + HostOf(url) + ": " + why;
    return offer;
  }
  if (!modcheck::ParseUpdateFile(text, offer.file, why)) {
    offer.error = "The update file from " + HostOf(url) + " can't be used: " + why;
    return offer;
  }

  const UpdateFile& file = offer.file;
  offer.trust = TrustIn(file, mod_id, author_key, key_store);
  // A mod that isn't installed has no version to compare, so whatever is offered counts as newer.
  offer.newer = installed_version.empty() || mods::CompareVersions(file.version, installed_version) > 0;
  if (!UrlAllowed(file.url, why)) {
    offer.error = "The update file names a download address that isn't allowed: " + why + ".";
    return offer;
  }
  if (file.size == 0 || file.size > kMostDownloadBytes) {
    offer.error = "The update file's download size isn't acceptable (" + std::to_string(file.size) +
                  " bytes; the most the launcher takes is 512 MB).";
    return offer;
  }
  // Without rules or an installed folder the current permissions stay empty, and the offer's
  // permissions are then compared with an empty list.
  if (rules != nullptr && !mod_folder.empty()) {
    offer.current_permissions =
        PermissionCodes(modcheck::CheckMod({.folder = mod_folder, .rules = rules, .stop = cancelled}));
  }
  offer.added_permissions = AddedPermissions(offer.current_permissions, file.permissions);
  return offer;
}

// Runs the steps one after another, each only while `error` is empty. The fingerprint has to be
// compared before unpacking, so that the archive code never gets a file other than the one the
// update file describes. The folder is kept on failure as well.
Staged Download(const Folders& folders, const Offer& offer, const modcheck::GameRules* rules,
                const std::function<bool(std::uint64_t, std::uint64_t)>& progress) {
  const UpdateFile& file = offer.file;
  Staged staged{.folder = StagingFolder(folders, file.id), .scan = kNoVirusScan};
  staged.mod = staged.folder / "mod";
  const fs::path zip = staged.folder / "download.zip";
  // The check has no byte count of its own, so it asks `progress` with the full size and 0 as the
  // second number; false stops it.
  const modcheck::Options check{
      .rules = rules, .mods_folder = folders.mods, .stop = [&] { return progress && !progress(file.size, 0); }};
  staged.error = FetchZip(file, zip, progress);
  if (staged.error.empty()) staged.error = CompareWithFile(file, zip);
  if (staged.error.empty()) staged.error = UnpackAndCheck(check, zip, staged);
  if (staged.error.empty()) staged.error = CompareMod(file, staged);
  staged.ok = staged.error.empty();
  if (staged.ok) staged.report_text = Remarks(staged.report);
  return staged;
}

// An empty `folder` means that nothing was staged. A failed delete isn't reported, so files can
// remain.
void DropStaged(const Staged& staged) {
  std::error_code unused;
  if (!staged.folder.empty()) fs::remove_all(staged.folder, unused);
}

} // namespace engine::modupdate
