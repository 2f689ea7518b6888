// Puts pictures beside each other into one, each with its name below.
//   contact_sheet SHEET.png COLUMNS PICTURE.png...
#include "launcher/pictures/pictures.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace {

using launcher::icon::Image;

constexpr int kTileWidth = 640;
constexpr int kMargin = 16;
constexpr int kCaption = 32;
// SDL's debug font is 8 by 8 pixels, so a letter takes 16 by 16 here. A caption starts 8 pixels
// below its picture and ends within kCaption, and 40 letters fill the width of a tile.
constexpr float kCaptionScale = 2;

Image MakeImage(int width, int height) {
  return {width, height, base::Bytes(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4)};
}

std::uint8_t* At(Image& image, int x, int y) {
  return &image.pixels[(static_cast<std::size_t>(y) * static_cast<std::size_t>(image.width) +
                        static_cast<std::size_t>(x)) *
                       4];
}

// Makes a picture smaller. Each pixel is the mean of those that it stands for.
Image Shrink(Image& image, int width) {
  const double step = static_cast<double>(image.width) / width;
  // A very flat picture would round down to no rows at all, so at least one is kept.
  Image small = MakeImage(width, std::max(1, static_cast<int>(image.height / step)));
  // Maps a position in the small picture to one in the source. The limit keeps it inside the
  // source, whatever the rounding does.
  const auto source = [&](int position, int limit) { return std::min(static_cast<int>(position * step), limit); };
  for (int y = 0; y < small.height; ++y) {
    const int top = source(y, image.height - 1);
    // Each block has at least one row, and likewise one column, so the division below never meets
    // 0. This also lets narrow pictures grow: at a width of 320 the step is 0.5, and columns 0 and
    // 1 both read source column 0.
    const int bottom = std::max(source(y + 1, image.height), top + 1);
    for (int x = 0; x < width; ++x) {
      const int left = source(x, image.width - 1);
      const int right = std::max(source(x + 1, image.width), left + 1);
      for (int channel = 0; channel < 4; ++channel) {
        int sum = 0;
        for (int from_y = top; from_y < bottom; ++from_y) {
          for (int from_x = left; from_x < right; ++from_x) sum += At(image, from_x, from_y)[channel];
        }
        At(small, x, y)[channel] = static_cast<std::uint8_t>(sum / ((bottom - top) * (right - left)));
      }
    }
  }
  return small;
}

struct Tile {
  std::string name;
  Image picture;
  int left = 0;
  int top = 0;
};

// Places the pictures row by row, each row as high as its tallest picture. Returns where the next row would begin.
int Place(std::vector<Tile>& tiles, int columns) {
  int top = kMargin;
  int next_top = top;
  for (int i = 0; i < static_cast<int>(tiles.size()); ++i) {
    // Only the first tile of a row moves top, while next_top grows with each taller one. With two
    // columns and heights of 360 and 480, the second row begins at 16 + 480 + 32 + 16 = 544.
    if (i % columns == 0) top = next_top;
    Tile& tile = tiles[static_cast<std::size_t>(i)];
    tile.left = kMargin + i % columns * (kTileWidth + kMargin);
    tile.top = top;
    next_top = std::max(next_top, top + tile.picture.height + kCaption + kMargin);
  }
  return next_top;
}

// Copies whole rows, alpha included, without blending or clipping. The picture must fit into the
// sheet, which holds for the positions from Place and the size that MakeSheet derives from them.
void Paste(Image& sheet, Image& picture, int left, int top) {
  for (int y = 0; y < picture.height; ++y) {
    std::copy_n(At(picture, 0, y), picture.width * 4, At(sheet, left, top + y));
  }
}

Image MakeSheet(std::vector<Tile>& tiles, int columns) {
  // Place has to run first: it gives the sheet's height and sets the positions that the captions
  // and pictures use.
  const int height = Place(tiles, columns);
  Image sheet = MakeImage(columns * (kTileWidth + kMargin) + kMargin, height);
  // The surface draws straight into the sheet's pixels and doesn't own them, so they must stay
  // where they are until it is destroyed.
  SDL_Surface* const surface =
      SDL_CreateSurfaceFrom(sheet.width, sheet.height, SDL_PIXELFORMAT_RGBA32, sheet.pixels.data(), sheet.width * 4);
  SDL_Renderer* const renderer = SDL_CreateSoftwareRenderer(surface);
  SDL_SetRenderDrawColor(renderer, 40, 40, 44, 255);
  SDL_RenderClear(renderer);
  SDL_SetRenderScale(renderer, kCaptionScale, kCaptionScale);
  SDL_SetRenderDrawColor(renderer, 230, 230, 230, 255);
  for (const Tile& tile : tiles) {
    const int caption = tile.top + tile.picture.height + kMargin / 2;
    // The render scale also multiplies positions, so they are divided by it to land on the
    // intended pixel.
    SDL_RenderDebugText(renderer, static_cast<float>(tile.left) / kCaptionScale,
                        static_cast<float>(caption) / kCaptionScale, tile.name.c_str());
  }
  SDL_RenderPresent(renderer);
  SDL_DestroyRenderer(renderer);
  SDL_DestroySurface(surface);
  // The pictures go in after the renderer is done, as its clearing would otherwise wipe them out.
  for (Tile& tile : tiles) Paste(sheet, tile.picture, tile.left, tile.top);
  return sheet;
}

} // namespace

int main(int argc, char** argv) {
  // Too few arguments count as 0 columns, and atoi gives 0 for text that isn't a number, so one
  // check covers both and also keeps Place from dividing by 0.
  const int columns = argc > 3 ? std::atoi(argv[2]) : 0;
  if (columns < 1) {
    std::fputs("contact_sheet SHEET.png COLUMNS PICTURE.png...\n", stderr);
    return 2;
  }
  std::vector<Tile> tiles;
  for (int i = 3; i < argc; ++i) {
    Image picture = launcher::LoadPng(argv[i]);
    // One unreadable picture ends the program before the sheet is written.
    if (picture.empty()) {
      std::fprintf(stderr, "%s isn't a picture\n", argv[i]);
      return EXIT_FAILURE;
    }
    tiles.push_back({std::filesystem::path(argv[i]).stem().string(), Shrink(picture, kTileWidth)});
  }
  return launcher::SavePng(MakeSheet(tiles, columns), argv[1]) ? EXIT_SUCCESS : EXIT_FAILURE;
}
