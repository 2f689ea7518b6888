// The steps of the pack's build, on five creatures.
#include "base/text.h"
#include "engine/formats/cmr/pack/archives.h"
#include "engine/formats/cmr/pack/internal.h"
#include "engine/formats/cmr/pack/species_fields.h"
#include "engine/formats/cmr/tests/failure.h"

#include <gmock/gmock.h>

#include <numeric>

namespace cmr::gen4 {
namespace {

using engine::formats::FsysMember;
using engine::formats::MakeFsys;
using testing::ElementsAre;

// The cast keeps the low 16 bits, so 0x8000 can be passed as an int and is stored as the bytes 80
// 00.
void put16(base::Bytes& row, std::size_t offset, int value) {
  base::PutNumber<std::endian::big>(row, offset, static_cast<std::uint16_t>(value));
}

// One frame, in which every sample is -1.
CryOut cry_of(int species) {
  CryOut cry = {.species = species};
  std::vector<std::string> notes;
  cry_build_zorv({32000, 14, {{}}, {{0, 255, 255, 255, 255, 255, 255, 255}}}, cry.header, cry.body, notes);
  return cry;
}

// A missing key gives "none", so a test can expect the absence of a member just as it expects a
// value.
std::string flat(const Json* value) { return value ? value->dump(-1, true) : "none"; }

std::vector<std::string> listing(const base::Bytes& archive) {
  std::vector<std::string> members;
  for (const FsysMember& member : pack_read_members(archive)) {
    // The upper half of an id is printed in decimal and the lower in hexadecimal: 0x10002800 of
    // type 20 without a name becomes "4096 2800 20 (null)".
    members.push_back(base::Fmt("%u %04X %u ", member.id >> 16, member.id & 0xFFFF, member.type) + member.name);
  }
  return members;
}

// Five species in rows 413 to 417, with media for some of them. Tests change the members first and
// then call creatures() or row(), which work everything out anew from the current state.
class PackSteps : public testing::Test {
protected:
  PackSteps() {
    // The reference that comes back points into the row just added. It has to be used before the
    // next add, because a growing list may move its rows.
    const auto add = [&](int species, int row, std::string name, std::string model) -> base::Bytes& {
      SpeciesRec& rec = species_.rows.emplace_back(species, row, std::move(name), !model.empty(), std::move(model));
      rec.personal.resize(species_row::kSize);
      put16(rec.personal, species_row::kVoice, 1000 + row);
      return rec.personal;
    };
    put16(add(438, 413, "OWN", ""), species_row::kEvolutions + 4, 416);
    add(446, 414, "OWN TOO", "b");
    base::Bytes& first = add(387, 415, "MR. MOSS-O", "a");
    // An evolution slot takes six bytes and has its target at +4, so +4 and +10 are the targets of
    // slots 0 and 1. 414 is a row of this fixture and 412 is not, which decides whether the
    // document names the target by key or by number.
    put16(first, species_row::kEvolutions + 4, 414);
    put16(first, species_row::kEvolutions + 10, 412);
    put16(add(439, 416, "FERN", ""), species_row::kEvolutions + 4, 113);
    add(480, 417, "LUMEN", "");
    species_.rows[2].copy_of = 7;
    // The media have gaps on purpose: 387 gets no face or icon, 439 no cry, and 480 none of them.
    // 438 has all three, yet its row is expected to name no face, body or cry.
    for (const int species : {387, 438, 446}) media_.cries.push_back(cry_of(species));
    for (const int species : {438, 439, 446}) {
      media_.faces.push_back({species, {1}});
      media_.icons.push_back({species, {2}, {3}});
    }
  }

  Creatures creatures() const { return gather_creatures(species_.rows, {{"a", &a_}, {"b", &b_}}, media_); }

  // The members of a row, each as one line of JSON.
  std::vector<std::string> row(const std::string& key, std::initializer_list<const char*> names) const {
    Json document = species_document(creatures(), species_, content_).json;
    // Keys with a # stand at the top of the document, the others under "add": "#413" is looked up
    // in vorling, "Fern" in add.vorling. The document must stay a local variable, since found
    // refers into it.
    const Json& found = (key[0] == '#' ? document : document.member("add")).member("vorling").member(key);
    std::vector<std::string> values;
    for (const char* name : names) values.push_back(flat(found.find(name)));
    return values;
  }

