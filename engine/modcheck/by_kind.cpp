// Checks each file by its kind and counts what the mod consists of.
#include "base/text.h"
#include "engine/hdtex/pack.h"
#include "engine/json/json.h"
#include "engine/modcheck/contents.h"
#include "engine/modcheck/internal.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/layout.h"

namespace engine::modcheck {
namespace {

constexpr std::size_t kMostScriptBytes = 256 << 10;
constexpr std::uint64_t kMostScripts = 32;
constexpr std::size_t kMostTextBytes = 4 << 20;

// Handles one file and adds what it finds to the tally and report that all files share. It keeps
// references to the path and the bytes, and text_ views those same bytes, so both must outlive it.
class FileOfKind {
public:
  FileOfKind(Check& check, const std::string& path, const base::Bytes& bytes)
      : check_(check), tally_(check.tally), report_(check.report), path_(path), bytes_(bytes),
        text_(reinterpret_cast<const char*>(bytes.data()), bytes.size()) {
    std::string rest;
    // An empty game_ marks a shared file; Count and RunScript rely on that.
    if (!engine::mods::SplitGameFolder(path, game_, rest)) game_.clear();
    const std::string below = engine::mods::StripGameFolder(path);
    // "data/a.json" gives "data". Without a slash, find returns npos and the whole name is taken,
    // so a file at the top has its own name here.
    top_ = below.substr(0, below.find('/'));
    lower_top_ = base::AsciiLower(top_);
  }

  void Run(Kind kind) {
    switch (kind) {
    case Kind::Manifest:
      CheckJsonLimits(path_, text_, check_.limits, report_);
      break;
    case Kind::JsonData:
      RunJson();
      break;
    case Kind::Script:
      RunScript();
      break;
    case Kind::StoryScript:
      RunText(Severity::problem);
      break;
    case Kind::Text:
      RunText(Severity::warning);
      break;
    case Kind::PngPicture:
      CheckPng(path_, bytes_, check_.limits, report_);
      // A PNG elsewhere has its format checked but isn't judged as a texture, whereas a DDS is
      // judged as one wherever it lies.
      if (lower_top_ == "textures") RunTexture();
      break;
    case Kind::DdsPicture:
      CheckDds(path_, bytes_, check_.limits, report_);
      RunTexture();
      break;
    case Kind::Sound:
      Count("sounds", tally_.sound_files);
      break;
    case Kind::GameEntry:
      RunGameEntry();
      break;
    case Kind::GameFile:
      Count("files", tally_.whole_files);
      break;
    case Kind::Other:
      report_.Warn("unknown-kind", path_, 0, "the port does not read this kind of file here; it is ignored");
      break;
    }
  }

private:
  void Count(const char* kind, std::uint64_t& files) {
    // A set, so each game stands once for a kind, however many files it has. Shared files add the
    // empty name.
    tally_.kind_games[kind].insert(game_);
    ++files;
  }

  // A picture whose name is no texture's may still be used by the mod's data files. Their check then takes this remark
  // back.
  void RunTexture() {
    if (engine::hdtex::PictureName(path_)) return Count("textures", tally_.texture_files);
    report_.Warn("unknown-kind", path_, 0,
                 "the name doesn't say which texture this picture replaces, as \"tex1_128x64_00a1b2c3d4e5f607_14.png\" "
                 "does; it is ignored");
  }

  void RunJson() {
    if (!CheckJsonLimits(path_, text_, check_.limits, report_)) return;
    // Added before the test, so the file that passes the total is itself left unparsed and
    // uncounted, like those after it.
    tally_.json_bytes += text_.size();
    if (tally_.HasTooMuchJson()) return;
    if (lower_top_ == "data") {
      Count("data", tally_.data_files);
      // Data files leave here; the plain syntax check below is for other JSON.
      return CheckDataFile(check_.options.rules, report_, path_, text_, tally_.data_summary);
    }
    engine::json::Reader reader{text_};
    // The value is thrown away; only whether the text can be read matters. A file with an error is
    // still counted below.
    engine::json::Value ignored;
    if (!reader.Document(ignored)) {
      std::string message;
      const std::int32_t line = SplitReaderError(reader.error, message);
      report_.Problem("json-invalid", path_, line, "this is not valid JSON: " + message);
    }
    if (lower_top_ == "sounds") {
      Count("sounds", tally_.sound_files);
    } else if (path_.find('/') != std::string::npos) {
      // JSON at the very top of the mod belongs to no kind and isn't counted.
      Count("story", tally_.story_files);
    }
  }

  void RunScript() {
    if (text_.size() > kMostScriptBytes) {
      // A script that is too big still counts towards the limit on their number, but its game
      // isn't noted, as Count is passed by.
      ++tally_.script_files;
      return report_.Problem("lua-too-big", path_, 0,
                             Fmt("this script is %zu KB; the game reads scripts up to %zu KB and switches the mod's "
                                 "scripts off for a bigger one",
                                 text_.size() / 1024, kMostScriptBytes / 1024));
    }
    Count("scripts", tally_.script_files);
    if (base::AsciiLower(path_).ends_with(".lua")) {
      report_.Note("lua-old-name", path_, 0,
                   "the older .lua name: it still runs, as Luau (not Lua 5.4). Rename it to .luau");
    }
    // The last argument is true for a shared script in a mod whose tally names another game.
    CheckLuaFile(check_.options.rules, report_, path_, text_, game_.empty() && tally_.names_other_game);
  }

  void RunText(Severity if_too_big) {
    // Exactly 4 MB still passes. The caller picks the severity: a problem for a story script, a
    // warning for other text.
    if (text_.size() <= kMostTextBytes) return;
    report_.Add(if_too_big, "text-too-big", path_, 0, "this text file is over 4 MB", Category::checks);
  }

  void RunGameEntry() {
    // Compares the name as it is written, unlike the tests on lower_top_, so "FSYS" would count as
    // story.
    top_ == "fsys" ? Count("entries", tally_.entry_files) : Count("story", tally_.story_files);
    const GameRules* const rules = check_.options.rules;
    // Both the rules and this one function may be absent. An empty file isn't handed over.
    if (rules != nullptr && rules->check_story_file && !bytes_.empty()) rules->check_story_file(path_, bytes_, report_);
  }

  Check& check_;
  Tally& tally_;
  Report& report_;
  const std::string& path_;
  const base::Bytes& bytes_;
  std::string_view text_;
  std::string game_; // the game folder that it lies in, in capitals; empty for a shared file
  std::string top_;  // the folder that tells the kind
  std::string lower_top_;
};

} // namespace

void CheckByKind(Check& check, Kind kind, const FileInfo& file, const base::Bytes& bytes) {
  FileOfKind(check, file.rel, bytes).Run(kind);
}

// Call it once all files have gone through CheckByKind, or the count is too low. 32 scripts pass,
// 33 are a problem.
void CheckScriptCount(Check& check) {
  const std::uint64_t count = check.tally.script_files;
  if (count <= kMostScripts) return;
  check.report.Problem("lua-too-many", "scripts", 0,
                       Fmt("the mod has %zu script files; the game reads at most %zu and uses none of them otherwise",
                           static_cast<std::size_t>(count), static_cast<std::size_t>(kMostScripts)));
}

} // namespace engine::modcheck
