// The texts about discs in the player's language.
#pragma once

namespace zorv::disc {

[[gnu::format_arg(1)]] const char* Tr(const char* text);

} // namespace zorv::disc
