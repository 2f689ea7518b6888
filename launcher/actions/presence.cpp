// Tells the chat app what the player is doing, while the player allows it.
#include "engine/presence/client.h"

#include "launcher/actions/presence.h"
#include "launcher/sys/text.h"

#include <SDL3/SDL_timer.h>

#include <ctime>

namespace launcher {
namespace {

constexpr std::uint64_t kInterval = 1000; // milliseconds between looks

bool IsWanted(const PresenceState& state) {
  return !state.info.presence_app_id.empty() && state.info.presence_allowed &&
         state.settings.Bool("system.discord_presence");
}

void StartClient(PresenceState& state) {
  using namespace std::chrono_literals;
  engine::presence::Config config = {.client_id = state.info.presence_app_id,
                                     .test_endpoint = state.info.presence_test_endpoint,
                                     .stop_wait = 1500ms,
                                     .log = Environment("ZORV_DISCORD_LOG").starts_with('1')};
  if (!config.test_endpoint.empty()) config.min_send_interval = config.retry = 1s;
  state.presence = std::make_shared<engine::presence::Client>();
  state.presence->Start(config);
  if (state.presence_start == 0) state.presence_start = std::time(nullptr);
}

} // namespace

void PresenceState::UpdatePresence(bool is_playing) {
  const std::uint64_t now = std::max<std::uint64_t>(SDL_GetTicks(), 1);
  if (presence_looked_at != 0 && now - presence_looked_at < kInterval) return;
  presence_looked_at = now;
  if (!IsWanted(*this)) return presence.reset();
  if (presence == nullptr) StartClient(*this);
  if (is_playing) return presence->Clear(); // the game shows its own status
  presence->Set({.details = info.presence_details,
                 .state = info.presence_state ? info.presence_state() : "",
                 .large_image = info.presence_image,
                 .large_text = info.presence_image_text,
                 .start = presence_start});
}

} // namespace launcher
