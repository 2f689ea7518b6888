// Tells the chat app what the player is doing, while the player allows it.
#include "engine/presence/client.h"

#include "launcher/app.h"
#include "launcher/sys/text.h"

#include <ctime>

namespace launcher {
namespace {

constexpr std::uint64_t kInterval = 1000; // milliseconds between looks

bool IsWanted(const App& app) {
  return !app.info.presence_app_id.empty() && app.info.presence_allowed && app.settings.Bool("system.discord_presence");
}

void StartClient(App& app) {
  using namespace std::chrono_literals;
  engine::presence::Config config = {.client_id = app.info.presence_app_id,
                                     .test_endpoint = app.info.presence_test_endpoint,
                                     .stop_wait = 1500ms,
                                     .log = Environment("ZORV_DISCORD_LOG").starts_with('1')};
  if (!config.test_endpoint.empty()) config.min_send_interval = config.retry = 1s;
  app.presence = std::make_shared<engine::presence::Client>();
  app.presence->Start(config);
  if (app.presence_start == 0) app.presence_start = std::time(nullptr);
}

} // namespace

void App::UpdatePresence() {
  const std::uint64_t now = std::max<std::uint64_t>(SDL_GetTicks(), 1);
  if (presence_looked_at != 0 && now - presence_looked_at < kInterval) return;
  presence_looked_at = now;
  if (!IsWanted(*this)) return presence.reset();
  if (presence == nullptr) StartClient(*this);
  if (game_running || play_pending) return presence->Clear(); // the game shows its own status
  presence->Set({.details = info.presence_details,
                 .state = info.presence_state ? info.presence_state() : "",
                 .large_image = info.presence_image,
                 .large_text = info.presence_image_text,
                 .start = presence_start});
}

} // namespace launcher
