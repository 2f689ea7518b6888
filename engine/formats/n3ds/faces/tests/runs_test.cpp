// The face run and the pictures of the Zibbdex, drawn by the stand-in for the game.
#include "base/text.h"
#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/fsys_write.h"
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/faces/index_pictures.h"
#include "engine/formats/n3ds/faces/internal.h"
#include "engine/formats/n3ds/support/files.h"
#include "testkit/handheld/creature.h"
#include "testkit/models/models.h"
#include "testkit/scratch.h"
#include "testkit/variable.h"

#include <gmock/gmock.h>

#include <mutex>
#include <sstream>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using testing::StartsWith;
using testing::UnorderedElementsAre;
using testkit::Variable;

// The second run hangs on MemAvailable and not on MemFree: 4608000 kB is just enough, and with one
// less there is a single run however much is free. When the line is missing, the processors alone
// decide, and 3 are too few.
TEST(GameRuns, TwoNeedProcessorsAndMemory) {
  const auto runs = [](unsigned processors, const char* meminfo) {
    std::istringstream stream(meminfo);
    return runs_allowed_by(processors, stream);
  };
  EXPECT_EQ(runs(4, "MemFree: 1 kB\nMemAvailable: 4608000 kB\n"), 2);
  EXPECT_EQ(runs(4, "MemFree: 9999999 kB\nMemAvailable: 4607999 kB\n"), 1);
  EXPECT_EQ(runs(4, ""), 2);
  EXPECT_EQ(runs(3, ""), 1);
  const Variable nonsense("GEN57_ZORV_RUNS", "-2");
  EXPECT_GE(zorv_runs(), 1);
}

TEST(GameRuns, ShareTheKeysInBatchesThatFitAVariable) {
  // Writes each batch as its count and the length of its joined keys, and ends each share with a
  // bar, so that a whole deal can be compared as one text.
  const auto dealt = [](const std::vector<std::size_t>& key_sizes, int runs) {
    PictureOrders orders;
    for (const std::size_t size : key_sizes) orders.push_back({std::string(size, 'k')});
    std::string text;
    for (const Share& share : shares_of(orders, runs)) {
      for (const Batch& batch : share) text += base::Fmt("%d:%zu ", batch.count, batch.keys.size());
      text += "|";
    }
    return text;
  };
  EXPECT_EQ(dealt({}, 2), "");
  EXPECT_EQ(dealt({1, 2, 3}, 5), "1:1 |1:2 |1:3 |");
  // Seven orders are split into 3 and 4. The lengths include the commas: 3 keys of 1 and 2 commas
  // are 5.
  EXPECT_EQ(dealt({1, 1, 1, 1, 1, 1, 1}, 2), "3:5 |4:7 |");
  // Zero runs still give one share, cut into batches below 24000 characters: 23997 + 1 and a comma
  // is 23999 and fits, while 23997 + 2 and a comma would be 24000 and starts a new batch. A key
  // that is too long by itself gets a batch of its own rather than being dropped.
  EXPECT_EQ(dealt({23997, 1, 23997, 2, 30000, 1}, 0), "2:23999 1:23997 1:2 1:30000 1:1 |");
}

class DrawingTest : public testing::Test {
protected:
  // Cameras and games run side by side and report from several threads, hence the lock. The
  // callback keeps a pointer to the fixture and must not outlive it.
  cmr::Log log() {
    return [this](const std::string& line) {
      const std::lock_guard lock(mutex_);
      lines_.push_back(line);
    };
  }
  DrawingProgress progress() {
    return [this](int done, int total, const std::string& label) {
      log()(base::Fmt("progress %d %d %s", done, total, label.c_str()));
    };
  }

  testkit::ScratchFolder folder_;
  std::mutex mutex_;
  std::vector<std::string> lines_;
};

class FaceRun : public DrawingTest {
protected:
  static constexpr int kGroup = 1;

  static const base::Bytes& archive() {
    static const base::Bytes bytes = [] {
      const Species species = parse_species(kCreature.Model(), kCreature.Textures(), kCreature.Motions());
      const engine::formats::FsysMember model{
          .type = 15, .name = "m", .stored = convert_ladder(species, testkit::GameModel{}.Make(), 40, 0, nullptr)};
      return engine::formats::MakeFsys(1, {&model, 1});
    }();
    return bytes;
  }

  void add(int species) {
    folder_.Write(base::Fmt("pack/files/pkx_n3_%d.fsys", species), archive());
    args_.species.insert(species);
    args_.groups[species] = kGroup;
  }

