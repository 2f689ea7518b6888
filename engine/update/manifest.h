// Reads the publisher's signed description of a release.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine::update {

// The signature covers this and then the manifest's own bytes.
inline constexpr std::string_view kSignedPrefix = "port-update-manifest-1\n";

struct Manifest {
  std::string product;
  std::string version;
  std::string date;
  std::string notes;
  std::string history; // the notes of several versions
  std::string url;     // this and the next two are about this system's package
  std::uint64_t size = 0;
  std::string sha256;
  bool has_package = true;
};

// Takes the whole file. False with a sentence in `error`; nothing of an unsigned file is ever believed.
bool ParseSignedManifest(std::string_view text, std::string_view public_key_hex, std::string_view product,
                         Manifest& out, std::string& error, std::string_view system);

// Gives the running system's name in manifests.
std::string_view CurrentSystem();

// Says what is new for someone who has the version `since`.
std::string NotesSince(const Manifest& manifest, std::string_view since);

} // namespace engine::update