  PackModel a_ = {.name = "a"}, b_ = {.name = "b"};
  SpeciesSet species_;
  Media media_;
  PackContent content_;
};

TEST(SpeciesFields, AreReadFromTheirPlaces) {
  base::Bytes row(276);
  // Each byte holds its own offset modulo 256, so a printed value shows where it was read:
  // initFriend 607 comes from bytes 6 and 7. After 0xff the count starts again, so the last
  // waza.level, 10, lies at 0x110.
  std::iota(row.begin(), row.end(), 0);
  std::string firsts_and_lasts;
  for (const auto& [name, values] : species_fields(row)) {
    firsts_and_lasts += base::Fmt("%s %x %x, ", name.c_str(), values.front(), values.back());
  }
  EXPECT_EQ(firsts_and_lasts,
            "growDataId 0 0, get 1 1, sexRatio 2 2, giveExp 405 405, initFriend 607 607, height 809 809, "
            "weight a0b a0b, numVorling 1213 1213, numZukan 1415 1415, zokuseiDataId 30 31, tokuseiDataId 32 33, "
            "wazaMcn 34 6d, teachWaza 6e 79, itemDataId 7a7b 7c7d, kowaza 7e7f 8c8d, basisStatus 8e8f a4a5, "
            "sinka.kind a6 be, sinka.buff a8a9 c0c1, sinka.vorlingDataId aaab c2c3, waza.level c4 10, "
            "waza.dataId c6c7 1213, ");
  // One byte less is too short, because the last waza.dataId takes bytes 274 and 275.
  EXPECT_EQ(failure_of([&] { species_fields(std::span(row).first(275)); }), "pack: a species row is too short");
}

// Numbers are given out in the order of rows, not of species: 446 in row 414 gets 419, 389 and
// 1507, and 387 in row 415 gets 420, 390 and 1508. A body id is the member's id in the icon
// archive: 577122816 is 8806 << 16 | 0x3200.
TEST_F(PackSteps, RowsNameWhatTheyGot) {
  const auto given = {"copy", "pkxDataId", "cgData.spriteId", "cgData.zibbbodyId", "nakigoeId", "voice"};
  EXPECT_THAT(row("#413", given), ElementsAre("none", "none", "none", "none", "none", "1269"));
  EXPECT_THAT(row("#414", given), ElementsAre("none", "419", "[954, 955]", "[578040320, 578105856]", "389", "1507"));
  EXPECT_THAT(row("Mr. Moss-O", given), ElementsAre("7", "420", "none", "none", "390", "1508"));
  EXPECT_THAT(row("Fern", given), ElementsAre("0", "418", "[940, 941]", "[577122816, 577188352]", "none", "none"));

  species_.rows[1].has_model = false;
  EXPECT_THAT(row("#414", {"pkxDataId"}), ElementsAre("none")) << "it keeps the disc's model";
  // The fixture hands over models a and b only, so c cannot be found.
  species_.rows[2].model = "c";
  EXPECT_EQ(failure_of([&] { creatures(); }), "The converted model c is missing.");
}

TEST_F(PackSteps, TwoSpeciesDontShareARow) {
  // FERN in row 416 already has the key "Fern". A second row of that name would land on the same
  // key of the document, so gathering has to fail.
  species_.rows[4].name = "Fern";
  EXPECT_EQ(failure_of([&] { creatures(); }), "two Gen 4 Vorling are named Fern");
}

TEST_F(PackSteps, RowsHaveTheirTextsAndCallThePacksTargetsByKey) {
  // The category is given in mixed case and expected in capitals, as the names are.
  content_.categories[439] = "Small Plant";
  EXPECT_THAT(row("Mr. Moss-O", {"sinka.vorlingDataId", "text"}),
              ElementsAre(R"(["#414", 412, 0, 0, 0])", R"({"name": "MR. MOSS-O"})"));
  EXPECT_THAT(row("#413", {"sinka.vorlingDataId", "text"}), ElementsAre(R"(["Fern", 0, 0, 0, 0])", "none"));
  EXPECT_THAT(row("Fern", {"text"}), ElementsAre(R"({"name": "FERN", "typeName": "SMALL PLANT"})"));
}

TEST_F(PackSteps, OwnSpeciesEvolveBySlotOrByLine) {
  // The first two patches both ask for slot 1 of row 5, and the third has no slot at all. Without
  // evolution words the first patch holds the slot and no lines are written.
  species_.patches = {{.row = 5, .slot = 1, .kind = 4, .param = 30, .target = 387, .target_name = "MR. MOSS-O"},
                      {.row = 5, .slot = 1, .kind = 4, .param = 40, .target = 439, .target_name = "FERN"},
                      {.row = 6, .slot = -1, .target = 480, .target_name = "LUMEN"}};
  // 57 is the last place of wazaMcn, which has 58 values, so the end of that field is covered too.
  species_.machines = {{5, {57}}};
  const auto slot = {"sinka.kind[1]", "sinka.buff[1]", "sinka.vorlingDataId[1]", "wazaMcn[57]"};
  const auto text = [&] {
    const SpeciesDocument document = species_document(creatures(), species_, content_);
    EXPECT_EQ(document.json.find("vorling")->find("#6"), nullptr) << "it has no slot";
    return evolutions_text(creatures(), content_.evolution_words, document.evolution_lines);
  };
  EXPECT_THAT(row("#5", slot), ElementsAre("4", "30", "\"Mr. Moss-O\"", "1"));
  EXPECT_EQ(text(), "format 1\n");

  species_.rows[4].species = 471;
  // An item evolution moves Mr. Moss-O out of the slot and into an "evo" line, which leaves slot 1
  // to Fern. Fern's own target 113 becomes a line as well, so its row is expected to have five
  // zeros.
  content_.item_evolutions["MR. MOSS-O"] = {6, "Iron_Coat"};
  content_.evolution_words = {"Fern", "Round_Stone", {"FERN"}, "Cord", "mon", "Ice_Stone"};
  EXPECT_THAT(row("#5", slot), ElementsAre("7", "96", "\"Fern\"", "1"));
  EXPECT_THAT(row("Fern", {"sinka.vorlingDataId"}), ElementsAre("[0, 0, 0, 0, 0]"));
  EXPECT_EQ(text(), "format 1\ncord Cord\nmon  98 Lumen Ice_Stone\nevo Fern 17 Round_Stone #113\n"
                    "evo #5 6 Iron_Coat Mr._Moss-O\n");
}

TEST_F(PackSteps, TablesListEachKindOfLineInItsOrder) {
  base::Bytes flag_row(species_row::kSize);
  // The flags are 32-bit numbers, of which put16 writes one half: 501 at +2 is the low half and
  // stays 501, while 0x8000 at +0 is the high half and gives 2147483648.
  put16(flag_row, species_row::kSeenFlag + 2, 501);
  put16(flag_row, species_row::kCaughtFlag, 0x8000);
  // The long numbers are member ids and have to agree with those that the archives get. The cry
  // header 268445696 is 4096 << 16 | 0x2800, and the face 540217856 is 8243 << 16 | 0x1200. Spaces
  // in names become underscores, because spaces part the fields of a line.
  EXPECT_EQ(tables_text(creatures(), flag_row, {"goods 0"}), R"(format 1
pkxcount 419
row snd_file 516 1 -1 0:4:1966 4:4:268445696 8:4:268511744
row snd_data 1507 1 1414 6:2:516
row snd_file 517 1 -1 0:4:1966 4:4:268576768 8:4:268642816
row snd_data 1508 1 1415 6:2:517
row flag_data 2324 107 501
row flag_data 2431 107 2147483648
pkx 419 4000 73216
pkx 420 4001 73216
wave 446 1000818181818181810081818181818181
wave 387 1000818181818181810081818181818181
row zibb_face 940 1 -1 0:1:64 4:4:540217856
row zibb_face 941 1 -1 0:1:192 4:4:540217856
row zibb_face 954 1 -1 0:1:64 4:4:540676608
row zibb_face 955 1 -1 0:1:192 4:4:540676608
face 439 940 941
face 446 954 955
species 438 413 #413
species 446 414 #414
species 387 415 Mr._Moss-O
species 439 416 Fern
species 480 417 Lumen
goods 0
)");
}

TEST_F(PackSteps, TheRandomizerLearnsOfNewRowsOnly) {
  const std::string no_moves = " | 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0";
  // Takes the first two of the five targets and fills the rest of the line with the zeros that the
  // fixture leaves in its rows. Rows 413 and 414 must not appear.
  const auto line = [&](const std::string& start, const std::string& targets) {
    return start + " 0 0 0 0 0 0 | 0 0 | 0 0 | " + targets + " 0 0 0" + no_moves + no_moves + "\n";
  };
  EXPECT_EQ(randomizer_text(creatures()), "format 1\n" + line("sp 415 387 0", "414 412") +
                                              line("sp 416 439 0", "113 0") + line("sp 417 480 1", "0 0"));
}

TEST_F(PackSteps, SpotsGetRowsBehindTheirOwn) {
  // The last number of each addition picks one of the spot's three rows: Fern takes row 0 with its
  // rate 300, Mr. Moss-O row 2 with 150. The new rows are numbered 3 and 4, behind those three.
  SpotTable spot = {"E1", {33, 23, 9}, {{"Fern", 9, 0}, {"Mr. Moss-O", 4, 2}}, 23, {300, 250, 150}};
  const SpotFiles files = spot_files(creatures(), {spot});
  EXPECT_EQ(flat(files.odds.find("E1")),
            R"({"#0": {"prob, rate": [33, 300]}, "#1": {"prob, rate": [23, 250]}, "#2": {"prob, rate": [9, 150]}})");
  EXPECT_EQ(files.rows, "format 1\nrow E1 3 1 0 0:1:10 1:1:23 2:2:416 4:4:9 8:4:300\n"
                        "row E1 4 1 2 0:1:10 1:1:23 2:2:415 4:4:4 8:4:150\n");
  // Species are looked up by their key, "Fern", and not by the name in capitals.
  spot.adds[0].name = "FERN";
  EXPECT_EQ(failure_of([&] { spot_files(creatures(), {spot}); }), "A Zibb Spot species is missing: FERN");
}

TEST_F(PackSteps, ArchivesKeepTheirOwnMembers) {
  std::vector<FsysMember> own = {{3 << 16, 1, "other"}, {2 << 16, 21, "body"}, {1 << 16, 20, "head"}};
  // New cry headers are expected behind the archive's own member of type 20, and the bodies behind
  // that of type 21. Faces and icons go to the end.
  EXPECT_THAT(listing(with_cries(MakeFsys(9, own), creatures())),
              ElementsAre("1 0000 20 head", "4096 2800 20 (null)", "4098 2800 20 (null)", "2 0000 21 body",
                          "4097 2A00 21 (null)", "4099 2A00 21 (null)", "3 0000 1 other"));
  own.resize(1);
  EXPECT_THAT(listing(with_faces(MakeFsys(9, own), creatures())),
              ElementsAre("3 0000 1 other", "8243 1200 9 g4face439", "8250 1200 9 g4face446"));
  const base::Bytes icons = with_icons(MakeFsys(9, own), creatures());
  // Each species has two icon ids but one face id: from 439 to 446 the icons go from 8806 to 8820
  // and the faces from 8243 to 8250.
  EXPECT_THAT(listing(icons), ElementsAre("3 0000 1 other", "8806 3200 25 g4body439", "8807 3200 25 g4body439_c",
                                          "8820 3200 25 g4body446", "8821 3200 25 g4body446_c"));
  EXPECT_EQ(pack_fsys_group(icons), 9U);
  EXPECT_EQ(pack_read_members(icons).back().stored, base::Bytes{3});

  // The lower halves of these ids are zero, unlike those of the new members (0x2A00 and 0x3200),
  // so a clash is a matter of the upper half alone. Both ids belong to the last member that would
  // be added.
  own = {{.id = 4099 << 16}, {.id = 8821 << 16}};
  EXPECT_EQ(failure_of([&] { with_cries(MakeFsys(9, own), creatures()); }), "cry member id clash");
  EXPECT_EQ(failure_of([&] { with_icons(MakeFsys(9, own), creatures()); }), "zibb_dance member id clash");
}

} // namespace
} // namespace cmr::gen4
