/*
 * Checks how battle formats are read from a one-line text, written back and applied to a team.
 * Parsed turns a text into a format for the other checks. The Team fixture holds a team, clause
 * data and default generations, and its Check gives them to both CheckTeam and TeamProblems, so
 * that the sentences and the problems per member come from the same input. A test fills team_
 * before it calls Check and may change the shared members between calls.
 */
#include "engine/rulesets/format.h"

#include <gmock/gmock.h>

namespace engine::rulesets {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A failed parse is reported with its text but doesn't end the test, so the caller still gets a
// format, in whatever state the parse left it.
Format Parsed(std::string_view text) {
  Format format;
  std::string error;
  EXPECT_TRUE(ParseFormat(text, format, error)) << text << ": " << error;
  return format;
}

TEST(Format, HasOneTextForOneSetOfRules) {
  EXPECT_EQ(Parsed("id=demo").ToText(), "id=demo;rs=;gens=;level=asis;clauses=;bsp=;bit=;bmv=;bab=;cat=;style=single;"
                                        "det=;team=1-6;preview=0;pick=0;tp=0;tc=0;tb=0");
  // The id here is " a=b": its leading space stays, and the first '=' alone separates key from
  // value.
  const std::string text =
      "id= a=b;rs=classic;gens=1,2,3;level=range:7-7;clauses=item,species;bsp=3;bit=1,2;bmv=5;bab=6;cat=legendary;"
      "style=double;det=a:b:c,split:on;team=3-3;preview=1;pick=6;tp=600;tc=10;tb=7200";
  EXPECT_EQ(Parsed(text).ToText(), text);
  // Some keys come twice now, and the later value counts: bsp=1,2 gives way to bsp=3. Neither the
  // order of the keys nor the last ';' makes a difference.
  EXPECT_EQ(Parsed("clauses=species;gens=3,1,2,2;bsp=1,2;" + text.substr(0, text.size()) + ";"), Parsed(text));
}

TEST(Format, IsRefusedWithTheReason) {
  // Several rows lie one step outside a limit: pick=7, tp=601 and tb=7201, where the text above
  // passes with 6, 600 and 7200. A bad value is told before a missing id, as "gens=1,-2" has no id
  // either.
  const std::pair<const char*, const char*> refused[] = {{"", "a format needs an id"},
                                                         {"id=x;;rs=y", "'' is not key=value"},
                                                         {"gens=1,-2", "bad gens"},
                                                         {"level=all:0", "bad level rule 'all:0'"},
                                                         {"level=cap:101", "bad level rule 'cap:101'"},
                                                         {"level=range:9-3", "bad level rule 'range:9-3'"},
                                                         {"level=all:+5", "bad level rule 'all:+5'"},
                                                         {"level=ALL:5", "bad level rule 'ALL:5'"},
                                                         {"clauses=species,,item", "unknown clause ''"},
                                                         {"bsp=1234567890", "bad species ban list"},
                                                         {"bit=x", "bad item ban list"},
                                                         {"bmv=x", "bad move ban list"},
                                                         {"bab=x", "bad ability ban list"},
                                                         {"team=0-3", "bad team size"},
                                                         {"team=1-7", "bad team size"},
                                                         {"det=x", "bad detail"},
                                                         {"cat=legendary,uber", "unknown ban category 'uber'"},
                                                         {"style= single", "bad battle style"},
                                                         {"pick=7", "bad pick"},
                                                         {"tp=601", "bad timer"},
                                                         {"tc=601", "bad timer"},
                                                         {"tb=7201", "bad timer"},
                                                         {"Id=x", "unknown format key 'Id'"}};
  for (const auto& [text, reason] : refused) {
    // Starting from a known id shows that a refused text changes nothing, not even "id=x;;rs=y",
    // where a good id comes before the bad piece.
    Format format = Parsed("id=kept");
    std::string error;
    EXPECT_FALSE(ParseFormat(text, format, error)) << text;
    EXPECT_EQ(error, reason);
    EXPECT_EQ(format.id, "kept");
  }
  EXPECT_TRUE(ClauseCheckedAtSubmit("ohko"));
  EXPECT_FALSE(ClauseCheckedAtSubmit("sleep"));
  // All lifts level 7 to 50, while Cap leaves 70 alone: a member above the cap is reported by the
  // team check, not lowered.
  EXPECT_EQ(LevelUnder({LevelRule::All, 50, 0}, 7), 50);
  EXPECT_EQ(LevelUnder({LevelRule::Cap, 50, 0}, 70), 70);
}

int GenerationOfSpecies(int species) { return species / 100; }

class Team : public testing::Test {
protected:
  void Check(std::string_view rules) {
    // The rules may be empty, since "id=x;" parses: nothing has to follow the last ';'.
    const Format format = Parsed("id=x;" + std::string(rules));
    sentences_ = CheckTeam(format, team_, data_, default_gens_, GenerationOfSpecies);
    problems_ = TeamProblems(format, team_, data_, default_gens_, GenerationOfSpecies);
  }

