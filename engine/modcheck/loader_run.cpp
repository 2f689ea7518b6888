// Lets the game's own loader try the mod with the player's disc, and passes on what it says.
#include "engine/modcheck/internal.h"
#include "engine/modcheck/loader_message.h"
#include "engine/mods/finder.h"

#include <algorithm>
#include <unistd.h>

namespace engine::modcheck {
namespace {

namespace fs = std::filesystem;
using engine::mods::Message;
using engine::mods::ModFolder;

// A mod list that only the loader's trial reads. The folder for it is shared with other users, so the file is always a
// new one with a name that nobody can know before.
class TemporaryList {
public:
  explicit TemporaryList(std::string_view text) {
    std::error_code error;
    std::string name = (fs::temp_directory_path(error) / "modcheck_XXXXXX.ini").string();
    const int file = error ? -1 : mkstemps(name.data(), 4);
    if (file < 0) return;
    path_ = name;
    const bool is_whole = write(file, text.data(), text.size()) == static_cast<ssize_t>(text.size());
    written_ = close(file) == 0 && is_whole;
  }
  ~TemporaryList() {
    std::error_code ignored;
    if (!path_.empty()) fs::remove(path_, ignored);
  }
  TemporaryList(const TemporaryList&) = delete;
  TemporaryList& operator=(const TemporaryList&) = delete;

  bool written() const { return written_; }
  const fs::path& path() const { return path_; }

private:
  fs::path path_;
  bool written_ = false;
};

// Lists the mod and all that it can't be used without, each after what it needs itself.
class NeededMods {
public:
  explicit NeededMods(const std::vector<ModFolder>& mods) : mods_(mods) {}

  std::vector<const ModFolder*> For(const ModFolder& mod) {
    Add(mod);
    return std::move(in_order_);
  }

private:
  void Add(const ModFolder& mod) {
    if (!met_.insert(&mod).second) return;
    for (const auto* const ids : {&mod.manifest.requires_, &mod.manifest.only_with}) {
      for (const std::string& id : *ids) {
        if (const ModFolder* const needed = engine::mods::FindById(mods_, id)) Add(*needed);
      }
    }
    in_order_.push_back(&mod);
  }

  const std::vector<ModFolder>& mods_;
  std::set<const ModFolder*> met_;
  std::vector<const ModFolder*> in_order_;
};

std::string ListText(const std::vector<const ModFolder*>& mods) {
  std::string text = "profile = default\n[profile default]\n";
  for (const ModFolder* const mod : mods) text += mod->manifest.id + " = on\n";
  return text;
}

// Looks for the whole word: "moss" isn't meant by "mossling".
bool HasName(std::string_view text, std::string_view name) {
  const auto is_name_byte = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
  };
  for (std::size_t at = text.find(name); at != std::string_view::npos; at = text.find(name, at + 1)) {
    const std::size_t end = at + name.size();
    const bool starts = at == 0 || !is_name_byte(text[at - 1]);
    if (starts && (end == text.size() || !is_name_byte(text[end]))) return true;
  }
  return false;
}

bool Mentions(const std::string& text, const ModFolder& mod) {
  return HasName(text, mod.manifest.id) || HasName(text, mod.manifest.name) || HasName(text, mod.folder_name);
}

bool IsSummary(const std::string& text) { return text.starts_with("Mods on:") || text.starts_with("New mod found"); }

Severity SeverityOf(Message::Level level) {
  switch (level) {
  case Message::Problem:
    return Severity::problem;
  case Message::Warning:
    return Severity::warning;
  case Message::Note:
    break;
  }
  return Severity::note;
}

class Trial {
public:
  explicit Trial(Check& check)
      : options_(check.options), report_(check.report),
        needs_tables_(check.tally.whole_files + check.tally.entry_files + check.tally.story_files > 0),
        mods_folder_(options_.folder.parent_path()), mods_(engine::mods::FindMods(mods_folder_, of_finder_)) {}

  std::optional<engine::mods::LoadResult> Run() {
    const auto mod = std::find_if(mods_.begin(), mods_.end(),
                                  [&](const ModFolder& other) { return IsSameFolder(other.folder, options_.folder); });
    if (mod == mods_.end()) {
      return NotRun("the game's loader did not try this mod: it takes another folder beside it, which has the same id");
    }
    const TemporaryList list(ListText(NeededMods(mods_).For(*mod)));
    if (!list.written()) return NotRun("the game's loader did not try this mod: no temporary file could be written");

    engine::mods::LoadOptions load = *options_.load;
    load.mods_folder = mods_folder_;
    load.list_file = list.path();
    load.read_only = true;
    load.playthrough = false;
    load.check_tables = needs_tables_;
    load.stop = options_.stop;
    engine::mods::LoadResult result = engine::mods::Load(load);
    report_.loader_ran = true;
    for (const Message& message : result.messages) {
      if (IsAbout(*mod, message.text)) Keep(message);
    }
    if (!result.added_rows.empty() && !report_.HasPermission("adds-rows")) {
      report_.permissions.push_back({"adds-rows", "Adds new entries to the game's tables"});
    }
    return result;
  }

private:
  std::nullopt_t NotRun(const char* text) {
    report_.Warn("loader-not-run", "", 0, text);
    return std::nullopt;
  }

  // The loader also tells of the folders beside the mod. A sentence that names none of them is about the mod.
  bool IsAbout(const ModFolder& mod, const std::string& text) const {
    const auto is_same = [&](const Message& message) { return message.text == text; };
    if (IsSummary(text) || std::any_of(of_finder_.begin(), of_finder_.end(), is_same)) return false;
    return Mentions(text, mod) || std::none_of(mods_.begin(), mods_.end(), [&](const ModFolder& other) {
             return &other != &mod && Mentions(text, other);
           });
  }

  void Keep(const Message& message) {
    constexpr std::size_t kPlaceWithin = 600; // the place stands near the start, and searching more takes too long
    const MessagePlace place = FindPlace(std::string_view(message.text).substr(0, kPlaceWithin));
    report_.Add(SeverityOf(message.level), "game-loader", place.path, place.line,
                "the game's loader says: " + message.text, Category::checks);
  }

  const Options& options_;
  Report& report_;
  bool needs_tables_; // the mod needs the game's tables, or may spoil them
  fs::path mods_folder_;
  std::vector<Message> of_finder_;
  std::vector<ModFolder> mods_;
};

} // namespace

std::optional<engine::mods::LoadResult> TryLoader(Check& check) { return Trial(check).Run(); }

} // namespace engine::modcheck
