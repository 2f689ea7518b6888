/*
 * Makes the game's disc and the variants that readers must tell from it. GameDisc collects the
 * main program and the files into a description, which MakeDiscImage turns into an image. Some
 * variants change the description before that step, others change bytes or the length of the
 * finished image. GameDiscs gives each image a name and a line that says what it is.
 */
#include "testkit/game_disc.h"

#include "testkit/game_data.h"
#include "testkit/game_files.h"
#include "testkit/noise.h"

namespace testkit {
namespace {

constexpr std::uint64_t kDiscSize = 24 << 20; // large enough that readers report their progress several times

DiscImage DiscWithId(std::string_view game_id) {
  Disc disc = GameDisc();
  disc.game_id = game_id;
  // The fourth character of the id picks the program, 'P' for "GQVP01", so an id needs at least
  // four. TessivDisc passes 'T' but keeps the game's id.
  disc.main_dol = OtherMainProgram(game_id[3]);
  return MakeDiscImage(disc);
}

DiscImage WiiDisc() {
  DiscImage image = DiscWithId("RWNE01");
  // The second word clears the four bytes at 0x1C, where a GameCube disc has its own mark.
  image.Overwrite(0x18, base::BigEndianWriter().U32(0x5D1C9EA3).U32(0).bytes());
  return image;
}

DiscImage NkitDisc() {
  DiscImage image = MakeDiscImage(GameDisc());
  image.Overwrite(512, base::BigEndianWriter().Text("NKIT v01").bytes());
  return image;
}

DiscImage PaddedDisc() {
  Disc disc = GameDisc();
  disc.noise_in_gaps = true;
  return MakeDiscImage(disc);
}

DiscImage ChangedDisc() {
  DiscImage image = MakeDiscImage(GameDisc());
  // Flipping a bit is sure to change the byte, whatever it was, and leaves the size alone.
  image.content.back() ^= 1;
  return image;
}

DiscImage CutDisc() {
  DiscImage image = MakeDiscImage(GameDisc());
  // The cut has to be shorter than the last file, the 50000 bytes of "noise.bin", to leave the
  // others whole.
  image.content.resize(image.content.size() - 20000);
  // The size is stated apart from the content, so it has to follow the cut.
  image.size = image.content.size();
  return image;
}

} // namespace

Disc GameDisc() { return GameDisc(GameModule(), GameTexts()); }

Disc GameDisc(const CommonModule& module, const base::Bytes& texts) {
  Disc disc;
  disc.title = "Made-up Test Disc   "; // readers leave the blanks out
  disc.main_dol = MainProgram();
  disc.files = PictureArchives();
  disc.files.push_back({"common.fsys", CommonArchive(module, texts)});
  for (DiscFile& archive : TeamArchives()) disc.files.push_back(std::move(archive));
  disc.files.push_back({"Jnfsys.toc", ArchiveList()});
  disc.files.push_back({"opening.bnr", Banner()});
  disc.files.push_back({"empty.bin"});
  for (DiscFile& archive : RoomArchives()) disc.files.push_back(std::move(archive));
  for (DiscFile& file : SoundFiles()) disc.files.push_back(std::move(file));
  // This stays the last file because CutDisc takes its 20000 bytes from the end.
  disc.files.push_back({"noise.bin", Noise(50000)});
  disc.empty_folders = {"Movie"};
  disc.size = kDiscSize;
  return disc;
}

Disc TessivDisc() {
  Disc disc = GameDisc();
  disc.main_dol = OtherMainProgram('T');
  return disc;
}

std::vector<NamedDisc> GameDiscs() {
  return {
      {"game", "the American edition, GQVE01, which the suite supports", MakeDiscImage(GameDisc())},
      {"tessiv", "the derived game Tessiv: the same but for its main program", MakeDiscImage(TessivDisc())},
      {"europe", "the European edition, GQVP01", DiscWithId("GQVP01")},
      {"japan", "the Japanese edition, GQVJ01", DiscWithId("GQVJ01")},
      {"other_game", "another game, GM4E01", DiscWithId("GM4E01")},
      {"wii", "a disc with the mark of another console, RWNE01", WiiDisc()},
      {"nkit", "the game's disc with the mark of an NKit image", NkitDisc()},
      {"padded", "the game's disc with noise between its files, as original discs have it", PaddedDisc()},
      {"changed", "the game's disc with one changed byte", ChangedDisc()},
      {"cut", "the game's disc, cut in its last file", CutDisc()},
  };
}

} // namespace testkit
