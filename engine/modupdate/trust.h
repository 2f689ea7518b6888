// Decides which addresses may be asked for updates, whether an update comes from the mod's author, and what it may do
// that the installed version could not.
#pragma once

#include "engine/modcheck/report.h"
#include "engine/modupdate/update_file.h"

#include <cstdint>
#include <string>
#include <vector>

namespace engine::modupdate {

// Lets addresses on this computer do without https. Only tests need that, and authors who try an update.
bool AllowLocalForTests();

// Names the server of an address, for messages.
std::string HostOf(const std::string& url);

// False, with a phrase in `why`, for an address that may not be asked.
bool UrlAllowed(const std::string& url, std::string& why);

struct TrustVerdict {
  enum Kind : std::int32_t {
    same_key,
    first_use,
    planned_change, // the known key announced the new one
    different_key,  // it didn't announce it: only the player can say that the new one is right
    refused
  };

  Kind kind = refused;
  std::string text;    // for the player
  std::string old_key; // both only when the key changes; the old one is empty when it can't be read
  std::string new_key;
};

// Judges who signed the update file. It may be for any mod if `mod_id` is empty. A key is empty when none is known.
TrustVerdict EvaluateTrust(const modcheck::UpdateFile& file, const std::string& mod_id, const std::string& pinned_key,
                           const std::string& author_key);

// Gives a verdict for when the keys in that file can't be read: `EvaluateTrust` would take the mod for one without a
// known key.
TrustVerdict WithoutKnownKeys(const std::string& signer, const std::filesystem::path& unusable_file);

// Says what a mod with that permission can do.
std::string PermissionText(const std::string& code);
std::vector<std::string> PermissionTexts(const std::vector<std::string>& codes);

std::vector<std::string> AddedPermissions(const std::vector<std::string>& old_codes,
                                          const std::vector<std::string>& new_codes);
std::vector<std::string> PermissionCodes(const modcheck::Report& report);

} // namespace engine::modupdate
