/*
 * Sends each kind of converter line to standard output: `converter_lines` words it, and `say`
 * prints it under one lock that all threads share.
 */
#include "engine/formats/n3ds/support/output.h"

#include "engine/formats/converter_lines.h"

#include <cstdio>
#include <mutex>

namespace n3ds {
namespace {

namespace converter_lines = engine::formats::converter_lines;

std::mutex out_mu;

} // namespace

void say(const std::string& line) {
  const std::lock_guard lock(out_mu);
  std::puts(line.c_str());
  // Standard output into a pipe is buffered in blocks, so without the flush the launcher would see
  // progress late.
  std::fflush(stdout);
}

void say_stage(std::string_view name, std::int64_t from, std::int64_t to) {
  say(converter_lines::Stage(name, from, to));
}

void say_progress(std::int64_t done, std::int64_t total, std::string_view text) {
  say(converter_lines::Progress(done, total, text));
}

void say_done(std::uint64_t first, std::uint64_t second, std::uint64_t bytes) {
  say(converter_lines::Done(first, second, bytes));
}

void say_error(std::string_view sentence) { say(converter_lines::Error(sentence)); }

} // namespace n3ds
