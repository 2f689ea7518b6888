/*
 * Turns a mods folder, a mod list and a disc into the replacements, messages and verdicts of a
 * LoadResult. Load makes a Loader that writes straight into the result, and Run takes it through a
 * fixed order: find the mods, read the list, lay the built-in layers, choose, collect files, apply
 * data, make replacements. Later steps rely on members that earlier ones filled, such as
 * installed_, so the order matters. What goes wrong on the way becomes a message, and loading goes
 * on with the rest.
 */
#include "engine/mods/load.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/loader.h"
#include "platform/disc/overlay.h"

#include <algorithm>
#include <ranges>

namespace engine::mods {

using base::Fmt;
using i18n::Tr;

LoadResult Load(const LoadOptions& options) {
  LoadResult result;
  Loader(options, result).Run();
  return result;
}

Loader::Loader(const LoadOptions& options, LoadResult& result) : options_(options), result_(result) {
  for (const std::string& path : options.disc.files) disc_names_.emplace(port_disc::PathKey(path), path);
}

void Loader::Run() {
  mods_ = FindMods(options_.mods_folder, result_.messages);
  installed_ = ModsById(mods_);
  const ModList::Profile profile = ReadList();
  for (const LoadOptions::ExtraLayer& extra : options_.extra_layers) LayBuiltIn(extra);
  for (const std::string& id : profile.no_scripts) {
    if (const ModFolder* const mod = installed_.Find(id)) scripts_off_.insert(mod->manifest.id);
  }

  // Messages from before this point, such as faults in the list file or notes on built-in layers,
  // don't count against `complete`.
  const std::size_t before_choice = result_.messages.size();
  UsedMods used = Choose(profile);
  for (const ModFolder* const mod : used) {
    // Taken down before the texture packs are erased below, so packs also count as active and get
    // a verdict.
    result_.active.push_back(mod->manifest);
    result_.verdicts.push_back(VerdictOf(*mod));
  }
  // Nobody has checked a texture pack. The game takes its pictures by itself, and nothing else that lies in it.
  std::erase_if(used, [](const ModFolder* mod) { return mod->texture_pack; });
  for (const ModFolder* const mod : used) CollectFiles(*mod);
  ApplyData(used);
  MakeReplacements();
  FinishRows(used);
  // Has to come before `complete` is worked out: a problem that Say left out still counts through
  // the level of this closing message.
  SayWhatWasLeftOut();
  result_.complete =
      !lacks_mods_ && std::ranges::none_of(result_.messages | std::views::drop(before_choice),
                                           [](const Message& message) { return message.level == Message::Problem; });
  if (result_.active.empty()) return;
  result_.messages.push_back(
      MakeMessage(Message::Note, Fmt(Tr("Mods on: %s (%d disc file(s) replaced or added)"),
                                     result_.ActiveText().c_str(), static_cast<int>(result_.replacements.size()))));
}

// Keeps the first 20,000 messages and only counts the rest. Taking the max needs the levels to be
// declared from mildest to worst.
void Loader::Say(Message::Level level, std::string_view text) {
  constexpr std::size_t kMostMessages = 20'000;
  if (result_.messages.size() < kMostMessages) return result_.messages.push_back(MakeMessage(level, text));
  ++unsaid_;
  worst_unsaid_ = std::max(worst_unsaid_, level);
}

void Loader::SayWhatWasLeftOut() {
  // Goes around Say, which would only count this message as left out too.
  if (unsaid_ > 0) result_.messages.push_back({worst_unsaid_, Fmt(Tr("... and %zu more message(s)."), unsaid_)});
}

ModList::Profile Loader::ReadList() {
  ModList list;
  std::vector<std::string> faults;
  const bool was_read = ReadModListFile(options_.list_file, list, faults);
  for (const std::string& fault : faults) Say(Message::Warning, fault);
  const std::vector<std::string> added = AddNewMods(list, mods_);
  // When the list can't be read, every mod looks new. The file stays as it is, since it may hold the player's lists.
  if (list.file_unreadable) return list.Active();
  // The ids come from mods_, which installed_ was made from, so Find has an answer here.
  for (const std::string& id : added) SayNew(*installed_.Find(id));
  if (!added.empty() || (!was_read && !mods_.empty())) SaveList(list);
  return list.Active();
}

void Loader::SayNew(const ModFolder& mod) {
  const char* const format =
      mod.texture_pack ? Tr("New texture pack found: \"%s\" (%s). It is on (it only changes pictures); to stop using "
                            "it, set \"%s = off\" in %s.")
                       : Tr("New mod found: \"%s\" (%s). It is off; to use it, set \"%s = on\" in %s.");
  const char* const id = mod.manifest.id.c_str();
  Say(Message::Note, Fmt(format, mod.manifest.name.c_str(), id, id, ListName().c_str()));
}

void Loader::SaveList(const ModList& list) {
  if (options_.read_only) {
    result_.list_left = true;
  } else if (WriteModListFile(options_.list_file, list)) {
    result_.list_written = true;
  } else {
    Say(Message::Warning, Fmt(Tr("Could not write the mod list %s."), options_.list_file.c_str()));
  }
}

void Loader::LayBuiltIn(const LoadOptions::ExtraLayer& extra) {
  LoadResult::LayerResult& layer = result_.layers.emplace_back();
  layer.name = extra.name;
  std::error_code error;
  layer.found = std::filesystem::is_directory(extra.folder, error);
  if (!layer.found) return;

  ModFolder folder;
  folder.manifest.id = std::string(kBuiltInId) + extra.name;
  folder.manifest.name = extra.title;
  folder.folder = extra.folder;
  // Marks what CollectFiles works on as this built-in layer. It must be null again before Run
  // collects the mods, or they would be taken for part of it.
  current_layer_ = &extra;
  layer.files = CollectFiles(folder);
  current_layer_ = nullptr;

  // Emptied for the next layer, so each note counts only the archives that its own layer lacks.
  const std::set<std::string> missing = std::exchange(missing_archives_, {});
  if (missing.empty()) return;
  Say(Message::Note, Fmt(Tr("The built-in layer \"%s\" has files for %zu archive(s) the game doesn't have (for example "
                            "%s: they belong to a pack that is not loaded); skipped."),
                         extra.title.c_str(), missing.size(), missing.begin()->c_str()));
}

} // namespace engine::mods
