// Where a conversion says what it did.
#pragma once

#include <functional>
#include <string>

namespace cmr {

// Takes one line, without a line end, on the thread that converts.
using Log = std::function<void(const std::string&)>;

// Formats a line of the log like printf. Names come from the files, so it is cut to 1023 bytes.
[[gnu::format(printf, 1, 2)]] std::string sf(const char* format, ...);

} // namespace cmr
