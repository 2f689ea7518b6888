// The texts about discs, which the game program has translated by its own means.
#pragma once

#include "engine/i18n/text.h"
#include "games/zorv/disc/disc_verdict.h"

namespace zorv::disc {

[[gnu::format_arg(1)]] const char* Tr(const char* text);

// Judges like `PortZORV_JudgeDisc`, but leaves the verdict's message empty and returns it as a text.
engine::i18n::Text JudgeDisc(const char* path, bool (*progress)(std::uint64_t done, std::uint64_t total, void* context),
                             void* context, PortZORV_DiscVerdict& verdict);

} // namespace zorv::disc
