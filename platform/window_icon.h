// Shows icons that a program carries as a resource. Programs of this system carry none: every function reports that
// nothing was done, and the caller keeps what it has.
#pragma once

#include <cstdint>

struct SDL_Window;

extern "C" {
int PortWindowIcon_Apply(SDL_Window* window, const char* icon_file);
void PortWindowIcon_SetAppId(SDL_Window* window, const char* application_id);
bool PortWindowIcon_OwnRGBA(int edge, std::uint8_t* rgba);
bool PortWindowIcon_ResourceRGBA(int resource, int edge, std::uint8_t* rgba);
bool PortWindowIcon_SaveResource(int resource, const char* file);
}
