// Copies creatures out of a save that was played with mods into the PC boxes of a slot's save, made fit for the plain
// game. The modded save is only read.
#pragma once

#include "launcher/game/game_info.h"

namespace zorv::modextractpage {

using Saves = launcher::GameInfo::Saves;

// Lists the creatures of `modded`, a `.gci` file or a card image. False with a sentence.
bool Open(const std::filesystem::path& slot, const std::filesystem::path& modded, const std::string& disc,
          Saves::MonsView& view, launcher::Text& error);

// Copies the creatures in these rows of the list: all of them, or none.
Saves::TradeResult Import(const std::filesystem::path& slot, const std::filesystem::path& modded,
                          const std::string& disc, const std::vector<std::int32_t>& rows);

} // namespace zorv::modextractpage
