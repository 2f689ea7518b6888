/*
 * Turns a mod's folder into a zip for sharing and, if its mod.json has an "updates" link, into an
 * update file that launchers can read. `PackMod` checks the mod, judges each listed file, and only
 * then builds the zip and the update text in memory. The steps share one `PackResult`: later ones
 * read the report, size, fingerprint and zip path that earlier ones put there, so their order
 * can't be changed freely. Nothing is written to disk as a package until the update text has been
 * read back. `PackResult::Format` tells the author how it went.
 */
#include "engine/modupdate/pack.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/printable.h"
#include "base/text.h"
#include "engine/modcheck/archive.h"
#include "engine/modcheck/contents.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/junk.h"
#include "engine/modupdate/disc_copies.h"
#include "engine/modupdate/update_file.h"
#include "engine/update/download.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace engine::modcheck {
namespace {

namespace fs = std::filesystem;
using base::Fail;
using base::Fmt;

constexpr std::uint64_t kMostFileBytes = std::uint64_t{512} << 20;
// Limits the sum of the files before compression, not the size of the zip.
constexpr std::uint64_t kMostTotalBytes = std::uint64_t{1} << 30;
constexpr std::uint64_t kMostNotesFileBytes = std::uint64_t{1} << 20;
constexpr std::size_t kMostNotesBytes = 4000;
// `GameDataReasons` gets no more than these first bytes of a file; the other tests in `Judge` work
// on the whole content.
constexpr std::size_t kJudgedStart = 4096;
constexpr std::uint64_t kMostZipRatio = 100; // the safety scan takes more for a bomb

// Is filled by `ReadSigner`, and only when a key file was given. Whoever signs has to look at
// `options.key_file` first.
struct Signer {
  update::Seed secret{};
  std::string public_key;
};

// `rel` is the path inside the mod, which also becomes the path in the zip; `path` is where the
// file is read from.
struct Item {
  std::string rel;
  fs::path path;
  std::uint64_t size = 0;
};

// Gives a view without a copy, so the bytes must outlive it and stay unchanged.
std::string_view TextOf(const base::Bytes& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Makes a part of a file name: what isn't safe everywhere becomes "_".
std::string SafeFileStem(std::string_view text) {
  // The dot is handled apart from the other characters, so that a version such as "1.2.0" keeps
  // its form in the zip's name.
  std::string stem;
  for (const char c : text) stem += c == '.' ? "." : base::FileNameFor({&c, 1});
  return stem;
}

// Reads the author's key, and tells whether it may sign updates of this mod.
bool ReadSigner(const PackOptions& options, const Report& report, Signer& signer, std::string& reason) {
  if (!ReadKeyFile(options.key_file, signer.secret, signer.public_key, reason)) return false;
  std::error_code error;
  // Both paths are resolved first, so that a link or a ".." can't hide that the key lies in the
  // mod. The "/" at the end of the folder keeps a neighbour from matching: "mods/cats/key" isn't
  // inside "mods/cat".
  const std::string key = PathText(fs::weakly_canonical(options.key_file, error));
  const std::string mod = PathText(fs::weakly_canonical(options.check.folder, error)) + "/";
  if (key.starts_with(mod)) {
    return Fail(reason, "the signing key file is inside the mod's folder: the private key must never travel with the "
                        "mod. Move it somewhere else.");
  }
  if (report.has_manifest && !report.manifest.author_key.empty() && report.manifest.author_key != signer.public_key) {
    return Fail(reason, "mod.json's \"author_key\" is not this key's public half (" + signer.public_key +
                            "): launchers would refuse the update. Use the right key, or fix author_key.");
  }
  return true;
}

// Lists the mod's files, mod.json first.
std::vector<Item> ListFiles(const fs::path& mod, std::vector<std::string>& left_out) {
  std::vector<Item> items;
  base::VisitFilesBelow(mod, [&](const fs::directory_entry& entry) {
    std::error_code error;
    // A link is neither packed nor named in `left_out`. Returning true carries on with the next
    // entry.
    if (entry.is_symlink(error)) return true;
    std::string rel = PathText(entry.path().lexically_relative(mod));
    if (mods::IsJunkPath(rel)) {
      left_out.push_back(std::move(rel));
    } else {
      // When the size can't be read, `file_size` gives the largest number there is. That is above
      // `kMostFileBytes`, so `Judge` treats the file as unreadable.
      const std::uint64_t size = entry.file_size(error);
      items.push_back({std::move(rel), entry.path(), size});
    }
    return true;
  });
  // False sorts before true, so the pair puts the manifest first and the others after it by path.
  // The order therefore doesn't depend on how the file system lists them.
  const auto order = [](const Item& item) { return std::pair(item.rel != mods::kManifestFile, item.rel); };
  std::ranges::sort(items, {}, order);
  std::ranges::sort(left_out);
  return items;
}

struct PictureSize {
  std::uint32_t width = 0;
  std::uint32_t height = 0;

  bool operator==(const PictureSize&) const = default;
};

// Reads the size of the original from a picture's name. Dumps of the game's textures have it there:
// "tex1_64x32_0123456789abcdef_14.png".
std::optional<PictureSize> SizeInName(std::string_view name) {
  if (!name.starts_with("tex1_") && !name.starts_with("arb1_")) return std::nullopt;
  const char* const end = name.data() + name.size();
  PictureSize size;
  // Both prefixes are 5 characters long, so the width starts at 5. In "tex1_64x32_..." the first
  // call reads 64 and stops at "x", the second reads 32 and stops at "_". Each end is compared
  // before it is looked at, as the view has no closing zero to rely on. A number too big for 32
  // bits means no size.
  const auto [width_end, no_width] = std::from_chars(name.data() + 5, end, size.width);
  if (no_width != std::errc{} || width_end == end || *width_end != 'x') return std::nullopt;
  const auto [height_end, no_height] = std::from_chars(width_end + 1, end, size.height);
  if (no_height != std::errc{} || height_end == end || *height_end != '_') return std::nullopt;
  return size;
}

// Returns a reason only if the name holds a size and the picture has exactly that size. With
// "tex1_64x32_..." a picture of 64 x 32 is refused, while one of 128 x 64 passes as a replacement.
// A picture whose size can't be found out gives no reason here.
std::string TextureDumpReason(const std::string& path, const base::Bytes& content) {
  const std::string name = base::AsciiLower(path.substr(path.rfind('/') + 1));
  const std::optional<PictureSize> original = SizeInName(name);
  PictureSize size;
  if (!original) return {};
  if (name.ends_with(".png")) {
    Report unused;
    if (!CheckPng(path, content, {}, unused, &size.width, &size.height)) return {};
  } else if (name.ends_with(".dds") && TextOf(content).starts_with("DDS ")) {
    const base::LittleEndian header(content);
    // A DDS header has the height at byte 12 and the width after it at 16, counted from the start
    // of the file.
    size = {.width = header.U32(16), .height = header.U32(12)};
  }
  if (size.width == 0 || size != *original) return {};
  return Fmt("a %u x %u picture named like a texture the port dumped from the game, and the same size as the game's "
             "own: it looks like a straight dump (a replacement is bigger). If it is your own redrawing at the same "
             "size, pack with --allow-same-size-textures",
             size.width, size.height);
}

// Collects the reasons why a file may not be shared; none means that it may. `content` is filled
// on the way and is what `PackMod` then packs, so the bytes that were judged are the bytes that go
// into the zip.
std::vector<Refusal> Judge(const PackOptions& options, DiscCopies& disc, const Item& item, base::Bytes& content) {
  const bool is_read = item.size <= kMostFileBytes && ReadFileBytes(item.path, content, kMostFileBytes);
  std::vector<Refusal> refusals =
      GameDataReasons(item.rel, base::ByteView(content).first(std::min(content.size(), kJudgedStart)));
  const auto refuse = [&](const char* code, std::string reason) {
    refusals.push_back({item.rel, code, std::move(reason)});
  };
  // A file that is refused by its name already needs no second reason for being unreadable.
  if (!is_read && refusals.empty()) refuse("unreadable", "this file can't be read (or is too big)");
  // The tests below need content. An empty file with a harmless name therefore passes.
  if (!is_read || content.empty()) return refusals;

  if (HoldsSecretKey(TextOf(content))) {
    refuse("private-key", "it holds a private signing key: whoever gets it can publish updates in your name");
  }
  // Hashing is skipped when there is no list to compare with.
  if (!options.known_sha256.empty() && options.known_sha256.contains(update::Sha256Hex(TextOf(content)))) {
    refuse("known-hash", "its contents are a known file of the game");
  }
  if (const std::string original = disc.OriginalOf(item.rel, content); !original.empty()) {
    refuse("same-as-disc", "this is an unchanged copy of " + original + ": share only what you changed");
  }
  const std::string dump = options.allow_same_size_textures ? "" : TextureDumpReason(item.rel, content);
  if (!dump.empty()) refuse("texture-dump", dump);
  return refusals;
}

// Says why the mod can't be packed, or nothing when it can.
std::string Verdict(const PackOptions& options, const PackResult& result, std::uint64_t total) {
  const Report& report = result.report;
  if (!report.has_manifest) return "mod.json is not usable (see the problems above)";
  if (const std::size_t problems = report.Count(Severity::problem); problems > 0) {
    const bool unsafe = report.Count(Severity::problem, Category::safety) > 0;
    return Fmt("the checker found %zu problem(s)%s", problems,
               unsafe ? ", some of them about safety (a mod with those is never packed)" : "");
  }
  // One file can have several refusals, so paths are counted once: a file refused as both
  // "private-key" and "known-hash" counts as 1.
  std::set<std::string> refused;
  for (const Refusal& refusal : result.refused) refused.insert(refusal.path);
  if (!refused.empty()) return Fmt("%zu file(s) are game data or a player's own files", refused.size());
  if (options.strict && report.Count(Severity::warning) > 0) return "there are warnings and --strict was given";
  // This must refuse, since `PackMod` stops keeping contents above the limit and the entries would
  // be incomplete.
  return total > kMostTotalBytes ? "the mod is bigger than the port accepts" : "";
}

// Makes the zip. Returns false, with a reason, when no launcher would take it.
bool MakeSafeZip(const std::vector<PackedFile>& entries, base::Bytes& zip, PackResult& result) {
  // Scans the finished zip as a downloaded one would be, and names the first finding if it fails.
  // Only a zip that passes sets `size` and `sha256`, which `UpdateText` needs afterwards.
  zip = MakeZip(entries, kMostZipRatio);
  Report scan;
  if (!ScanZip(zip, {}, scan)) {
    const Finding finding = scan.findings.empty() ? Finding{.text = "?"} : scan.findings[0];
    return Fail(result.reason, "the zip made here fails its own safety scan: " +
                                   (finding.path.empty() ? "" : finding.path + ": ") + finding.text);
  }
  result.size = zip.size();
  result.sha256 = update::Sha256Hex(TextOf(zip));
  return true;
}

// Tells whether players can read the text. In another encoding they would see nonsense.
bool IsUtf8Text(std::string_view text) {
  while (!text.empty()) {
    const auto [character, size] = base::NextCharacter(text);
    if (character == 0) return false;
    text.remove_prefix(size);
  }
  return true;
}

// Returns the start of the mod's change log.
std::string NotesOf(const fs::path& mod) {
  // The first of these that has text wins; an empty CHANGES.md doesn't hide a filled CHANGES.txt.
  for (const char* name : {"CHANGES.md", "CHANGES.txt", "CHANGES", "CHANGELOG.md", "CHANGELOG.txt", "CHANGELOG"}) {
    std::error_code error;
    const auto text = base::ReadTextFile(mod / name, kMostNotesFileBytes, error);
    if (text && !text->empty()) return std::string(base::StartOf(*text, kMostNotesBytes));
  }
  return {};
}

// Needs `result.zip` to be set, since the address ends with the zip's file name. A missing or
// plain http base doesn't stop the packing; it leaves a note for the author.
std::string ZipAddress(const PackOptions& options, PackResult& result) {
  if (options.url_base.empty()) {
    result.notes.push_back("The update file's \"url\" is empty: put the address the zip will have after you upload it "
                           "there (or pack again with --url-base).");
    return {};
  }
  const std::string url =
      options.url_base + (options.url_base.ends_with('/') ? "" : "/") + PathText(result.zip.filename());
  if (!base::AsciiLower(url).starts_with("https://")) {
    result.notes.push_back("Warning: the update file's \"url\" is not https://, so the launcher will refuse it.");
  }
  return url;
}

std::string SignUpdate(const UpdateFile& file, const PackOptions& options, const Signer& signer,
                       std::vector<std::string>& notes) {
  // Earlier key changes are kept with the key file and go into the signed text, so that launchers
  // which know an older key can follow to this one.
  const std::vector<KeyChange> changes = ReadKeyChanges(options.key_file);
  std::string key;
  std::string text = SignedUpdateText(file, signer.secret, key, changes);
  if (!changes.empty()) {
    notes.push_back("The update file carries " + std::to_string(changes.size()) +
                    " key change statement(s): launchers that trust an earlier key of yours accept this one.");
  }
  notes.push_back("The update file is signed with the key " + key + " (fingerprint " + KeyFingerprint(key) +
                  "). Launchers pin this key the first time they install the mod: always sign with the same key.");
  return text;
}

// Serves both the file that is written and the comparison with the "updates" link, so the two
// can't drift apart.
std::string UpdateFileName(const mods::Manifest& manifest) { return SafeFileStem(manifest.id) + ".update.json"; }

// Returns the text of the update file, or nothing when the mod has no address for its updates.
std::string UpdateText(const PackOptions& options, const Signer& signer, PackResult& result) {
  const mods::Manifest& manifest = result.report.manifest;
  if (manifest.updates.empty()) {
    if (!options.key_file.empty()) {
      result.notes.push_back("A signing key was given but mod.json has no \"updates\" link, so no update file was "
                             "written.");
    }
    return "";
  }
  UpdateFile file{.id = manifest.id, .version = manifest.version, .sha256 = result.sha256};
  file.notes = options.notes.empty() ? NotesOf(options.check.folder) : options.notes;
  file.url = ZipAddress(options, result);
  file.size = result.size;
  file.games = manifest.game;
  // A report can name the same permission more than once, while the update file lists each code
  // once. The list has to come from the checker's report, because `CompareMod` refuses a download
  // that needs more than its update file says.
  for (const Permission& permission : result.report.permissions) {
    if (std::ranges::find(file.permissions, permission.code) == file.permissions.end()) {
      file.permissions.push_back(permission.code);
    }
  }
  // The "/" makes the whole file name count: for the id "cat", a link that ends with
  // "bobcat.update.json" doesn't match.
  if (const std::string name = UpdateFileName(manifest); !manifest.updates.ends_with("/" + name)) {
    result.notes.push_back("Launchers look for the update file at " + manifest.updates + ": rename " + name +
                           " to match before you upload it.");
  }
  if (!options.key_file.empty()) return SignUpdate(file, options, signer, result.notes);
  result.notes.push_back("The update file is NOT signed (no --key): the launcher will not install updates from it. "
                         "Players can still install the zip by hand.");
  return UpdateJson(file);
}

// A failure here doesn't undo the packing, as the zip is already in its place. `update_file` then
// stays empty, and `Format` doesn't mention it.
void WriteUpdateFile(const std::string& text, PackResult& result) {
  const fs::path path = result.zip.parent_path() / UpdateFileName(result.report.manifest);
  if (const std::error_code error = base::ReplaceFile(path, text)) {
    // The other notes were about the update file.
    result.notes = {"The update file could not be written to " + PathText(path) + ": " + error.message() + "."};
  } else {
    result.update_file = path;
  }
}

fs::path ZipPath(const PackOptions& options, const mods::Manifest& manifest) {
  fs::path folder = options.out_folder.empty() ? options.check.folder.parent_path() : options.out_folder;
  // A mod folder given as a bare name has no parent path, so the zip goes to the current folder.
  // The id "cat" with version "1.2" gives "cat-1.2.zip", and without a version "cat.zip".
  if (folder.empty()) folder = ".";
  std::error_code error; // shows when the zip is written
  fs::create_directories(folder, error);
  const std::string version = manifest.version.empty() ? "" : "-" + SafeFileStem(manifest.version);
  return folder / (SafeFileStem(manifest.id) + version + ".zip");
}

} // namespace

PackResult PackMod(const PackOptions& options) {
  PackResult result;
  result.report = CheckMod(options.check);
  const auto stop = [&](std::string reason) {
    result.reason = std::move(reason);
    return result;
  };
  const fs::path& mod = options.check.folder;
  const mods::Manifest& manifest = result.report.manifest;
  if (!base::IsFolder(mod)) return stop("there is no folder " + PathText(mod));
  Signer signer;
  // `ReadSigner` puts its reason straight into `result`, so there is nothing left for `stop` to
  // do.
  if (!options.key_file.empty() && !ReadSigner(options, result.report, signer, result.reason)) return result;

  DiscCopies disc(options.disc);
  // Puts the files in one folder named after the id, as in "cat/mod.json". Without a manifest the
  // name doesn't matter, since `Verdict` refuses.
  const std::string top = result.report.has_manifest ? manifest.id + "/" : "";
  std::vector<PackedFile> entries;
  std::uint64_t total = 0;
  for (const Item& item : ListFiles(mod, result.left_out)) {
    base::Bytes content;
    std::vector<Refusal> refusals = Judge(options, disc, item, content);
    std::ranges::move(refusals, std::back_inserter(result.refused));
    // Moving the refusals out empties their texts but not the vector, so its length still tells
    // whether there were some. A refused file doesn't end the loop, which lets the author see the
    // refusals for the whole mod at once.
    if (!refusals.empty()) continue;
    result.files.push_back(item.rel);
    total += content.size();
    // Above the limit contents are dropped to save memory, but `total` goes on growing. After 900
    // MB, a file of 200 MB makes 1100 MB, more than the 1024 MB allowed, so neither it nor later
    // files are kept.
    if (total <= kMostTotalBytes) entries.push_back({top + item.rel, std::move(content)});
  }
  if (std::string reason = Verdict(options, result, total); !reason.empty()) return stop(std::move(reason));

  base::Bytes zip;
  if (!MakeSafeZip(entries, zip, result)) return result;
  // The path comes before the update text, which contains the zip's name. The failures below clear
  // it again, so that the result doesn't name a zip that was never written.
  result.zip = ZipPath(options, manifest);
  const std::string update = UpdateText(options, signer, result);
  UpdateFile written;
  // Reads the text back with the same function that launchers use. Without an update text,
  // `written` keeps its empty notes, which pass the UTF-8 test below.
  if (std::string why; !update.empty() && !ParseUpdateFile(update, written, why)) {
    result.zip.clear();
    return stop("launchers couldn't read the update file: " + why + " (are the notes too long?)");
  }
  if (!IsUtf8Text(written.notes)) {
    result.zip.clear();
    return stop("the notes on what is new aren't UTF-8 text: save the mod's change log (CHANGES.md) as UTF-8");
  }
  // An error code counts as true when something failed. The zip goes first, so a failed write
  // can't leave a new update file that points to a missing zip.
  if (base::ReplaceFile(result.zip, zip, ".part")) return stop("could not write " + PathText(result.zip));
  if (!update.empty()) WriteUpdateFile(update, result);
  result.ok = true;
  return result;
}

std::string PackResult::Format() const {
  std::string text = report.Format();
  if (!refused.empty()) {
    text += "\nREFUSED (game data or a player's own files: these can never go in a shared mod)\n";
  }
  for (const Refusal& refusal : refused) {
    text += "  " + refusal.path + ": " + refusal.reason + " [" + refusal.code + "]\n";
  }
  if (!left_out.empty()) text += "\nLEFT OUT (editor and system leftovers)\n";
  for (const std::string& path : left_out) text += "  " + path + "\n";
  for (const std::string& note : notes) text += "\n" + note;
  // The refusals, leftovers and notes above are shown for a failed run too, since they often
  // explain the reason given here.
  if (!ok) return text + "\n\nNothing was packed: " + reason + "\n";
  text += base::Fmt("\n\nPacked %zu file(s) into %s\n  size %llu bytes, sha256 %s\n", files.size(),
                    PathText(zip).c_str(), static_cast<unsigned long long>(size), sha256.c_str());
  if (!update_file.empty()) {
    text += "  update file: " + PathText(update_file) +
            " (upload it next to the zip; the mod's \"updates\" link must point at it)\n";
  }
  return text;
}

} // namespace engine::modcheck
