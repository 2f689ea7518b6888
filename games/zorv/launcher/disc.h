// The player's disc, for the launcher: whether the game can use it, and the pictures on it.
#pragma once

#include "launcher/game/game_info.h"

namespace zorv {

launcher::DiscVerdict CheckDisc(const std::string& disc,
                                const std::function<bool(std::uint64_t done, std::uint64_t total)>& progress);

// Names any disc of the two consoles. False with a reason for other files.
bool IdentifyDisc(const std::string& disc, std::string& id, std::string& title, engine::i18n::Text& error);

// Whether the disc is another edition of the game, which may have its languages.
bool IsOtherEdition(const std::string& disc_id);

// Reads icons and backgrounds. What the disc lacks is left out; `banner` stays as it is without one. False with a
// reason when the disc can't be read to the end, or has none at all.
bool ReadDiscPictures(const std::string& disc, std::vector<launcher::GameInfo::DiscPicture>& pictures,
                      launcher::icon::Image& banner, const launcher::StopFlag& stop, std::string& error);

} // namespace zorv
