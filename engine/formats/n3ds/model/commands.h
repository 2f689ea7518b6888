// A mesh describes its buffers by the commands that set the handheld's graphics processor up for them.
#pragma once

#include "engine/formats/n3ds/model/model.h"

#include <cstdint>
#include <vector>

namespace n3ds {

struct PicaCmd {
  std::uint32_t reg = 0;
  std::vector<std::uint32_t> values; // never empty

  bool operator==(const PicaCmd&) const = default;
};

std::vector<PicaCmd> pica_cmds(const std::vector<std::uint32_t>& words);

// Fills `attrs`, `fixed` and `stride`.
void set_up_attributes(const std::vector<PicaCmd>& commands, KqSub& sub);

struct DrawCall {
  std::uint32_t primitive = 0;
  std::uint32_t index_count = 0;
  bool wide_indices = false; // 16 bits each, else 8
};

DrawCall draw_call_of(const std::vector<PicaCmd>& commands);

} // namespace n3ds
