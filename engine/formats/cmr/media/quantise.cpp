#include "engine/formats/cmr/media/quantise.h"

#include <algorithm>
#include <array>
#include <utility>

namespace cmr {
namespace {

using engine::formats::Texel;

constexpr std::size_t kColours = 255;

// The pixels of one cell.
struct Bucket {
  std::uint32_t count = 0;
  std::array<std::uint64_t, 4> sums{};

  void add(const Texel& pixel) {
    ++count;
    for (std::size_t c = 0; c < sums.size(); ++c) sums[c] += pixel[c];
  }

  void subtract(const Bucket& other) {
    count -= other.count;
    for (std::size_t c = 0; c < sums.size(); ++c) sums[c] -= other.sums[c];
  }

  Texel average() const {
    Texel colour{};
    for (std::size_t c = 0; c < sums.size() && count != 0; ++c)
      colour[c] = static_cast<std::uint8_t>(std::min(static_cast<float>(sums[c]) / static_cast<float>(count), 255.0F));
    return colour;
  }
};

// How many top bits of red, green, blue and alpha tell the cells apart.
struct Cube {
  std::array<int, 4> bits;

  std::size_t cells() const { return std::size_t{1} << (bits[0] + bits[1] + bits[2] + bits[3]); }

  std::size_t cell_of(const Texel& colour) const {
    std::size_t cell = 0;
    for (std::size_t c = 0; c < bits.size(); ++c) cell = cell << bits[c] | std::size_t{colour[c]} >> (8 - bits[c]);
    return cell;
  }

  std::vector<Bucket> count(std::span<const Texel> pixels) const {
    std::vector<Bucket> buckets(cells());
    for (const Texel& pixel : pixels) buckets[cell_of(pixel)].add(pixel);
    return buckets;
  }
};

constexpr Cube kFine{{3, 4, 3, 3}};
constexpr Cube kCoarse{{2, 2, 2, 2}};

// Both ends are part of the range.
struct Range {
  std::ptrdiff_t low, high;

  std::ptrdiff_t size() const { return high - low + 1; }
};

void sort_by_selection(Bucket* list, Range range) {
  for (Bucket* last = list + range.high; last > list + range.low; --last)
    std::swap(*std::ranges::min_element(list + range.low, last + 1, {}, &Bucket::count), *last);
}

// Gives the two parts that are still to be sorted; between them lie buckets as full as the pivot.
std::pair<Range, Range> partition(Bucket* list, Range range) {
  const auto [low, high] = range;
  std::ptrdiff_t pivot = low + range.size() / 2;
  for (const auto& [a, b] : {std::pair{low, pivot}, std::pair{low, high}, std::pair{pivot, high}}) {
    if (list[a].count < list[b].count) std::swap(list[a], list[b]);
  }

  const std::uint32_t count = list[pivot].count;
  std::ptrdiff_t up = low, down = high;
  while (true) {
    if (pivot > up) {
      do ++up;
      while (up < pivot && list[up].count >= count);
    }
    if (pivot <= up) {
      do ++up;
      while (up <= high && list[up].count >= count);
    }
    do --down;
    while (down > pivot && list[down].count < count);
    if (down < up) break;
    std::swap(list[up], list[down]);
    if (pivot == down) pivot = up;
  }

  const auto pass_equal_ones = [&](std::ptrdiff_t stop) {
    do --down;
    while (down > stop && list[down].count == count);
  };
  if (pivot < ++down) pass_equal_ones(pivot);
  if (pivot >= down) pass_equal_ones(low);
  return {{low, down}, {up, high}};
}

// Puts the fullest first. The order in which this very quicksort leaves equally full buckets decides the palette: no
// other sort may take its place.
std::vector<Bucket> sorted_palette(std::vector<Bucket> buckets) {
  constexpr std::ptrdiff_t kLongestSelection = 8;
  std::vector<Range> pending = {{0, std::ssize(buckets) - 1}};
  while (!pending.empty()) {
    const Range range = pending.back();
    pending.pop_back();
    if (range.size() <= kLongestSelection) {
      sort_by_selection(buckets.data(), range);
      continue;
    }
    const auto [left, right] = partition(buckets.data(), range);
    for (const Range& part : {left, right}) {
      if (part.size() > 1) pending.push_back(part);
    }
  }
  return buckets;
}

// Takes the fullest fine buckets out of the coarse ones, as many as the palette has room for beside the coarse ones
// that are left. Returns how many.
std::size_t subtract_buckets(std::vector<Bucket>& coarse, const std::vector<Bucket>& fine) {
  const auto room = [&] {
    const auto used = std::ranges::count_if(coarse, [](const Bucket& bucket) { return bucket.count != 0; });
    return kColours - std::min(static_cast<std::size_t>(used), kColours);
  };
  std::size_t taken = 0;
  for (std::size_t wanted = room(); taken < wanted; wanted = room()) {
    for (; taken < wanted; ++taken) coarse[kCoarse.cell_of(fine[taken].average())].subtract(fine[taken]);
  }
  return taken;
}

// Gives for each cell the first of the palette's colours `first` to `end` - 1 that lies in it, or else `otherwise`.
base::Bytes lookup(const Cube& cube, const std::vector<Texel>& palette, std::size_t first, std::size_t end,
                   std::uint8_t otherwise) {
  base::Bytes indices(cube.cells(), otherwise);
  for (std::size_t i = end; i-- > first;) indices[cube.cell_of(palette[i])] = static_cast<std::uint8_t>(i);
  return indices;
}

} // namespace

Quantised quantise(std::span<const Texel> pixels) {
  const std::vector<Bucket> fine = sorted_palette(kFine.count(pixels));
  std::vector<Bucket> coarse = kCoarse.count(pixels);
  const std::size_t coarse_colours = kColours - subtract_buckets(coarse, fine);
  coarse = sorted_palette(std::move(coarse));

  Quantised result;
  for (std::size_t i = 0; i < kColours; ++i)
    result.palette.push_back((i < coarse_colours ? coarse[i] : fine[i - coarse_colours]).average());

  constexpr std::uint8_t kNone = kColours;
  const base::Bytes by_coarse = lookup(kCoarse, result.palette, 0, coarse_colours, 0);
  const base::Bytes by_fine = lookup(kFine, result.palette, coarse_colours, kColours, kNone);
  result.indices.reserve(pixels.size());
  for (const Texel& pixel : pixels) {
    const std::uint8_t own = by_fine[kFine.cell_of(pixel)];
    result.indices.push_back(own != kNone ? own : by_coarse[kCoarse.cell_of(pixel)]);
  }
  return result;
}

} // namespace cmr
