// The launcher's options. They hold for one run: the game learns of them through the environment.
#pragma once

#include <string>
#include <utility>
#include <vector>

namespace zorv::cli {

extern const char kHelp[];

struct Options {
  enum Screen : int { kAsSet, kWindowed, kFullscreen };

  std::string disc;
  std::string data_folder;
  std::string preset; // "original" or "enhanced"
  std::string save;
  std::string replay;
  std::string turn;
  Screen screen = kAsSet;
  bool no_launcher = false;
  bool help = false;
  bool version = false;
  std::string error;              // the first mistake; empty when there is none
  std::vector<std::string> notes; // arguments that nothing was done with
};

// Takes the arguments as `main` has them: the first is the program.
Options Parse(int count, const char* const* arguments);

// Makes the data folder and sets the environment. Returns why the folder can't be used; then nothing is set. Call it
// only while the process has a single thread.
std::string Apply(Options& options);

// The variables that tell the game of the options. `settings` is what ZORV_SETTINGS says so far.
std::vector<std::pair<std::string, std::string>> EnvFor(const Options& options, const std::string& settings);

} // namespace zorv::cli
