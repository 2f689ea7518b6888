// Where a conversion says what it did.
#pragma once

#include <functional>
#include <string>

namespace cmr {

// Takes one line, without a line end, on the thread that converts.
using Log = std::function<void(const std::string&)>;

} // namespace cmr
