/*
 * Runs one conversion with the usual settings and turns a result that is still too big into an
 * exception.
 */
#include "engine/formats/cmr/convert/for_game.h"

namespace cmr {

base::Bytes convert_for_game(base::ByteView cmr_file, base::ByteView zorv_file, const std::string& name, const Log& log,
                             const Gen4Info* gen4, std::int64_t model_memory) {
  FileOut file = convert_file(cmr_file, zorv_file, name, log, kFirstWeightStep, kUsualNodeRule, model_memory, gen4);
  // `convert_file` returns an oversized file after merely logging it, so the limit is enforced
  // here.
  if (std::ssize(file.bytes) > model_memory) {
    throw KeepZORV(sf("%zu bytes, but the game's model memory holds at most %d", file.bytes.size(),
                      static_cast<int>(model_memory)));
  }
  return std::move(file.bytes);
}

} // namespace cmr
