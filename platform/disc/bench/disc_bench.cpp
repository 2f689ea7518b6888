// Hashes a large disc beside the tools that players would use for it: openssl for a plain image, dolphin-tool for
// packed ones. A tool that isn't installed is left out.
#include "platform/disc/disc.h"
#include "testkit/bench.h"
#include "testkit/disc.h"
#include "testkit/noise.h"
#include "testkit/scratch.h"

#include <cstdlib>

namespace {

constexpr int kRuns = 3;

// A large disc of which half packs well, like a game's.
testkit::DiscImage LargeDisc() {
  constexpr std::size_t kFileSize = 4 << 20;
  testkit::Disc disc;
  disc.noise_in_gaps = true;
  for (int i = 0; i < 100; ++i) {
    disc.files.push_back({std::to_string(i) + ".noise", testkit::Noise(kFileSize, static_cast<std::uint64_t>(i))});
    base::Bytes records = testkit::Noise(kFileSize, 1000);
    for (std::size_t at = 64; at < records.size(); ++at) {
      if (records[at] % 16 != 0) records[at] = records[at - 64];
    }
    disc.files.push_back({std::to_string(i) + ".records", std::move(records)});
  }
  return testkit::MakeDiscImage(disc);
}

bool Run(const std::string& command) { return std::system((command + " >/dev/null 2>&1").c_str()) == 0; }

void Compare(const char* name, const std::string& image, const std::string& command, double goal) {
  if (!Run(command)) {
    std::printf("%-36s the other tool isn't installed\n", name);
    return;
  }
  char sha1[41];
  const double ours = testkit::BestSeconds([&] { PortDisc_HashSha1(image.c_str(), nullptr, nullptr, sha1); }, kRuns);
  if (sha1[0] == '\0') {
    std::printf("%-36s failed\n", name);
    return;
  }
  const double theirs = testkit::BestSeconds([&] { Run(command); }, kRuns);
  testkit::ExpectAtLeast(name, theirs / ours, goal);
}

} // namespace

int main() {
  const testkit::ScratchFolder folder;
  const std::string disc = folder / "disc.iso";
  if (LargeDisc().Write(disc)) return 1;
  Compare("hash an ISO / openssl", disc, "openssl dgst -sha1 " + disc, 0.95);

  // The tool keeps its settings in a folder of its own.
  const std::string tool = "PATH=$PATH:/usr/games HOME=" + folder.path().string() + " dolphin-tool ";
  const std::string user = " -u " + (folder / "user").string();
  const std::string gcz = folder / "disc.gcz";
  Run(tool + "convert -f gcz -b 32768 -i " + disc + " -o " + gcz + user);
  Compare("hash a GCZ / dolphin-tool", gcz, tool + "verify -a sha1 -i " + gcz + user, 1.0);
  const std::string rvz = folder / "disc.rvz";
  Run(tool + "convert -f rvz -b 131072 -c zstd -l 5 -i " + disc + " -o " + rvz + user);
  Compare("hash an RVZ / dolphin-tool", rvz, tool + "verify -a sha1 -i " + rvz + user, 1.0);
}
