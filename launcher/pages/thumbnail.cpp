// The pictures of saves, kept as textures that follow their files.
#include "base/folders.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/widgets.h"
#include "launcher/window.h"

#include <algorithm>

namespace launcher {
namespace {

// Draws the picture of a save from a texture that is cached under the picture's path. Each draw
// first lets LookAtFile bring the cached entry up to date with the file, then shows the texture,
// or a framed box with a short text while there is none. The disk is asked only after a pause, so
// drawing in every frame stays cheap.
constexpr std::uint64_t kPause = 1500; // milliseconds between two looks at a file

void LookAtFile(SDL_Renderer* renderer, const std::filesystem::path& file, WindowState::Thumb& thumb) {
  // At least 1, because a looked_at of 0 means that the file hasn't been looked at yet.
  const std::uint64_t now = std::max<std::uint64_t>(SDL_GetTicks(), 1);
  if (thumb.looked_at != 0 && now - thumb.looked_at <= kPause) return;
  thumb.looked_at = now;
  const bool present = base::IsFile(file);
  std::error_code error;
  const std::filesystem::file_time_type time =
      present ? std::filesystem::last_write_time(file, error) : std::filesystem::file_time_type{};
  // A missing file is settled once its texture is gone. One that is there but gave no texture
  // counts as changed, so loading is tried again at each look.
  const bool unchanged = present ? thumb.texture != nullptr && time == thumb.file_time : thumb.texture == nullptr;
  if (unchanged) return;
  thumb.file_time = time;
  const icon::Image image = present ? LoadPng(file) : icon::Image{};
  thumb.size = {static_cast<float>(image.width), static_cast<float>(image.height)};
  thumb.texture = MakeTexture(renderer, image);
}

void DrawPlaceholder(float scale, const ImVec2& size) {
  const ImVec2 start = ImGui::GetCursorScreenPos();
  const ImVec2 end(start.x + size.x, start.y + size.y);
  ImGui::Dummy(size);
  ImDrawList& list = *ImGui::GetWindowDrawList();
  list.AddRectFilled(start, end, ImGui::GetColorU32(ImGuiCol_FrameBg), 3 * scale);
  list.AddRect(start, end, ImGui::GetColorU32(ImGuiCol_Border), 3 * scale);

  const char* const text = engine::i18n::Tr("no picture yet");
  const float room = size.x - 4 * scale;
  const ImVec2 text_size = ImGui::CalcTextSize(text, nullptr, false, room);
  // Wrapped text that is too high for the box is left out; the empty frame stays.
  if (text_size.y > size.y) return;
  list.AddText(ImGui::GetFont(), ImGui::GetFontSize(),
               {start.x + (size.x - std::min(text_size.x, size.x)) / 2, start.y + (size.y - text_size.y) / 2},
               ImGui::GetColorU32(kDim), text, nullptr, room);
}

} // namespace

void WindowState::DrawThumbnail(const std::filesystem::path& picture, float height, float max_width) {
  Thumb& thumb = thumbs[picture.string()];
  LookAtFile(renderer, picture, thumb);
  if (thumb.texture == nullptr) return DrawPlaceholder(scale, {std::min(max_width, height * 4 / 3), height});
  // The smaller ratio keeps the proportions within both limits: 640 by 480 in a height of 120 and
  // a width of 200 gives min(0.25, 0.3125), so 160 by 120.
  const float fit = std::min(height / thumb.size.y, max_width / thumb.size.x);
  ImGui::Image(thumb.texture.get(), {thumb.size.x * fit, thumb.size.y * fit});
}

} // namespace launcher
