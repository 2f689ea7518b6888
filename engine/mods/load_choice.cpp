// Chooses which of the mods in the list are used.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/checked_mods.h"
#include "engine/mods/games.h"
#include "engine/mods/loader.h"

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

std::string WrongVersionText(const Manifest& mod, const VersionNeed& need, const Manifest& other) {
  const char* const name = mod.name.c_str();
  if (other.version.empty()) {
    return Fmt(Tr("The mod \"%s\" needs the mod \"%s\" in version %s %s, but the one in the mods folder is without a "
                  "version. \"%s\" is not used."),
               name, other.name.c_str(), need.op.c_str(), need.version.c_str(), name);
  }
  return Fmt(Tr("The mod \"%s\" needs the mod \"%s\" in version %s %s, but the one in the mods folder is version %s. "
                "\"%s\" is not used."),
             name, other.name.c_str(), need.op.c_str(), need.version.c_str(), other.version.c_str(), name);
}

std::string UnfitText(const Unfit& unfit, const ModsById& installed) {
  const char* const name = unfit.mod->manifest.name.c_str();
  // Each reason reads its own fields of Unfit, which must be set for it: `lacking` for the two
  // missing mods, `need` and `other` for a version, `other` and `objector` for a conflict.
  switch (unfit.reason) {
  case Unfit::kLacksPatchedMod:
    return Fmt(Tr("The mod \"%s\" is a compatibility patch for \"%s\", which is not on. It is not used."), name,
               unfit.lacking->c_str());
  case Unfit::kLacksRequirement:
    // Tells a mod that isn't installed from one that is there but off or dropped, since the player
    // has to mend these differently.
    return Fmt(installed.Find(*unfit.lacking) == nullptr
                   ? Tr("The mod \"%s\" needs the mod \"%s\", which is not in the mods folder. \"%s\" is not used.")
                   : Tr("The mod \"%s\" needs the mod \"%s\", which is not on (or can't be used). \"%s\" is not used."),
               name, unfit.lacking->c_str(), name);
  case Unfit::kWrongVersion:
    return WrongVersionText(unfit.mod->manifest, *unfit.need, *unfit.other);
  case Unfit::kConflict:
    break;
  }
  return Fmt(Tr("The mods \"%s\" and \"%s\" can't be used together (%s says so). \"%s\", further down the list, is not "
                "used."),
             unfit.other->name.c_str(), name, unfit.objector->name.c_str(), name);
}

} // namespace

std::vector<const ModFolder*> ChooseForPlaythrough(const LoadOptions& options, const std::vector<ModFolder>& installed,
                                                   const ModList::Profile& list, std::vector<Message>& messages) {
  LoadResult result;
  // The Loader is a temporary that is gone after this statement, so the pointers it gives have to
  // lead into `installed`, which must outlive them.
  std::vector<const ModFolder*> used = Loader(options, result).ChooseChecked(installed, list);
  messages = std::move(result.messages);
  return used;
}

const AppliesVerdict& Loader::VerdictOf(const ModFolder& mod) {
  // Kept by the mod's address, since judging may read archives from the disc. ChooseChecked relies
  // on this: the verdicts it puts in beforehand are found here instead of being worked out.
  const auto known = verdicts_.find(&mod);
  if (known != verdicts_.end()) return known->second;
  return verdicts_.emplace(&mod, CheckApplies(mod, options_.is_media, &options_.disc)).first->second;
}

Loader::UsedMods Loader::Choose(const ModList::Profile& profile) {
  if (options_.playthrough) {
    for (const std::string& id : options_.playthrough_mods) {
      if (installed_.Find(id) != nullptr) continue;
      Say(Message::Note,
          Fmt(Tr("This playthrough was set up with the mod \"%s\", which is not in the mods folder any more."),
              id.c_str()));
    }
  }

  Choice choice;
  // Goes in the list's order. A missing mod that is off is passed over in silence. IsWanted comes
  // before the game check, so a mod that isn't wanted brings no message about the wrong game.
  for (const auto& [id, is_on] : profile.entries) {
    const ModFolder* const mod = installed_.Find(id);
    if (mod == nullptr) {
      if (is_on) SayMissing(id);
      continue;
    }
    if (!IsWanted(*mod, is_on)) continue;
    if (SupportsGame(mod->manifest, target())) {
      choice.Add(*mod);
    } else {
      Say(Message::Problem, Fmt(Tr("The mod \"%s\" is not used: %s"), mod->manifest.name.c_str(),
                                NotForTargetText(mod->manifest, target()).c_str()));
    }
  }

  // Waits until all wanted mods are in, since what one needs may stand further down the list. A
  // patch without its mod is only a note and leaves `complete` alone; the other reasons are
  // problems and make it false.
  for (const Unfit& unfit : choice.DropUnfit()) {
    Say(unfit.reason == Unfit::kLacksPatchedMod ? Message::Note : Message::Problem, UnfitText(unfit, installed_));
  }
  WarnOfOrder(choice);
  return choice.Used();
}