  // Forgets the last run first, so that expectations see this one only. The files in folder_ stay,
  // which lets a test follow one run with another.
  void make() {
    lines_.clear();
    starts_.clear();
    make_faces(args_);
  }

  // Notes the environment under the name of the log file, such as render_f0_0, and then really
  // runs the program. The lock covers just the map, for holding it during run_process would keep
  // two games from running side by side. The hook after_game_ comes when the process has ended but
  // before the caller learns of it, so a test can spoil the drawings in between.
  int start_game(const std::string& program, const std::vector<std::string>& arguments, const Environment* environment,
                 const std::string& output) {
    {
      const std::lock_guard lock(mutex_);
      starts_[fs::path(output).stem()] = *environment;
    }
    const int status = run_process(program, arguments, environment, output);
    if (after_game_) after_game_(fs::path(output).stem());
    return status;
  }

  std::string keys_of(const std::string& batch) { return starts_.at("render_" + batch).at("ZORV_RENDER_ICON"); }
  std::string text_of(const char* file) const { return text_or_empty(folder_ / file); }

  static constexpr testkit::HandheldCreature kCreature{.segments = 12};
  Garc garc_{ByteFile(folder_.Write("models", testkit::HandheldGameFiles({{kGroup, kCreature}})["a/0/9/4"].content)),
             0};
  std::map<std::string, Environment> starts_;
  std::function<void(const std::string& start)> after_game_;
  FacesArgs args_{.game = STAND_IN_GAME,
                  .zorv_disc = "disc.iso",
                  .pack = folder_ / "pack",
                  .work = folder_ / "work",
                  .data = folder_ / "lists",
                  .dump = "1-ab",
                  .garc = &garc_,
                  .jobs = 3,
                  .run = std::bind_front(&FaceRun::start_game, this),
                  .progress = progress(),
                  .log = log()};
};

TEST_F(FaceRun, EverySpeciesGetsAFaceOrAReason) {
  // 494 has all it needs. 495 is skipped by the game, 496 loses its file, 497 has no model group
  // and 498 a file that isn't an archive. 398 and 399 bring paths of their own through extra, and
  // the second path leads nowhere.
  for (const int species : {494, 495, 496, 497, 498}) add(species);
  fs::remove(folder_ / "pack/files/pkx_n3_496.fsys");
  args_.groups.erase(497);
  folder_.Write("pack/files/pkx_n3_498.fsys", "rubbish");
  folder_.Write("pack/textures/faces/495.png", "its box icon");
  args_.gen4_pack = args_.gen4_faces = folder_ / "gen4";
  args_.extra = {{398, {folder_.Write("gen4/files/pkx_g4_a.fsys", archive()), 430}}, {399, {"missing", 431}}};
  args_.species.insert({398, 399});
  args_.groups[398] = kGroup;
  args_.runs = 2;
  const Variable skip("STAND_IN_SKIP", "495"), inherited("ZORV_DATA_FOLDER", "mine"), sound("SDL_AUDIODRIVER", "x");
  make();

  EXPECT_EQ(text_of("pack/faces.json"), R"list({
 "494": "rendered",
 "495": "box icon (render missing)",
 "496": "box icon (model not in the pack)",
 "497": "box icon (camera: no model group in the dump)",
 "498": "box icon (camera: not an fsys)"
})list");
  EXPECT_EQ(text_of("work/faces_gen4.json"),
            "{\n \"398\": \"rendered\",\n \"399\": \"not drawn (model not in the pack)\"\n}");
  EXPECT_EQ(read_drawing(folder_ / "pack/textures/faces/494.png").value().width, 84);
  EXPECT_TRUE(read_drawing(folder_ / "gen4/textures/faces/398.png"));
  EXPECT_EQ(text_of("pack/textures/faces/495.png"), "its box icon");
  // Five cameras for seven species, as 496 and 399 have no file and are not counted. Three of the
  // five find a view and are drawn.
  EXPECT_THAT(lines_, IsSupersetOf({"Gen 4 face view 398: -0.900 17.400 0.000 r 3.400 (hand camera: its head)",
                                    "progress 5 5 face cameras", "progress 3 3 faces", "faces not drawn: [495.png]",
                                    "mending: [495]", "faces: 1 rendered, 4 from the box icon: 495, 496, 497, 498",
                                    "Gen 4 faces: 1 rendered, 1 not drawn: 399"}));
  EXPECT_THAT(lines_, Contains(StartsWith("render f1.0: 2 pictures asked, ")));

  // Three orders on two runs are dealt as one and two. 398 is asked for under the 430 given in
  // extra, the others under numbers such as 525 for 494; the last field names the picture.
  EXPECT_EQ(keys_of("f0_0"), "vorling:430:face=-0.9000/17.4000/0.0000/3.4000/18.0/6.0:398");
  EXPECT_THAT(keys_of("f1_0"), AllOf(StartsWith("vorling:525:face="), HasSubstr(":494,vorling:526:face=")));
  const Environment& environment = starts_.at("render_f0_0");
  EXPECT_FALSE(environment.contains("ZORV_DATA_FOLDER"));
  EXPECT_EQ(environment.at("SDL_AUDIODRIVER"), "dummy");
  EXPECT_THAT(text_of("work/render_f0_0.log"),
              AllOf(HasSubstr("argument disc.iso"), HasSubstr("the pack nuvo_gen57"), HasSubstr("the pack cmr_gen4")));
  EXPECT_EQ(text_of("work/settings_f0_0/settings.ini"), "format = 1\npreset = original\n");
  EXPECT_TRUE(fs::is_empty(folder_ / "work/settings_f0_0/extra_assets"));
}

