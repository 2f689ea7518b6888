// Lets the game's side make rows and disc files from the mods' content.
#include "engine/mods/loader.h"
#include "platform/disc/overlay.h"

#include <algorithm>

namespace engine::mods {
namespace {

constexpr std::string_view kSeparator = ", ";

// Compares whole ids, so "ab" isn't found in "abc, d".
bool HasId(std::string_view ids, std::string_view id) {
  for (;;) {
    const std::size_t end = ids.find(kSeparator);
    if (ids.substr(0, end) == id) return true;
    if (end == std::string_view::npos) return false;
    ids.remove_prefix(end + kSeparator.size());
  }
}

} // namespace

// Keeps the order and skips ids already there: "a, b" with "b, c" added becomes "a, b, c".
void AddIds(std::string& ids, std::string_view more) {
  while (!more.empty()) {
    const std::string_view id = more.substr(0, more.find(kSeparator));
    // The last id has no separator behind it, and removing more than is left would be undefined.
    more.remove_prefix(std::min(id.size() + kSeparator.size(), more.size()));
    if (HasId(ids, id)) continue;
    if (!ids.empty()) ids += kSeparator;
    ids += id;
  }
}

// Needs the catalogue and added rows from `ApplyData`, and the replacements made so far, which it
// reads and may overwrite.
void Loader::FinishRows(const UsedMods& used) {
  const bool has_objects =
      std::any_of(used.begin(), used.end(), [&](const ModFolder* mod) { return HasObjects(*mod); });
  if (!options_.build_rows || !result_.catalog || (result_.added_rows.empty() && !has_objects)) return;

  // Holds indexes, not pointers, because `replacements` grows below and may move its elements.
  std::map<std::string, std::size_t> places; // where each replacement stands, by the key of its path
  for (std::size_t i = 0; i < result_.replacements.size(); ++i) {
    places.emplace(port_disc::PathKey(result_.replacements[i].name), i);
  }

  RowsJob job;
  job.rows = &result_.added_rows;
  job.mods = options_.row_folders;
  for (const ModFolder* const mod : used) job.mods.emplace(mod->manifest.id, mod->folder);
  job.game = target();
  // Gives the replacement where there is one, so new content builds on what the mods made and not
  // on the bare disc file.
  job.read_file = [&](const std::string& path, base::Bytes& out) {
    const auto place = places.find(port_disc::PathKey(path));
    if (place == places.end()) return options_.disc.read && options_.disc.read(path, out);
    const Replacement& made = result_.replacements[place->second];
    if (!made.has_bytes) return ReadBytes(made.file, out);
    out = made.bytes;
    return true;
  };
  job.read_entry = EntryReaderOfMods();
  job.catalog = result_.catalog.get();
  job.disc_files = options_.disc.files;
  job.check_entry = options_.check_entry;
  job.cache_folder = options_.cache_folder;
  job.say = say_;
  job.stop = options_.stop;
  options_.build_rows(job);

  for (RowsJob::OutFile& file : job.out) {
    const std::string key = port_disc::PathKey(file.path);
    // An output for a path that already has a replacement takes over that one, so a path never
    // gets two.
    const auto [place, is_new] = places.emplace(key, result_.replacements.size());
    if (is_new) {
      const auto on_disc = disc_names_.find(key);
      Replacement& made = result_.replacements.emplace_back();
      made.added = on_disc == disc_names_.end();
      made.name = made.added ? file.path : on_disc->second;
    }
    Replacement& made = result_.replacements[place->second];
    made.bytes = std::move(file.bytes);
    // Has to be worked out before the next line moves the path away. An empty path means that the
    // content is in `bytes`.
    made.has_bytes = file.file.empty();
    made.file = std::move(file.file);
    // The new content is the whole file, so entry changes recorded for the old one must not be
    // kept.
    made.entry_files.clear();
    made.entry_bytes.clear();
    // Adds to the mods named before, as their changes may be part of what was read.
    AddIds(made.mods, file.mods);
  }
}

} // namespace engine::mods