// Chooses as if all mods of a playthrough had been checked, as those that are on are. Without a disc that tells what
// lies in its archives, whatever replaces something there counts as pictures or sound, except in the mods that bind the
// playthrough.
Loader::UsedMods Loader::ChooseChecked(const std::vector<ModFolder>& installed, const ModList::Profile& list) {
  installed_ = ModsById(installed);
  all_checked_ = true;
  const MediaTest may_be_media = [&](const std::string& name, int file_type) {
    return file_type == kUnknownEntryType || (options_.is_media && options_.is_media(name, file_type));
  };
  for (const auto& [id, is_on] : list.entries) {
    const ModFolder* const mod = installed_.Find(id);
    if (mod == nullptr || options_.disc.read || ContainsId(options_.playthrough_mods, id)) continue;
    // With no disc given, each entry's type is unknown and passes as media: a mod that declares
    // AnyTime and replaces only archive entries keeps AnyTime and so follows the list. Mods
    // skipped above are judged by VerdictOf with the stricter test.
    verdicts_.emplace(mod, CheckApplies(*mod, may_be_media, nullptr));
  }
  return Choose(list);
}

void Loader::SayMissing(const std::string& id) {
  // The message below is only a warning, which doesn't touch `complete`, so this flag makes the
  // result incomplete.
  lacks_mods_ = true;
  Say(Message::Warning,
      Fmt(Tr("%s turns on \"%s\", but there is no such mod in the mods folder."), ListName().c_str(), id.c_str()));
}

// A mod that may only change with a new playthrough stays as the playthrough began, whatever the list says.
bool Loader::IsWanted(const ModFolder& mod, bool is_on) {
  // Outside a playthrough the list decides and no verdict is worked out here. Within one, a
  // NewPlaythrough mod that isn't in playthrough_mods stays off even when the list turns it on.
  if (!options_.playthrough || VerdictOf(mod).effective != Applies::NewPlaythrough) return is_on;
  if (!ContainsId(options_.playthrough_mods, mod.manifest.id)) return false;
  // WasChecked is asked only about a mod that is off, which spares reading the record and the
  // mod's folder for the others.
  if (is_on || WasChecked(mod)) return true;
  Say(Message::Problem,
      Fmt(Tr("This playthrough was set up with the mod \"%s\". It is not used: it is off, and its files were never "
             "checked as they are now. Switch it on in the launcher, which checks it."),
          mod.manifest.name.c_str()));
  return false;
}

// The launcher checks the mods of a playthrough, and those that are on.
bool Loader::WasChecked(const ModFolder& mod) const {
  if (all_checked_) return true;
  CheckedMods checked;
  checked.Read(CheckedModsFile(options_.list_file));
  // The present content is part of the question, so a mod that was edited since its check no
  // longer counts as checked.
  return checked.Has(mod.manifest.id, ContentOf(mod.folder));
}

void Loader::WarnOfOrder(const Choice& choice) {
  // Both formats get the same five strings in this order: the two names, the two ids, the list's
  // name. Translations have to keep to it. The mods themselves stay in the list's order.
  const auto warn = [&](const auto misplaced, const char* format) {
    for (const ModFolder* const folder : choice.Used()) {
      const Manifest& mod = folder->manifest;
      for (const Manifest* const other : (choice.*misplaced)(mod)) {
        Say(Message::Warning,
            Fmt(format, mod.name.c_str(), other->name.c_str(), mod.id.c_str(), other->id.c_str(), ListName().c_str()));
      }
    }
  };
  warn(&Choice::ShouldFollow,
       Tr("The mod \"%s\" should come after \"%s\" (it says so): move the line \"%s = on\" below \"%s = on\" in %s. "
          "Until then the list's order is used."));
  warn(&Choice::ShouldPrecede,
       Tr("The mod \"%s\" should come before \"%s\" (it says so): move the line \"%s = on\" above \"%s = on\" in %s. "
          "Until then the list's order is used."));
}

} // namespace engine::mods
