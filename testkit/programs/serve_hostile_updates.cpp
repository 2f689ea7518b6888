// Serves updates that no launcher may install: whoever asks for the feed again gets the next one.
//   serve_hostile_updates FILE
// FILE then has one line: how many there are, the feed's address and its public key.
#include "base/files.h"
#include "testkit/hostile_updates.h"

#include <atomic>
#include <cstdio>
#include <unistd.h>

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fprintf(stderr, "Usage: serve_hostile_updates FILE\nServes bad updates until it is ended.\n");
    return 2;
  }
  const engine::update::Seed seed{1};
  std::vector<testkit::HostileUpdate> updates;
  std::atomic<bool> ready = false;
  std::size_t next = 0;
  const testkit::HttpServer server([&](const std::string& path) -> testkit::HttpAnswer {
    if (!ready || next > updates.size()) return {.head = "HTTP/1.1 404 Not Found\r\n"};
    if (path == "/package" && next > 0) return updates[next - 1].package;
    if (path != "/update.json" || next == updates.size()) return {.head = "HTTP/1.1 404 Not Found\r\n"};
    std::printf("%zu: %s\n", next, updates[next].what.c_str());
    std::fflush(stdout);
    return {.body = updates[next++].feed};
  });
  updates = testkit::HostileUpdates(server.Address("/package"), seed);
  ready = true;
  const std::string line =
      std::to_string(updates.size()) + " " + server.Address("/update.json") + " " + testkit::PublicKeyOf(seed) + "\n";
  if (base::ReplaceFile(argv[1], std::string_view(line))) return 1;
  while (true) pause();
}
