// Says in the log what machine the game runs on.
#pragma once

#include <string>

namespace duvire {

void log_system_information();

namespace detail {

// The distribution and its version; "Unknown" if it doesn't say.
std::string system_version_string();

} // namespace detail
} // namespace duvire
