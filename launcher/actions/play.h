// The game, from the press on Play to its end.
#pragma once

#include "launcher/game/game_info.h"
#include "launcher/sys/sys.h"

namespace launcher {

struct PlayState {
  sys::Process* game = nullptr;
  bool game_running = false;
  std::uint64_t makes_room_at = 0; // when the launcher closes for the game, unless it has more to do; 0: not any more
  std::uint64_t saves_in_use_seen_at = 0; // 0: never
  Text saves_in_use;                      // as `App::WhoHasSaves` last saw them
  bool play_pending = false;              // until the worker is ready
  std::string play_pending_disc;          // for which the player wanted it
  bool confirm_play = false;
  Text play_error;
};

} // namespace launcher
