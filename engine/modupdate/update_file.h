// A mod's update file: the newest version, where its zip lies and how to recognise it. Authors put it on a server,
// signed or not.
#pragma once

#include "engine/modupdate/signing.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine::modcheck {

struct UpdateFile {
  bool signed_ = false;
  bool signature_ok = false;
  std::string public_key; // that made the signature
  std::string id;
  std::string version;
  std::string url;
  std::string sha256; // of the zip, as `size`
  std::string notes;
  std::string date;
  std::uint64_t size = 0;
  std::vector<std::string> games;
  std::vector<std::string> permissions; // codes
  std::vector<KeyChange> key_changes;   // not yet verified
};

// False, with a phrase in `error`, for a text that is no update file. A wrong signature is none of its errors.
bool ParseUpdateFile(std::string_view text, UpdateFile& file, std::string& error);

// The part that is signed.
std::string UpdateManifestText(const UpdateFile& file);

// An update file without a signature, and one with it.
std::string UpdateJson(const UpdateFile& file);
std::string SignedUpdateText(const UpdateFile& file, const update::Seed& secret, std::string& public_key_out,
                             const std::vector<KeyChange>& changes);

} // namespace engine::modcheck
