// The one thread that encodes, submits and presents, in the order in which the work was posted.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace duvire::gfx::render_worker {

enum class ItemType : int { Idle = -1, BeginFrame, EncodePass, EndFrame, Work, Shutdown };

// The values may be of different moments.
struct State {
  ItemType type = ItemType::Idle;
  std::uint64_t frame = 0;
  double running_ms = 0;
  std::uint64_t pending = 0; // posted and not finished
  std::uint64_t queued = 0;
  std::uint64_t finished = 0;
};

void initialize();
// Finishes what was posted before.
void shutdown();

// These block while 256 items wait. On the worker itself, or while none runs, the work is done at once.
void enqueue_begin_frame(std::uint64_t frame, std::function<void()> work);
void enqueue_encode_pass(std::uint64_t frame, std::function<void()> work);
void enqueue_end_frame(std::uint64_t frame, std::function<void()> work);
void enqueue_work(std::function<void()> work);

// Returns when everything posted before has run.
void synchronize();

// Destroys the finished work, and what it holds, on the calling thread.
void free_retired();

bool is_running();
bool is_idle();
bool is_worker_thread();
State state();
const char* item_type_name(ItemType type);
// Puts the state in words for reports of a long wait.
std::string describe(const State& state);

} // namespace duvire::gfx::render_worker