  std::vector<TeamMember> team_;
  // Move 57 is in both move lists, so one known move breaks the OHKO and the evasion clause at
  // once.
  ClauseData data_{{57}, {57}, {{"legendary", {150}}}, {}};
  std::vector<int> default_gens_ = {1, 3};
  std::vector<std::string> sentences_;
  std::vector<MemberProblem> problems_;
};

TEST_F(Team, OfAWrongSizeIsToldOnce) {
  Check("");
  EXPECT_THAT(sentences_, ElementsAre("The team has 0 Vorling; this format needs at least 1."));
  // Index -1 stands for the team as a whole, as there is no member to blame.
  EXPECT_THAT(problems_, ElementsAre(MemberProblem{-1, "size", "0"}));
  team_.resize(7);
  Check("");
  EXPECT_THAT(sentences_, ElementsAre("The team has 7 Vorling; this format allows at most 6."));
}

TEST_F(Team, BreaksAClauseWithEachMemberAfterTheFirst) {
  // Three members share species 120 and two hold item 12. Item 0 means no item, so the last two
  // don't break the item clause.
  team_ = {{120, 5, 12, 0, {}}, {120, 5, 12, 0, {}}, {120, 5, 0, 0, {}}, {130, 5, 0, 0, {}}};
  Check("clauses=species,item");
  EXPECT_THAT(sentences_, ElementsAre("Species clause: more than one species 120 in the team.",
                                      "Item clause: more than one Vorling holds item 12."));
  // The sentences tell each broken clause once, while the problems name members 1 and 2; member 0
  // came first and isn't blamed.
  EXPECT_THAT(problems_, ElementsAre(MemberProblem{1, "species", ""}, MemberProblem{1, "item", "item 12"},
                                     MemberProblem{2, "species", ""}));
}

TEST_F(Team, IsCheckedInOrder) {
  // Species 150 alone gets a name. An empty answer makes the checks fall back to kind and number,
  // as in "species 420" and "ability 3".
  data_.name_of = [](const std::string& kind, int id) { return kind == "species" && id == 150 ? "Mossling" : ""; };
  // Species 210 of generation 2 passes although default_gens_ holds 1 and 3, and 420 of generation
  // 4 doesn't: the highest generation is the limit. Level 50 still lies within 10 to 50.
  team_ = {{150, 51, 12, 3, {57, 0, 0, 0}}, {210, 50, 0, 0, {}}, {420, 9, 0, 0, {}}};
  Check("bsp=150;cat=legendary,mythical;bit=12;bab=3;bmv=57;clauses=ohko,evasion;level=range:10-50");
  EXPECT_THAT(sentences_, ElementsAre("Vorling 1 (Mossling) is banned in this format.",
                                      "Vorling 1 (Mossling) is a legendary Vorling; those are banned in this format.",
                                      "Vorling 1 (Mossling) holds item 12, which is banned in this format.",
                                      "Vorling 1 (Mossling) has the ability ability 3, which is banned in this format.",
                                      "Vorling 1 (Mossling) knows move 57, which is banned in this format.",
                                      "OHKO clause: Vorling 1 (Mossling) knows move 57.",
                                      "Evasion clause: Vorling 1 (Mossling) knows move 57.",
                                      "Vorling 1 (Mossling) is level 51; this format allows 10 to 50.",
                                      "Vorling 3 (species 420) is from generation 4, which this format does not allow.",
                                      "Vorling 3 (species 420) is level 9; this format allows 10 to 50."));
  // With gens=4 species 420 is allowed, and of the levels 51, 50 and 9 just the first is above the
  // cap.
  Check("gens=4;level=cap:50");
  EXPECT_THAT(problems_, ElementsAre(MemberProblem{0, "level", "51"}));
  Check("gens=0;level=all:50");
  EXPECT_THAT(problems_, testing::Contains(MemberProblem{2, "gen", "4"}));
  // Without a generation in the format or the defaults there is no limit, and level=all:50 sets
  // levels instead of judging them.
  default_gens_.clear();
  Check("level=all:50");
  EXPECT_THAT(problems_, IsEmpty());
}

} // namespace
} // namespace engine::rulesets
