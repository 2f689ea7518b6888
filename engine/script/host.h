// Runs the scripts that mods bring, each mod in a sandbox of its own: no script reaches files, the clock, chance or
// another mod, and none outlives its limits. A mod whose script fails is switched off; the others go on.
//
// Calling order: construct, set constants, prelude and game functions, add the mods in load order, then call hooks and
// story functions. All of it on one thread; game functions must not call back into the host.
#pragma once

#include "engine/script/syntax/syntax.h"
#include "engine/script/value.h"

#include <chrono>
#include <functional>
#include <memory>

namespace engine::script {

// A step is a function call or a loop turn.
struct Limits {
  std::uint32_t steps_per_call = 200000;   // for one handler or story function
  std::uint32_t steps_per_frame = 1000000; // for all mods together in one game frame; 0 for no limit
  std::uint32_t steps_per_load = 2000000;  // for loading each source
  std::uint64_t memory_bytes = 16 << 20;   // for one mod
  std::uint32_t log_lines_per_call = 16;
  std::uint32_t log_lines_per_mod = 2000;
};

// Says why a mod was switched off.
struct Failure {
  std::string mod;
  std::string text;
};

using LogSink = std::function<void(const std::string& line)>;
// A game function that scripts may call. With an `error` the call fails in the script.
using ApiFunction =
    std::function<Value(const std::string& mod, const std::vector<Value>& arguments, std::string& error)>;
using FrameClock = std::function<unsigned long long()>;

class Host {
public:
  Host(std::vector<std::string> hooks, Limits limits, LogSink log);
  ~Host();

  // Adds a constant to the globals of every mod that is added later.
  void SetConstants(const std::string& name, const Value& value);
  void SetApi(const std::string& name, ApiFunction function);
  // Sets a script that runs first in every mod added later.
  void SetPrelude(const std::string& text);

  // Sets what gives the game's frame number. Each new number refills `steps_per_frame`. ~0 means that there are no
  // frames, and refills it for each call.
  void SetFrameClock(FrameClock clock);
  // Limits the time of a call too, since a single step may work on megabytes of text.
  void SetLongestCall(std::chrono::milliseconds longest);

  // Runs the mod's sources in order. False, with the reason, when the mod was switched off meanwhile.
  bool AddMod(const std::string& id, const std::vector<Source>& sources, std::string& error);

  // Hands `value` through the handlers of all mods: each finds the value so far in its event under `key` and may
  // return another. Gives the last one.
  bool HasHandlers(const std::string& hook) const;
  long long CallInt(const std::string& hook, const Value& event, const std::string& key, long long value);

  // Story functions are called by "name", which takes the first mod that has it, or by "mod:name".
  bool HasFunction(const std::string& name) const;
  bool CallFunction(const std::string& name, const std::vector<Value>& args, long long& out, std::string& error);

  // Gives how many calls were cut short, and how many never began, because the frame's steps were used up.
  std::pair<std::uint64_t, std::uint64_t> Budget() const;
  // Gives the failures since the last time.
  std::vector<Failure> TakeFailures();
  std::size_t LiveMods() const;
  std::vector<std::string> LiveModIds() const;
  // Gives a number that stands for every mod and source added so far, in their order.
  std::uint64_t Digest() const;

private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};

} // namespace engine::script
