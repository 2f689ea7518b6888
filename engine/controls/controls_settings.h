// Keeps the ports' controls as settings: sections keyboard1 to keyboard4 and gamepad1 to gamepad4 of settings.ini.
#pragma once

#include "engine/controls/port_map.h"
#include "engine/settings/settings.h"

namespace engine::controls {

void RegisterSettings(settings::Registry& registry);

// Gives the values in force. Whatever can't be read, and every port but 0 to 3, has its defaults.
PortMap ReadPort(const settings::Registry& registry, int port);

// True when every value was accepted. When some weren't, the others are stored all the same.
bool WritePort(settings::Registry& registry, int port, const PortMap& map);

// Gives a message for each entry of a controls section in settings.ini that no setting has.
std::vector<std::string> UnknownEntries(const settings::Registry& registry);

} // namespace engine::controls
