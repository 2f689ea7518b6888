// Makes the keys with which authors sign the updates of their mods, and lets one key hand over to the next.
//
// Keys are texts of 64 hexadecimal digits and are compared as texts. What returns false tells why in `error`, in
// English.
#pragma once

#include "engine/update/signature.h"

#include <filesystem>
#include <string>
#include <vector>

namespace engine::modcheck {

// States, signed by the old key, that the new one is the same author's.
struct KeyChange {
  std::string old_key;
  std::string new_key;
  std::string signature;
};

bool ReadKeyFile(const std::filesystem::path& path, update::Seed& secret, std::string& public_key, std::string& error);

// Makes a key file, but never overwrites anything.
bool MakeKeyFile(const std::filesystem::path& path, std::string& public_key, std::string& error);

bool MakeKeyChange(const update::Seed& old_secret, const std::string& new_public_key, KeyChange& change,
                   std::string& error);
bool VerifyKeyChange(const KeyChange& change);

// Tells whether the statements lead from one key to the other in at most 8 steps.
bool KeyChainReaches(const std::vector<KeyChange>& changes, const std::string& from_key, const std::string& to_key);

// Gives the good statements in a key file.
std::vector<KeyChange> ReadKeyChanges(const std::filesystem::path& path);

// Hands the old file's key over to that of the new file, which is made if there is none. `report` is for the author.
bool RotateKeyFile(const std::filesystem::path& old_path, const std::filesystem::path& new_path, std::string& report,
                   std::string& error);

// Tells whether a text has the line with which key files give their secret away.
bool HoldsSecretKey(std::string_view text);

// Writes a key as people compare it: "0a1b-2c3d-4e5f-6071".
std::string KeyFingerprint(const std::string& public_key);

} // namespace engine::modcheck
