// Works off a list of unequal jobs on several threads.
#pragma once

#include <cstddef>
#include <functional>

namespace cmr {

// Calls `job` with every index below `count`, each worker taking the lowest that is left. The calling thread is one of
// the `workers`, and does the work of those that can't be started. After a job has thrown no other is begun, and the
// first exception is thrown on when the running ones have ended.
void run_jobs(std::size_t count, int workers, const std::function<void(std::size_t index)>& job);

// From now on the process keeps freed memory for its next job. Giving it back to the system and taking it anew would
// hold up the other workers each time.
void keep_freed_memory();

} // namespace cmr
