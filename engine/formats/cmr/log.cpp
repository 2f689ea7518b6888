/*
 * Builds one log line in a fixed stack buffer, so a long name cannot make it grow.
 */
#include "engine/formats/cmr/log.h"

#include <cstdarg>
#include <cstdio>

namespace cmr {

std::string sf(const char* format, ...) {
  char line[1024] = "";
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(line, sizeof line, format, arguments);
  va_end(arguments);
  return line;
}

} // namespace cmr
