/*
 * Keeps one step budget per thread: the outermost `ModelWork` opens and later clears it, and
 * `count_work` draws on it.
 */
#include "engine/formats/cmr/support/model_work.h"

#include "engine/formats/cmr/errors.h"

namespace cmr {
namespace {

struct Count {
  bool is_open = false;
  std::uint64_t steps = 0;
  std::uint64_t most = kMostSteps;
};
constinit thread_local Count count;

} // namespace

ModelWork::ModelWork(std::uint64_t attempts) : is_outermost_(!count.is_open) {
  if (is_outermost_) count = {.is_open = true, .most = attempts * kMostSteps};
}

ModelWork::~ModelWork() {
  if (is_outermost_) count = {};
}

void count_work(std::uint64_t steps) {
  // `steps` can't exceed `most`, so this difference can't wrap round, as a sum could.
  if (steps > count.most - count.steps) fail("the file asks for more work than any real model: too much to convert");
  if (count.is_open) count.steps += steps;
}

} // namespace cmr
