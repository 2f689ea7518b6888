// Adds the other forms of creatures, and the items that go with them, to a finished Gen 5-7 pack.
#pragma once

namespace n3ds {

struct DataOptions;
struct ModelResults;
struct Plan;

// Works in the folder `options.out`, which has no forms yet.
void make_gen57_forms_data(const DataOptions& options, const Plan& plan, const ModelResults& results);

} // namespace n3ds
