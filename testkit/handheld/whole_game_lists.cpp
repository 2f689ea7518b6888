#include "base/text.h"
#include "testkit/handheld/whole_game.h"

#include <functional>

namespace testkit {
namespace {

// Joins the elements for the numbers from `first` to `last`, with commas between them.
std::string Each(int first, int last, const std::function<std::string(int)>& element) {
  std::vector<std::string> elements;
  for (int i = first; i <= last; ++i) elements.push_back(element(i));
  return base::Join(elements, ", ");
}

std::string Pair(int key, int value) { return base::Fmt(R"("%d": %d)", key, value); }

// Makes an object with a value for each language. Its code takes the place of "@" in the value.
std::string InSixLanguages(std::string_view value) {
  constexpr const char* kCodes[] = {"en", "de", "fr", "it", "es", "ja"};
  const std::size_t mark = value.find('@');
  const auto member = [&](int i) {
    return base::Fmt(R"("%s": )", kCodes[i]) + std::string(value).replace(mark, 1, kCodes[i]);
  };
  return "{" + Each(0, 5, member) + "}";
}

// The lists of moves and abilities. Animations are named after moves of the disc.
constexpr char kMovesAndAbilities[] = R"(
 "moves": {
  "features_done": ["weather"], "ok_pure": ["Move0470"], "partial_ok": ["Move0471"],
  "plan": {
   "Move0472": {"donor": "Move0005", "needs": ["terrain"], "note": "terrain is missing", "blocks": [
    {"heal": 50, "target": "user", "needs": ["terrain"]}, {"stat": "atk", "stages": 1, "target": "user"}]},
   "Move0473": {"props": {"crit": "always", "dance": 1},
    "power_rules": [{"when": "weather:rain", "mult": 2, "needs": ["weather"]}]},
   "Move0476": {"own_effect": 1, "donor_status": "Move0008"}},
  "stat": {"1": "atk", "2": "def", "3": "spatk", "4": "spdef", "5": "speed", "6": "accuracy", "7": "evasion"},
  "inflict": {"1": "paralysis", "4": "burn"},
  "anim": {"Move0474": "Move0004"}, "anim_phys": {"0": "Move0001", "5": "Move0005"}, "anim_spec": {"0": "Move0003"},
  "anim_status": ["Move0007", "Move0006", "Move0002"],
  "range": {"0": 0, "1": 1, "2": 2, "3": 3, "4": 4, "5": 5, "6": 6, "7": 7, "8": 0, "9": 1, "10": 2, "11": 3, "12": 4,
   "13": 5},
  "force_partial": {"Move0477": "half of it"}, "partial": {"Move0478": "part of it"},
  "feature_of_prop": {"dance": "dancing"}, "donor_status_default": "Move0014"},
 "abilities": {"table": {"124": ["boast", {"text": "Boasts."}, "full", "done"]}, "not_built_why": {"125": "needs terrain"},
  "form_triggers": {"126": "half hp"}},)";

std::string Gen57Tables() {
  return base::Fmt(R"({%s
 "all": {"no_effect": %s, "evo_notes": "levels stand in", "legend57": [494, 638, 800],
  "spots57": {"esabavorlingdata_E1": [504, 505, 506, 507, 508], "esabavorlingdata_E2": [514, 515, 516, 517, 518],
   "esabavorlingdata_E3": [524, 525, 526, 527, 528]}},
 "forms": {"mon0479_signature": {"1": 315}, "stone_coupon": 5000, "charm_coupon": 8000,
  "stone_doc": %s,
  "charm_doc": %s},
 "patch": {
  "folders": {"data": "en", "data_ge": "de", "data_fr": "fr", "data_it": "it", "data_sp": "es", "data_jp": "ja"},
  "doc": %s,
  "coupon": 9000, "memory_coupon": 3000, "memories": [%s]}}
)",
                   kMovesAndAbilities, InSixLanguages(R"("{00}(no effect) @")").c_str(),
                   InSixLanguages(R"("A stone for{00}{S}, @.")").c_str(),
                   InSixLanguages(R"(["CHARM @", "A charm."])").c_str(),
                   InSixLanguages(R"(["PATCH @", "Changes the ability."])").c_str(),
                   Each(1, 17, [](int i) { return base::Fmt(R"("Kind%02d")", i); }).c_str());
}

constexpr char kForms[] = R"({"forms": [
 {"nat": 3, "form": 1, "kind": "mega"}, {"nat": 6, "form": 1, "kind": "mega"}, {"nat": 6, "form": 2, "kind": "mega"},
 {"nat": 382, "form": 1, "kind": "primal"}, {"nat": 19, "form": 1, "kind": "isleth"},
 {"nat": 479, "form": 1, "kind": "alt", "label": "Heat"}],
 "stone_copy": "Item0001", "stone_price": 10}
)";

// Makes the Gen 4 tables. The made-up content tables plan for the moves from 412 on; those before need a donor.
std::string Gen4Tables() {
  const auto old_machine = [](int i) { return std::to_string(1 + 3 * i); };
  const auto new_machine = [](int i) { return std::to_string(i == 0 ? 2 : i % 3 != 0 ? 355 + i : 200 + i); };
  return base::Fmt(R"({
 "tm": [%s,
  %s, 15, 18, 57, 69, 126, 147, 249, 291],
 "tm7": [%s],
 "species": {"387": {"hp": 55, "exp": 300}}, "machines": {"387": [356, 4]}, "held_items": {"387": [1, 2]},
 "levelup": {"387": [[1, 33], [5, 110]]},
 "moves": {"Move0360": {"power": 60}}, "move_flags": {"Move0360": [1, 0, 1, 0]}, "kings_rock": ["Move0362"],
 "donor_of": {%s}}
)",
                   Each(0, 49, old_machine).c_str(), Each(0, 41, new_machine).c_str(),
                   Each(355, 414, [](int move) { return base::Fmt(R"("Move%04d")", move); }).c_str(),
                   Each(355, 411, [](int move) { return base::Fmt(R"("Move%04d": %d)", move, move - 349); }).c_str());
}

} // namespace

std::map<std::string, std::string> WholeGameLists() {
  const std::string waves = Each(0, 39, [](int wave) { return Pair(wave < 20 ? 387 + wave : 474 + wave, wave); });
  const std::string model_numbers = Each(650, 807, [](int species) { return Pair(species, species); });
  return {{"gen4_tables.json", Gen4Tables()},
          {"gen57_cry_waves.json", "{" + waves + "}\n"},
          {"gen57_forms.json", kForms},
          {"gen57_model_numbers.json", R"({"model_number": {)" + model_numbers + "}}\n"},
          {"gen57_tables.json", Gen57Tables()},
          {"nuvo_dex_map.json", R"({"vesko_miren": {}})"},
          {"nuvo_gen4_plan.json", R"({"plan": {"387": ["g4a", 1], "390": ["g4b", 25]}})"}};
}

} // namespace testkit
