/*
 * Prints a check's outcome and keeps a failure: a later pass doesn't set the flag back.
 */
#include "games/zorv/tools/tool.h"

#include <cstdio>

namespace zorv::tools {

void Tool::Verdict(bool passed, const std::string& what) {
  std::printf("%s %s\n", passed ? "ok  " : "FAIL", what.c_str());
  if (!passed) all_passed = false;
}

} // namespace zorv::tools
