// A set of SDL properties that goes with its scope.
#pragma once

#include <SDL3/SDL_properties.h>

#include <cstdint>

namespace duvire::window {

class Properties {
public:
  Properties() = default;
  Properties(const Properties&) = delete;
  Properties& operator=(const Properties&) = delete;
  ~Properties() { SDL_DestroyProperties(id_); }

  void set_text(const char* name, const char* value) { note(name, SDL_SetStringProperty(id_, name, value)); }
  void set_number(const char* name, std::int64_t value) { note(name, SDL_SetNumberProperty(id_, name, value)); }
  void set_flag(const char* name, bool value) { note(name, SDL_SetBooleanProperty(id_, name, value)); }
  void set_pointer(const char* name, void* value) { note(name, SDL_SetPointerProperty(id_, name, value)); }

  SDL_PropertiesID id() const { return id_; }
  // The name of the last property that couldn't be set; null if all were.
  const char* refused() const { return refused_; }

private:
  void note(const char* name, bool is_set) {
    if (!is_set) refused_ = name;
  }

  SDL_PropertiesID id_ = SDL_CreateProperties();
  const char* refused_ = nullptr;
};

} // namespace duvire::window
