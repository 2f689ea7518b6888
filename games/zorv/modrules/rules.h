// What the mod checker knows of this game, and the player's disc for it.
#pragma once

#include "engine/modcheck/rules.h"

#include <string>

namespace zorv::modrules {

engine::modcheck::GameRules Rules();

// Opens the disc and sets all of `load` that lets the game's loader try mods with it. False with a sentence in `error`
// when that can't be done; no disc is open then. The caller holds the disc's lease until `CloseDisc`.
bool OpenDisc(const std::string& disc, engine::mods::LoadOptions& load, std::string& error);
void CloseDisc();

} // namespace zorv::modrules
