// Finds out what a mod's author offers, and fetches it. What was fetched is checked from end to end before anyone may
// install it.
#pragma once

#include "engine/modcheck/rules.h"
#include "engine/modupdate/state.h"
#include "engine/modupdate/trust.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace engine::modupdate {

struct Offer {
  modcheck::UpdateFile file;
  TrustVerdict trust;
  bool newer = false;
  std::string installed_version;
  std::vector<std::string> added_permissions; // codes, as in the next ones
  std::vector<std::string> current_permissions;
  std::string error; // why the offer can't be used
};

// Asks for the update file at `url`. The id is always given; version, folder and author key are empty for a mod that
// isn't installed.
Offer FetchOffer(const std::string& url, const std::string& mod_id, const std::string& installed_version,
                 const std::filesystem::path& mod_folder, const std::string& author_key, const KeyStore& key_store,
                 const modcheck::GameRules* rules, const std::function<bool()>& cancelled);

struct Staged {
  bool ok = false;
  std::string error;
  std::filesystem::path folder; // holds everything of the download
  std::filesystem::path mod;    // the unpacked mod in it
  modcheck::Report report;
  std::vector<std::string> permissions;
  std::string scan;        // what the virus scan said
  std::string report_text; // what the checker found, for people
};

// `progress` gets the bytes so far; false cancels. Whether the offer can be trusted is for the caller to judge.
Staged Download(const Folders& folders, const Offer& offer, const modcheck::GameRules* rules,
                const std::function<bool(std::uint64_t, std::uint64_t)>& progress);

// Deletes the download.
void DropStaged(const Staged& staged);

} // namespace engine::modupdate
