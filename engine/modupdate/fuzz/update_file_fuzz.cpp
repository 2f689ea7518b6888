// Tries what a server may answer when the launcher asks for a mod's update file.
#include "engine/modupdate/trust.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  engine::modcheck::UpdateFile file;
  std::string error;
  if (!engine::modcheck::ParseUpdateFile({reinterpret_cast<const char*>(data), size}, file, error)) return 0;
  const std::string known_key(64, '0');
  engine::modupdate::EvaluateTrust(file, file.id, known_key, "");
  engine::modupdate::UrlAllowed(file.url, error);
  return 0;
}
