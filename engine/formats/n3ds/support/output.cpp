#include "engine/formats/n3ds/support/output.h"

#include <cstdio>
#include <mutex>

namespace n3ds {
namespace {

std::mutex out_mu;

} // namespace

using std::to_string;

void say(const std::string& line) {
  const std::lock_guard lock(out_mu);
  std::puts(line.c_str());
  std::fflush(stdout);
}

void say_stage(std::string_view name, std::int64_t from, std::int64_t to) {
  say("stage " + std::string(name) + " " + to_string(from) + " " + to_string(to));
}

void say_progress(std::int64_t done, std::int64_t total, std::string_view text) {
  say("progress " + to_string(done) + " " + to_string(total) + " " + std::string(text));
}

void say_done(std::uint64_t first, std::uint64_t second, std::uint64_t bytes) {
  say("done " + to_string(first) + " " + to_string(second) + " " + to_string(bytes));
}

} // namespace n3ds