// The f batch draws all faces, the w batch draws the doubtful ones from further away, and the m
// batch draws those again with another camera, so its orders differ from the ones in f.
TEST_F(FaceRun, MendsOnceAndThenDrawsOnlyWhatIsDamaged) {
  for (const int species : {494, 495, 517}) add(species); // 517 has a share set by hand
  const Variable small("STAND_IN_SMALL", "495");
  make();
  EXPECT_THAT(lines_, Contains("mending: [495, 517]"));
  EXPECT_THAT(keys_of("w0_0"), AllOf(HasSubstr(":w495,"), testing::EndsWith(":w517")));
  EXPECT_THAT(keys_of("m0_0"), AllOf(HasSubstr(":495,"), testing::EndsWith(":517")));
  EXPECT_THAT(keys_of("f0_0"), Not(HasSubstr(keys_of("m0_0"))));
  EXPECT_EQ(text_of("work/mended.json"), "[495, 517]");

  const auto files = folder_.Files();
  make();
  EXPECT_THAT(starts_, IsEmpty());
  EXPECT_THAT(lines_, Each(Not(HasSubstr("face cameras"))));
  EXPECT_TRUE(folder_.Files() == files);

  // Spoils three things at once: a drawing, the stored views, and the settings folder, which gets
  // a link to nowhere. fs::exists says no to such a link although its name is taken. Only 494 is
  // drawn again, and the mended ones keep their drawings.
  fs::resize_file(folder_ / "work/render/494.png", 100);
  folder_.Write("work/views.json", R"({"views": {}})");
  fs::create_directory_symlink("gone", folder_ / "work/settings_f0_0/extra_assets/nuvo_gen57");
  make();
  EXPECT_EQ(starts_.size(), 1U);
  EXPECT_THAT(keys_of("f0_0"), Not(HasSubstr(",")));
  EXPECT_EQ(text_of("work/views.json"), files.at("work/views.json"));
  EXPECT_EQ(text_of("work/render/494.png"), files.at("work/render/494.png"));
}

TEST_F(FaceRun, AMendedDrawingThatFailedIsMadeByTheNextRun) {
  add(517);
  // The file lies where the m batch needs its settings folder, so that game can't start. What the
  // f batch drew for 517 must not pass as its face then.
  folder_.Write("work/settings_m0_0", "a file in the way");
  make();
  EXPECT_THAT(lines_, Contains(StartsWith("render m0.0 failed: ")));
  EXPECT_THAT(lines_, Contains("faces: 0 rendered, 1 from the box icon: 517"));

  // This time the game crashes while it writes.
  fs::remove(folder_ / "work/settings_m0_0");
  after_game_ = [&](const std::string& start) {
    if (start == "render_m0_0") fs::resize_file(folder_ / "work/render/517.png", 100);
  };
  make();
  // The f batch runs again, as the drawing on hand was never mended. The wide drawing from the
  // first run still serves, so there is no w batch.
  EXPECT_THAT(starts_, ElementsAre(testing::Key("render_f0_0"), testing::Key("render_m0_0")));

  after_game_ = nullptr;
  make();
  EXPECT_THAT(starts_, ElementsAre(testing::Key("render_f0_0"), testing::Key("render_m0_0")));
}

