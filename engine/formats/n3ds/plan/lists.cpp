/*
 * Finds the folder of lists, tells how complete it is, and looks single values up in it. The
 * presence of gen57_tables.json alone decides whether a folder counts as complete: the check for
 * the Gen 5-7 pack and the fingerprint's prefix both ask for that. `ModelNumbers` fails at once
 * when its list is bad, since plans depend on it, whereas `FirstSteps` stays empty, since its
 * numbers only save time.
 */
#include "engine/formats/n3ds/plan/lists.h"

#include "base/environment.h"
#include "base/text.h"
#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/records.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/support/files.h"
#include "engine/formats/n3ds/support/fingerprint.h"

namespace n3ds {
namespace {

namespace fs = std::filesystem;

const JV* member_in(const JV& object, std::string_view section, std::string_view key) {
  const JV* const inner = object.get(section);
  return inner != nullptr ? inner->get(key) : nullptr;
}

bool has_gen57_lists(const fs::path& lists) { return fs::exists(lists / "gen57_tables.json"); }

} // namespace

std::string find_lists(const std::string& named) {
  if (!named.empty()) return named;
  for (const char* folder : {"tools/n3ds", "../tools/n3ds", "data", "."}) {
    // With an error code, a folder that can't be looked into counts as one without lists, and the
    // search goes on.
    std::error_code unreadable;
    if (fs::exists(fs::path(folder) / kGen4PlanList, unreadable)) return folder;
  }
  throw Fail("the plan lists (nuvo_gen4_plan.json ...) were not found: give --data <folder>");
}

void require_gen57_lists(const fs::path& lists) {
  if (has_gen57_lists(lists)) return;
  throw Fail("The Gen 5-7 pack cannot be made: its lists (gen57_tables.json ...) do not come with this suite.");
}

std::string lists_fingerprint(const fs::path& lists) {
  base::BigEndianWriter hashed;
  for (const char* name : {kGen4PlanList, "gen4_tables.json", "gen57_cry_waves.json", "gen57_forms.json",
                           "gen57_model_numbers.json", "gen57_tables.json", "nuvo_dex_map.json"}) {
    const std::string list = fs::exists(lists / name) ? read_text(lists / name) : "";
    // The length before each text keeps the lists apart: "ab" and "c" are hashed differently from
    // "a" and "bc". A missing list counts as an empty one.
    hashed.U64(list.size()).Text(list);
  }
  const std::string digits = sha1_hex(hashed.bytes()).substr(0, 16);
  return has_gen57_lists(lists) ? digits : std::string(kPartialLists) + digits;
}

void require_elements(std::size_t count, std::size_t needed, std::string_view list, std::string_view array) {
  if (count >= needed) return;
  throw std::out_of_range(std::string(list) + ": " + std::string(array) + " has fewer than " + std::to_string(needed) +
                          " elements");
}

int record_of_listed_form(const Garc& personal, int nat, int form) {
  const int records = static_cast<int>(personal.count());
  // `nat` is tested before its record is read, and the record number that comes out for the form
  // is tested again, since it is worked out from the dump's own data.
  if (nat >= 1 && nat <= kLastGen57Species && form >= 1 && form < records) {
    const int record = read_personal(personal, nat).record_of_form(form);
    if (record < records) return record;
  }
  throw Fail(base::Fmt("gen57_forms.json: the dump has no form %d of species %d", form, nat));
}

ModelNumbers::ModelNumbers(const fs::path& lists) : list_(json_read_file(lists / "gen57_model_numbers.json")) {
  // Called for its check alone: without it, a list lacking this section would look like one that
  // numbers no species.
  list_.at("model_number", JV::kObject);
}

std::optional<int> ModelNumbers::of_species(int nat) const {
  if (nat <= kLastSpeciesNumberedAlike) return nat;
  const JV* const number = member_in(list_, "model_number", std::to_string(nat));
  if (number == nullptr) return std::nullopt;
  // The number may be written as text, of which the leading number counts.
  return number->text.empty() ? number->integer() : cmr::leading_number(number->text);
}

std::optional<int> ModelNumbers::group_override(int nat) const {
  const JV* const group = member_in(list_, "group_override", std::to_string(nat));
  return group != nullptr ? std::optional(group->integer()) : std::nullopt;
}

FirstSteps::FirstSteps(const fs::path& lists, const std::string& dump) {
  if (base::Environment("GEN57_NO_SPEED_TABLE") == "1") return;
  try {
    const JV list = json_read_file(lists / "gen57_speed_numbers.json");
    // Another version, or a dump that isn't listed, leaves `of_dump_` empty, and then every step
    // is 0.
    if (list.at("version").integer() == 1) of_dump_ = list.at("dumps").at(dump_fingerprint(dump));
  } catch (const cmr::DriveFailed&) {
    // A failing drive must not pass for a missing list.
    throw;
  } catch (const Fail&) {
    // Without the list the models come out the same, only later.
  }
}

int FirstSteps::step(std::string_view section, std::string_view key) const {
  const JV* const number = member_in(of_dump_, section, key);
  return number != nullptr ? number->integer() : 0;
}

} // namespace n3ds
