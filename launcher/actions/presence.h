// The player's status in the chat app.
#pragma once

#include "engine/settings/settings.h"
#include "launcher/game/game_info.h"

#include <cstdint>
#include <memory>

namespace engine::presence {
class Client;
}

namespace launcher {

struct PresenceState {
  void UpdatePresence(bool is_playing);

  const GameInfo& info;
  const engine::settings::Registry& settings;
  std::shared_ptr<engine::presence::Client> presence;
  std::uint64_t presence_looked_at = 0; // 0: never
  std::int64_t presence_start = 0;      // in Unix seconds; 0: not yet shown
};

} // namespace launcher
