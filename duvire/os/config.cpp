#include "duvire/os/config.h"

namespace duvire {

constinit DuvireConfig g_config{};

} // namespace duvire
