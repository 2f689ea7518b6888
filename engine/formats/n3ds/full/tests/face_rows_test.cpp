/*
 * Tests how species with models of their own get faces. add_gen4_species() picks those to draw and
 * fills the arguments for the drawing, and name_gen4_faces() later writes the paths of drawn faces
 * into the species rows. The fixture sets up a small pack and a work folder as if the drawing were
 * done, so no test has to draw. Interruptions, a blocked write, files in an unexpected form and a
 * failing lookup are tried as well.
 */
#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/n3ds/full/face_rows.h"

#include "engine/formats/n3ds/full/stamps.h"
#include "engine/formats/n3ds/support/files.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using namespace testing;
using namespace std::string_literals;

constexpr char kSpeciesFile[] = "data/02_species.json";
constexpr char kRows[] = R"({"add": {"vorling": {"a": {"numVorling": 387, "pkxDataId": 419}, )"
                         R"("b": {"numVorling": 388, "pkxDataId": 420}, "c": {"numVorling": 389, "pkxDataId": 418}, )"
                         R"("d": {"numVorling": 438, "pkxDataId": 421}, "e": {"numVorling": 390, "pkxDataId": 422}}}})";

class Gen4Faces : public Test {
protected:
  Gen4Faces() {
    pack_.Write("gen4.json", R"({"generated_from": "CTR-P-H5T"})"s);
    pack_.Write(kSpeciesFile, record_text(cmr::Json::parse(kRows), false));
    // Writes the rows in the layout that name_gen4_faces() accepts; the raw text of kRows is left
    // alone in the first test.
    pack_.Write("textures/faces/387.png", ""s);
    work_.Write(kGen4FaceList, "{}"s);
    for (const int nat : {387, 388, 389, 438, 390}) {
      plan_.items.push_back({.pack = "gen4", .label = std::to_string(nat), .nat = nat, .group = nat + 1000});
      // 390 gets a row and a plan item but no model file.
      if (nat != 390) pack_.Write("files/pkx_g4_" + std::to_string(nat) + ".fsys", ""s);
    }
  }

  // These stand before `faces_`, whose initialiser takes their paths.
  testkit::ScratchFolder pack_, work_;
  Plan plan_;
  std::vector<std::string> log_;
  FacesArgs faces_{.gen4_pack = pack_.path(), .work = work_.path(), .log = [this](const std::string& line) {
                     log_.push_back(line);
                   }};
};

TEST_F(Gen4Faces, AreDrawnForOwnModelsAndNamedWhereTheyWereDrawn) {
  add_gen4_species(faces_, plan_);
  EXPECT_THAT(faces_.groups, ElementsAre(Pair(387, 1387), Pair(388, 1388)));
  EXPECT_EQ(faces_.extra.at(388).pkx_data_id, 420);
  name_gen4_faces(faces_);
  // Only 387 has a picture, so only its row gets a path, although two species were to be drawn.
  EXPECT_THAT(read_record(pack_ / kSpeciesFile).dump(-1, true), HasSubstr(R"(419, "face": "textures/faces/387.png"})"));

  // Puts a folder where the partial file would go, so that the write fails.
  pack_.Write(kSpeciesFile + ".part/in the way"s, ""s);
  EXPECT_THROW(name_gen4_faces(faces_), cmr::DriveFailed);
  std::filesystem::remove_all(pack_ / (kSpeciesFile + ".part"s));
  // Neither text may be changed: the first is valid JSON in another layout, the second is no JSON.
  for (const std::string edited : {kRows, "damaged"}) {
    pack_.Write(kSpeciesFile, edited);
    name_gen4_faces(faces_);
    EXPECT_EQ(text_or_empty(pack_ / kSpeciesFile), edited);
  }
  EXPECT_THAT(log_, ElementsAre("Gen 4 faces: 2 species to draw", "Gen 4 faces: 1 species rows point at their own face",
                                HasSubstr("does not read back as it is"), HasSubstr("not changed (JSON: ")));
}

TEST_F(Gen4Faces, AreMissingUntilTheirRowsNameThem) {
  add_gen4_species(faces_, plan_);
  const auto before = [&] {
    std::filesystem::remove(pack_ / kGen4FaceList);
    pack_.Write(kSpeciesFile, record_text(cmr::Json::parse(kRows), false));
  };
  // A list in the pack tells that the faces are finished, so the rows must be written before it.
  // Without a list there is nothing to check.
  const auto after = [&] {
    if (!std::filesystem::exists(pack_ / kGen4FaceList)) return;
    EXPECT_THAT(text_or_empty(pack_ / kSpeciesFile), HasSubstr("textures/faces/387.png"));
  };
  const int runs = testkit::InterruptAtEveryStep(
      testkit::Interruption::kKilled, before, [&] { name_gen4_faces(faces_); }, after);
  if (runs < 0) GTEST_SKIP() << "no process can be traced here";
  EXPECT_GT(runs, 3);
  // Without this, `after` could have returned early each time and the test would have shown
  // nothing.
  EXPECT_TRUE(std::filesystem::exists(pack_ / kGen4FaceList));
}

TEST_F(Gen4Faces, AreTakenAllOrNone) {
  // This is the second species, so 387 comes before the failure and must not stay behind in the
  // arguments.
  plan_.items[1].label = std::string(300, 'x'); // the system can't look for such a file
  add_gen4_species(faces_, plan_);
  EXPECT_THAT(log_, ElementsAre(StartsWith("Gen 4 faces: not drawn (")));
  EXPECT_TRUE(faces_.species.empty() && faces_.groups.empty() && faces_.extra.empty());

  pack_.Write("gen4.json", R"({"generated_from": "RWNE01"})"s);
  add_gen4_species(faces_, plan_);
  // A pack generated from something else is passed over without a new line, though the long label
  // is still in the plan.
  EXPECT_THAT(log_, SizeIs(1));
}

} // namespace
} // namespace n3ds