TEST_F(FaceRun, AnEmptyDrawingIsNoFaceAndIsAskedForAgain) {
  add(494);
  folder_.Write("pack/textures/faces/494.png", "its box icon");
  after_game_ = [&](const std::string&) {
    // Two pixels, one of them with a colour but both with alpha 0: emptiness is judged by alpha.
    // The hook writes this after each game, so mending can't help either.
    folder_.Write("work/render/494.png", png_encode({2, 1, 4, {9, 9, 9, 0, 0, 0, 0, 0}}));
  };
  make();
  EXPECT_THAT(text_of("pack/faces.json"), HasSubstr("box icon (cut: the picture is empty)"));
  EXPECT_EQ(text_of("pack/textures/faces/494.png"), "its box icon");

  after_game_ = nullptr;
  make();
  EXPECT_THAT(text_of("pack/faces.json"), HasSubstr("rendered"));
}

TEST_F(FaceRun, TakesStoredViewsOnlyForTheSameModel) {
  for (const int species : {494, 495, 496}) add(species);
  // Makes an entry as the stored lists hold it. 494 gets a view with a fitting key, 495 a fitting
  // null, which says that there is no head, and 496 the key of another model, which must not be
  // used.
  const auto entry = [](int species, const std::string& hash, const char* view) {
    return base::Fmt(R"("%d": {"key": "%s", "view": %s})", species, view_key(species, hash, false).c_str(), view);
  };
  const char* const view = R"({"x": 0, "y": 1.5, "z": 0, "r": 2, "yaw": 18, "pitch": 6})";
  const std::string hash = short_hash(archive());
  folder_.Write("lists/gen57_speed_numbers.json", R"({"version": 1, "dumps": {"1-ab": {"views": {)" +
                                                      entry(494, hash, view) + "," + entry(495, hash, "null") + "," +
                                                      entry(496, "other", view) + "}}}}");
  make();
  EXPECT_EQ(lines_.front(), "progress 2 3 face cameras");
  // 495 has no camera and so isn't ordered: 525 is followed by 527.
  EXPECT_THAT(keys_of("f0_0"), StartsWith("vorling:525:face=0.0000/1.5000/0.0000/2.0000/18.0/6.0:494,vorling:527:"));
  EXPECT_THAT(text_of("work/views.json"), AllOf(HasSubstr(R"("495": "no head bone")"), HasSubstr("bone Head")));
}

TEST_F(FaceRun, ADamagedDrawingIsNotedButAFailedWriteEndsTheRun) {
  const Faces faces{args_};
  args_.crlf = true;
  faces.cut({}, {});
  EXPECT_EQ(text_of("pack/faces.json"), "{}");
  folder_.Write("work/render/494.png", "rubbish");
  faces.cut({494}, {});
  EXPECT_EQ(text_of("pack/faces.json"), "{\r\n \"494\": \"box icon (cut: not a PNG)\"\r\n}");

  add(494);
  // A folder bears the name of the partial file, so writing fails. Unlike a bad drawing, this must
  // leave make() as an exception and not become a reason in faces.json. Each obstacle is removed
  // again, so the next round meets only its own.
  for (const char* file : {"work/views.json", "pack/textures/faces/494.png", "pack/faces.json"}) {
    const fs::path in_the_way = folder_.Write(std::string(file) + ".part/x", "").parent_path();
    EXPECT_THROW(make(), cmr::DriveFailed) << file;
    fs::remove_all(in_the_way);
  }
}

// All pictures of a pack with 536 rows are there, as tiny ones.
class IndexPictures : public DrawingTest {
protected:
  IndexPictures() {
    folder_.Write("pack/gen57.json", R"({"species": 10, "forms": 2})");
    folder_.Write("gen4/gen4.json", "{}");
    fs::create_directory(folder_ / "temporary");
    const fs::path hero = folder_.Write("pictures/taviren.png", png_encode({1, 1, 3, {1, 2, 3}}));
    // 536 rows in two looks and the hero make 1073 pictures. The links share one file on the disk,
    // so writing into one in place would change them all; a new picture has to replace the name
    // instead.
    for (int row = 1; row <= 536; ++row) {
      for (const char* look : {"", "_shiny"}) fs::create_hard_link(hero, picture(base::Fmt("vorling_%d%s", row, look)));
    }
  }

  fs::path picture(const std::string& name) const { return folder_ / "pictures" / (name + ".png"); }
  bool lacks() const { return lacks_pictures(folder_ / "pack", folder_ / "pictures"); }

  void make(const std::string& game = STAND_IN_GAME) {
    const Variable temporary("TMPDIR", folder_ / "temporary"), runs("GEN57_ZORV_RUNS", "3");
    lines_.clear();
    make_pictures({game, "disc.iso"}, folder_ / "pack", folder_ / "gen4", folder_ / "pictures", progress(), log());
  }

