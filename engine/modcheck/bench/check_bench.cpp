// Checks a big mod beside "sha256sum", which only reads the same files.
#include "engine/modcheck/check.h"
#include "testkit/bench.h"
#include "testkit/noise.h"
#include "testkit/picture.h"
#include "testkit/scratch.h"

#include <cstdlib>

namespace {

constexpr std::uint64_t kModSize = 1 << 30;
constexpr std::size_t kFiles = 2000;

// Makes a file that packs as well as HD textures do: to about half.
base::Bytes TextureFile(std::uint64_t seed) {
  testkit::Picture picture = testkit::DrawFace(1024, 1024, {90, 160, 60, 255});
  const base::Bytes noise = testkit::Noise(picture.pixels.size(), seed);
  for (std::size_t i = 0; i < picture.pixels.size(); ++i) {
    testkit::Colour& pixel = picture.pixels[i];
    // Red gets eight bits of noise, green four and blue none. So 12 of the 24 colour bits can't be
    // packed, which gives the half.
    pixel.red = static_cast<std::uint8_t>(pixel.red ^ noise[i]);
    pixel.green = static_cast<std::uint8_t>(pixel.green ^ (noise[i] >> 4));
    pixel.alpha = 255;
  }
  return testkit::MakePng(picture);
}

void WriteMod(const testkit::ScratchFolder& folder) {
  folder.Write("mod.json", std::string_view(R"({"id": "big", "game": "zorv"})"));
  std::vector<base::Bytes> textures;
  for (std::uint64_t seed = 0; seed < 8; ++seed) textures.push_back(TextureFile(seed));

  // Starts at 1 because mod.json is a file too.
  std::size_t files = 1;
  std::uint64_t size = 0;
  // Eight different textures are repeated until they fill a third of the size.
  for (; size < kModSize / 3; ++files) {
    const base::Bytes& texture = textures[files % textures.size()];
    folder.Write("textures/" + std::to_string(files) + ".png", texture);
    size += texture.size();
  }
  // Shares what is left among the remaining files. The textures must stop short of kFiles, or this
  // would divide by zero; for that they need about 180 KB each on average.
  const base::Bytes rest = testkit::Noise((kModSize - size) / (kFiles - files));
  for (; files < kFiles; ++files) folder.Write("fsys/a.fsys/" + std::to_string(files) + ".bin", rest);
}

} // namespace

int main() {
  const testkit::ScratchFolder folder;
  WriteMod(folder);
  const double ours = testkit::BestSeconds(
      [&] {
        const engine::modcheck::Report report = engine::modcheck::CheckMod({.folder = folder.path()});
        // Shows when the made-up mod has problems, as the time might then not be that of a full
        // check.
        if (report.Count(engine::modcheck::Severity::problem) > 0) std::puts(report.Format().c_str());
      },
      3);
  const std::string command = "find " + folder.path().string() + " -type f -print0 | xargs -0 sha256sum >/dev/null";
  const double theirs = testkit::BestSeconds([&] { return std::system(command.c_str()); }, 3);
  std::printf("%.2f s, sha256sum %.2f s\n", ours, theirs);
  // The check may take up to twice as long: 1 s for sha256sum and 2 s for the check give just 0.5.
  testkit::ExpectAtLeast("mod check / sha256sum", theirs / ours, 0.5);
}
