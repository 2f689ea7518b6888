// Checks a mod folder before the game gets to see it.
#pragma once

#include "engine/modcheck/report.h"
#include "engine/modcheck/rules.h"

#include <filesystem>
#include <functional>

namespace engine::modcheck {

struct Options {
  std::filesystem::path folder;      // the one with mod.json in it
  const GameRules* rules = nullptr;  // null checks only what is true for every game
  std::filesystem::path mods_folder; // holds the mods that this one needs; when empty, nobody looks for them
  const engine::mods::LoadOptions* load = nullptr; // has a disc, with which the game's loader tries the mod
  std::function<bool()> stop; // asked now and then; a check that was stopped has the problem "stopped"

  bool IsStopped() const { return stop && stop(); }
};

// Never stops at the first fault and never fails: every fault is a finding.
Report CheckMod(const Options& options);

} // namespace engine::modcheck