  fs::path script(const std::string& commands) const {
    const fs::path file = folder_.Write("game.sh", "#!/bin/sh\n" + commands);
    fs::permissions(file, fs::perms::owner_all);
    return file;
  }
};

TEST_F(IndexPictures, OnlyThoseAreDrawnThatAreMissingOrDamaged) {
  EXPECT_FALSE(lacks());
  make();
  EXPECT_THAT(lines_, UnorderedElementsAre("pictures: 0 to draw in 1 zorv runs", "progress 1073 1073 pictures",
                                           "pictures: 1073 of 1073"));

  // Forty bytes of a PNG count like a missing picture. With the three removed below that makes 4,
  // dealt to three runs as 1, 1 and 2, so run 2.0 has two.
  folder_.Write("pictures/vorling_5.png", text_or_empty(picture("taviren")).substr(0, 40));
  EXPECT_TRUE(lacks());
  folder_.Write("pictures/holiday.png", "the player's own");
  for (const char* name : {"taviren", "vorling_1", "vorling_536_shiny"}) fs::remove(picture(name));
  make();
  EXPECT_EQ(lines_.front(), "pictures: 4 to draw in 3 zorv runs");
  EXPECT_THAT(lines_, Contains(StartsWith("pictures run 2.0: 2 asked, ")));
  EXPECT_EQ(lines_.back(), "pictures: 1073 of 1073");
  // The width tells which ones were drawn: new pictures have 256, the links still 1.
  EXPECT_EQ(read_drawing(picture("vorling_5")).value().width, 256);
  EXPECT_EQ(read_drawing(picture("vorling_6")).value().width, 1);
  EXPECT_EQ(text_or_empty(picture("holiday")), "the player's own");
  EXPECT_TRUE(fs::is_empty(folder_ / "temporary"));
  // Emptying the temporary folder must not reach into the packs that the game was shown.
  EXPECT_TRUE(fs::exists(folder_ / "gen4/gen4.json"));
  EXPECT_FALSE(lacks());
}

TEST_F(IndexPictures, AGameThatFailsLeavesPicturesMissing) {
  fs::remove(picture("taviren"));
  const Variable clock("GEN57_REAL_CLOCK", "1"), size("ZORV_RENDER_ICON_SIZE", "9");
  // Leaves a file that is no PNG under the name of the missing picture, which must still count as
  // missing. It also writes down what it was given: the environment, the settings and the packs.
  make(script(R"(cd "$ZORV_RENDER_ICON_DIR"; echo half > taviren.png
                 { env; cat "$ZORV_SETTINGS_DIR/settings.ini"; ls "$ZORV_SETTINGS_DIR/extra_assets/"*; } > seen)"));
  EXPECT_THAT(text_or_empty(folder_ / "pictures/seen"),
              AllOf(HasSubstr("ZORV_RENDER_ICON_SIZE=256\n"), HasSubstr("ZORV_RUN_LABEL=zibbdex pictures 0\n"),
                    HasSubstr("ZORV_RECORD=0\n"), Not(HasSubstr("ZORV_DETERMINISTIC")), HasSubstr("preset = enhanced"),
                    HasSubstr("cmr_gen4:\ngen4.json"), HasSubstr("nuvo_gen57:\ngen57.json")));
  EXPECT_THAT(lines_, IsSupersetOf(
                          {"pictures MISSING: 1 of 1073; the pack is finished without them: make it again to draw them",
                           "progress 1 1 1 Zibbdex pictures are missing: they show a question mark; make the pack "
                           "again to draw them"}));

  fs::remove(folder_ / "temporary");
  fs::create_directory_symlink("/proc", folder_ / "temporary"); // where nobody can make a folder
  make();
  // Even when no run can be prepared nothing is thrown, and the reason follows in brackets.
  EXPECT_THAT(lines_, Contains(StartsWith("pictures MISSING: 1 of 1073 (")));
}

TEST_F(IndexPictures, TheStampSaysHowManyThereAre) {
  // Without numbers in the stamp 1677 pictures are expected, which is 838 rows in two looks and
  // the hero. The game can't be started, so the count stays at 1073.
  folder_.Write("pack/gen57.json", "{}");
  make("no game");
  EXPECT_THAT(lines_, Contains("pictures: 1073 of 1677"));
  // Two pictures for each form would be 4000000000, more than a 32-bit int holds, and such a
  // number is refused.
  folder_.Write("pack/gen57.json", R"({"forms": 2000000000})");
  EXPECT_EQ(cmr::failure_of([&] { make(); }), "gen57.json has an impossible number of forms");
}

} // namespace
} // namespace n3ds
