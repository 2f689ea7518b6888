// Which of the mods in the list are used.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/games.h"
#include "engine/mods/loader.h"

#include <algorithm>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

const ModFolder* FindUsed(const std::vector<const ModFolder*>& used, std::string_view id) {
  const auto found = std::find_if(used.begin(), used.end(),
                                  [&](const ModFolder* mod) { return base::SameIgnoringCase(mod->manifest.id, id); });
  return found == used.end() ? nullptr : *found;
}

// Every mod that drops out may take others with it, so the search starts again.
template <typename Judge>
void DropUnfit(std::vector<const ModFolder*>& used, const Judge& is_unfit) {
  for (std::size_t i = 0; i < used.size();) {
    if (is_unfit(i)) {
      used.erase(used.begin() + static_cast<std::ptrdiff_t>(i));
      i = 0;
    } else {
      ++i;
    }
  }
}

} // namespace

const AppliesVerdict& Loader::VerdictOf(const ModFolder& mod) {
  const auto known = verdicts_.find(&mod);
  if (known != verdicts_.end()) return known->second;
  return verdicts_.emplace(&mod, CheckApplies(mod, options_.is_media, &options_.disc)).first->second;
}

Loader::UsedMods Loader::Choose(const ModList::Profile& profile) {
  if (options_.playthrough) {
    for (const std::string& id : options_.playthrough_mods) {
      if (FindById(mods_, id) != nullptr) continue;
      Say(Message::Note,
          Fmt(Tr("This playthrough was set up with the mod \"%s\", which is not in the mods folder any more."),
              id.c_str()));
    }
  }

  UsedMods used;
  for (const auto& [id, is_on] : profile.entries) {
    const ModFolder* const mod = FindById(mods_, id);
    if (mod == nullptr) {
      if (is_on) SayMissing(id);
      continue;
    }
    // The list may name a mod twice, in different case.
    if (!IsWanted(*mod, is_on) || FindUsed(used, id) != nullptr) continue;
    if (SupportsGame(mod->manifest, target())) {
      used.push_back(mod);
    } else {
      Say(Message::Problem, Fmt(Tr("The mod \"%s\" is not used: %s"), mod->manifest.name.c_str(),
                                NotForTargetText(mod->manifest, target()).c_str()));
    }
  }

  DropUnfit(used, [&](std::size_t i) { return LacksPatchedMod(used, i); });
  DropUnfit(used, [&](std::size_t i) { return LacksRequirement(used, i) || Conflicts(used, i); });
  WarnOfOrder(used);
  return used;
}

void Loader::SayMissing(const std::string& id) {
  Say(Message::Warning,
      Fmt(Tr("%s turns on \"%s\", but there is no such mod in the mods folder."), ListName().c_str(), id.c_str()));
}

// What may only change with a new playthrough stays as the playthrough began, whatever the list says.
bool Loader::IsWanted(const ModFolder& mod, bool is_on) {
  if (!options_.playthrough || VerdictOf(mod).effective != Applies::NewPlaythrough) return is_on;
  return ContainsId(options_.playthrough_mods, mod.manifest.id);
}

bool Loader::LacksPatchedMod(const UsedMods& used, std::size_t i) {
  const Manifest& mod = used[i]->manifest;
  const auto missing = std::find_if(mod.only_with.begin(), mod.only_with.end(),
                                    [&](const std::string& id) { return FindUsed(used, id) == nullptr; });
  if (missing == mod.only_with.end()) return false;
  Say(Message::Note, Fmt(Tr("The mod \"%s\" is a compatibility patch for \"%s\", which is not on. It is not used."),
                         mod.name.c_str(), missing->c_str()));
  return true;
}

bool Loader::LacksRequirement(const UsedMods& used, std::size_t i) {
  const Manifest& mod = used[i]->manifest;
  const char* const name = mod.name.c_str();
  for (std::size_t k = 0; k < mod.requires_.size(); ++k) {
    const std::string& id = mod.requires_[k];
    const ModFolder* const other = FindUsed(used, id);
    if (other == nullptr) {
      const char* const format =
          FindById(mods_, id) == nullptr
              ? Tr("The mod \"%s\" needs the mod \"%s\", which is not in the mods folder. \"%s\" is not used.")
              : Tr("The mod \"%s\" needs the mod \"%s\", which is not on (or can't be used). \"%s\" is not used.");
      Say(Message::Problem, Fmt(format, name, id.c_str(), name));
      return true;
    }
    if (k < mod.needs.size() && !mod.needs[k].SatisfiedBy(other->manifest.version)) {
      SayWrongVersion(mod, mod.needs[k], other->manifest);
      return true;
    }
  }
  return false;
}

void Loader::SayWrongVersion(const Manifest& mod, const VersionNeed& need, const Manifest& other) {
  const char* const name = mod.name.c_str();
  const char* const other_name = other.name.c_str();
  if (other.version.empty()) {
    Say(Message::Problem, Fmt(Tr("The mod \"%s\" needs the mod \"%s\" in version %s %s, but the one in the mods folder "
                                 "is without a version. \"%s\" is not used."),
                              name, other_name, need.op.c_str(), need.version.c_str(), name));
  } else {
    Say(Message::Problem, Fmt(Tr("The mod \"%s\" needs the mod \"%s\" in version %s %s, but the one in the mods folder "
                                 "is version %s. \"%s\" is not used."),
                              name, other_name, need.op.c_str(), need.version.c_str(), other.version.c_str(), name));
  }
}

bool Loader::Conflicts(const UsedMods& used, std::size_t i) {
  const Manifest& mod = used[i]->manifest;
  for (std::size_t k = 0; k < i; ++k) {
    const Manifest& other = used[k]->manifest;
    const bool says_so = ContainsId(mod.conflicts, other.id);
    if (!says_so && !ContainsId(other.conflicts, mod.id)) continue;
    const char* const name = mod.name.c_str();
    Say(Message::Problem, Fmt(Tr("The mods \"%s\" and \"%s\" can't be used together (%s says so). \"%s\", further down "
                                 "the list, is not used."),
                              other.name.c_str(), name, says_so ? name : other.name.c_str(), name));
    return true;
  }
  return false;
}

void Loader::WarnOfOrder(const UsedMods& used) {
  // Warns of each of the named mods that stands in [first, last).
  const auto warn = [&](const Manifest& mod, const std::vector<std::string>& ids, std::size_t first, std::size_t last,
                        const char* format) {
    for (const std::string& id : ids) {
      for (std::size_t k = first; k < last; ++k) {
        const Manifest& other = used[k]->manifest;
        if (!base::SameIgnoringCase(other.id, id)) continue;
        Say(Message::Warning,
            Fmt(format, mod.name.c_str(), other.name.c_str(), mod.id.c_str(), other.id.c_str(), ListName().c_str()));
      }
    }
  };
  for (std::size_t i = 0; i < used.size(); ++i) {
    warn(used[i]->manifest, used[i]->manifest.after, i + 1, used.size(),
         Tr("The mod \"%s\" should come after \"%s\" (it says so): move the line \"%s = on\" below \"%s = on\" in %s. "
            "Until then the list's order is used."));
  }
  for (std::size_t i = 0; i < used.size(); ++i) {
    warn(used[i]->manifest, used[i]->manifest.before, 0, i,
         Tr("The mod \"%s\" should come before \"%s\" (it says so): move the line \"%s = on\" above \"%s = on\" in %s. "
            "Until then the list's order is used."));
  }
}

} // namespace engine::mods
