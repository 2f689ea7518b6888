// Starts threads that run until the process is gone.
#pragma once

#include <functional>

// Returns false when the thread can't be started. Signals of broken pipes don't reach it.
bool StartDetachedThread(std::function<void()> work);
