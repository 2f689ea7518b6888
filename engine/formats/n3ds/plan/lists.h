// The lists that come with the converter: what the dump doesn't tell of its own models.
#pragma once

#include "engine/formats/n3ds/dump/garc.h"
#include "engine/formats/n3ds/support/json_value.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace n3ds {

// A folder that holds this is a folder of lists.
inline constexpr char kGen4PlanList[] = "nuvo_gen4_plan.json";

// Gives `named`, unless that is empty: then the first of the usual places below the current folder. Throws without one.
std::string find_lists(const std::string& named);

// Throws, with a sentence for the player, when the folder has only the lists that are delivered.
void require_gen57_lists(const std::filesystem::path& lists);

// Gives 16 hexadecimal digits that change with every list that shapes a model or a pack. They follow `kPartialLists`
// when the folder has only the lists that are delivered.
std::string lists_fingerprint(const std::filesystem::path& lists);
inline constexpr std::string_view kPartialLists = "partial ";

// Throws `std::out_of_range`, with a sentence that names the file `list` and the array in it, when the array is too
// short.
void require_elements(std::size_t count, std::size_t needed, std::string_view list, std::string_view array);

// Gives the dump's record of a form that "gen57_forms.json" names. Throws, with a sentence that names the list, when
// the dump has no such form.
int record_of_listed_form(const Garc& personal, int nat, int form);

// Up to here a species' model has its national number.
inline constexpr int kLastSpeciesNumberedAlike = 649;

// Knows the numbers in the names of the dump's model groups.
class ModelNumbers {
public:
  // Throws for a list that is missing or damaged.
  explicit ModelNumbers(const std::filesystem::path& lists);

  std::optional<int> of_species(int nat) const;
  // Gives the group of the few species for which the search by name would go wrong.
  std::optional<int> group_override(int nat) const;

private:
  JV list_;
};

// Knows the ladder step at which each model of a known dump fits, which saves trying the steps before it.
class FirstSteps {
public:
  // Knows nothing without the list, or for another dump.
  FirstSteps(const std::filesystem::path& lists, const std::string& dump);

  // These two give 0 for a model that isn't in the list.
  int of_species(int nat) const { return step("ladder", std::to_string(nat)); }
  int of_form(std::string_view item_name) const { return step("forms", item_name); }

private:
  int step(std::string_view section, std::string_view key) const;

  JV of_dump_;
};

} // namespace n3ds
