// The data folder that all tests of a process share: the folder is looked up once.
#pragma once

#include "testkit/scratch.h"

namespace zorv {

inline testkit::ScratchFolder& PlayerData() {
  static testkit::ScratchFolder folder;
  static const int made = setenv("ZORV_DATA_FOLDER", folder.path().c_str(), 1);
  static_cast<void>(made);
  return folder;
}

// Sets a variable of the environment for the time of a test.
class Variable {
public:
  Variable(const char* name, const std::string& value) : name_(name) { setenv(name, value.c_str(), 1); }
  ~Variable() { unsetenv(name_); }
  Variable(const Variable&) = delete;
  Variable& operator=(const Variable&) = delete;

private:
  const char* name_;
};

} // namespace zorv
