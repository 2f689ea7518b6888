// Reads and writes a mod's update file: the newest version, where its zip lies and how to recognise it. Authors put it
// on a server, signed or not.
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
  std::string public_key; // the key that made the signature
  std::string id;
  std::string version;
  std::string url;
  std::string sha256; // the zip's, and so is `size`
  std::string notes;
  std::string date;
  std::uint64_t size = 0;
  std::vector<std::string> games;
  std::vector<std::string> permissions; // codes
  std::vector<KeyChange> key_changes;   // not yet verified
};

// False, with a phrase in `error`, for a text that is no update file. A wrong signature is none of its errors.
bool ParseUpdateFile(std::string_view text, UpdateFile& file, std::string& error);

// Gives the part of the file that is signed.
std::string UpdateManifestText(const UpdateFile& file);

// These write an update file without a signature, and one with it.
std::string UpdateJson(const UpdateFile& file);
std::string SignedUpdateText(const UpdateFile& file, const update::Seed& secret, std::string& public_key_out,
                             const std::vector<KeyChange>& changes);

} // namespace engine::modcheck
