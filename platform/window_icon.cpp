/*
 * Does nothing with its arguments: a caller's RGBA buffer stays unwritten, so its content counts
 * only after true.
 */
#include "platform/window_icon.h"

int PortWindowIcon_Apply(SDL_Window*, const char*) { return 0; }
void PortWindowIcon_SetAppId(SDL_Window*, const char*) {}
bool PortWindowIcon_OwnRGBA(int, std::uint8_t*) { return false; }
bool PortWindowIcon_ResourceRGBA(int, int, std::uint8_t*) { return false; }
bool PortWindowIcon_SaveResource(int, const char*) { return false; }
