// PNG files, and pictures as textures.
#pragma once

#include "launcher/pictures/icon.h"

#include <SDL3/SDL.h>

#include <memory>

namespace launcher {

// Returns an empty picture for a file that can't be read as one.
icon::Image LoadPng(const std::filesystem::path& file);
bool SavePng(const icon::Image& image, const std::filesystem::path& file);

struct DestroyTexture {
  void operator()(SDL_Texture* texture) const { SDL_DestroyTexture(texture); }
};
using Texture = std::unique_ptr<SDL_Texture, DestroyTexture>;

// Returns no texture for an empty picture.
Texture MakeTexture(SDL_Renderer* renderer, const icon::Image& image);

} // namespace launcher
