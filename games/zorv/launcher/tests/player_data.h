// The data folder that all tests of a process share: the folder is looked up once.
#pragma once

#include "testkit/scratch.h"
#include "testkit/variable.h"

namespace zorv {

inline testkit::ScratchFolder& PlayerData() {
  static testkit::ScratchFolder folder;
  static const int made = setenv("ZORV_DATA_FOLDER", folder.path().c_str(), 1);
  static_cast<void>(made);
  return folder;
}

using testkit::Variable;

} // namespace zorv
