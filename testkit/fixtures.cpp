/*
 * Writes made-up files below one folder and gathers their descriptions for a README. Each Add lets
 * Prepare note the description and make the parent folders, then passes the result of its write to
 * Keep. Work goes on after an error, so Finish must be called last: it writes the README and hands
 * the kept error out. The functions at the end open a group before they add its files, since the
 * README lists lines in the order of the calls.
 */
#include "testkit/fixtures.h"

#include "base/files.h"
#include "base/text.h"
#include "testkit/common_module.h"
#include "testkit/game_disc.h"
#include "testkit/game_files.h"
#include "testkit/noise.h"
#include "testkit/script.h"
#include "testkit/sound.h"

namespace testkit {

void FixtureFolder::Group(std::string_view title) {
  // The blank line separates groups, so the first one goes without it.
  readme_.append(readme_.empty() ? "" : "\n").append(title).append("\n");
}

void FixtureFolder::Add(const std::string& name, std::string_view what, base::ByteView content) {
  // Prepare runs before the write, so a folder that can't be made is kept as the error ahead of
  // the failed write that follows from it.
  Keep(base::ReplaceFileUnflushed(Prepare(name, what), content));
}

void FixtureFolder::Add(const std::string& name, std::string_view what, std::string_view text) {
  Keep(base::ReplaceFileUnflushed(Prepare(name, what), text));
}

void FixtureFolder::Add(const std::string& name, std::string_view what, const DiscImage& image) {
  Keep(image.Write(Prepare(name, what)));
}

std::error_code FixtureFolder::Finish() {
  Keep(base::ReplaceFileUnflushed(folder_ / "README", std::string_view(readme_)));
  return error_;
}

std::filesystem::path FixtureFolder::Prepare(const std::string& name, std::string_view what) {
  if (!what.empty()) {
    // The length is passed along because a string_view need not end in a zero.
    readme_ += base::Fmt("  %-32s %.*s\n", name.c_str(), static_cast<int>(what.size()), what.data());
  }
  std::filesystem::path path = folder_ / name;
  std::error_code error;
  // A folder that exists already is no error here.
  std::filesystem::create_directories(path.parent_path(), error);
  Keep(error);
  return path;
}

void FixtureFolder::Keep(std::error_code error) {
  // Later errors are dropped, as they often follow from the first.
  if (!error_) error_ = error;
}

void AddDiscs(FixtureFolder& out) {
  out.Group("Disc images");
  for (const NamedDisc& disc : GameDiscs()) out.Add("discs/" + disc.name + ".iso", disc.what, disc.image);
  out.Add("discs/text.iso", "a text file with the name of a disc image", std::string_view("This is not a disc.\n"));
}

void AddGameFiles(FixtureFolder& out) {
  out.Group("Files of the game's disc");
  out.Add("game_files/main.dol", "the main program", MainProgram());
  out.Add("game_files/common.fsys", "an archive with packed, plain and empty members", CommonArchive());
  out.Add("game_files/common_rel.rel", "the module with the game's tables", CommonModule().Make());
  out.Add("game_files/common.scd", "a compiled script", MakeScript(SmallScript()));
}

void AddSounds(FixtureFolder& out) {
  out.Group("Sounds");
  const WavFile wav{
      .channels = 2, .rate = 44100, .bits = 24, .extensible = true, .loop = {100, 999}, .data = Noise(6000)};
  out.Add("sounds/loop.wav", "noise of 24 bits with a loop", wav.Make());
  out.Add("sounds/tone.ogg", "a tone with a loop in its comments", SmallOgg());
  const SoundBank bank = SmallSoundBank();
  out.Add("sounds/bank.sdir", "a directory of three samples", bank.directory);
  out.Add("sounds/bank.samp", "the samples", bank.samples);
  out.Add("sounds/bank.proj", "the effects that start them", bank.project);
  out.Add("sounds/bank.pool", "the macros between the two", bank.pool);
}

} // namespace testkit
