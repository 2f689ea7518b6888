// What the converters have left in the player's folder of extra assets, put into words for the page.
#pragma once

#include "launcher/extra/extra.h"

namespace launcher::extra {

// The status of what lies in `folder`. An empty `converter_version` means that it isn't known.
Status ComputeStatus(const std::filesystem::path& folder, const GameInfo::ExtraSource& source, bool converter_present,
                     const std::string& converter_version);

// The status of a by-product of the same run.
Status ComputeProductStatus(const std::filesystem::path& folder, const GameInfo::ExtraSource::Product& product,
                            bool main_out_of_date);

// Titles what is made of a source: by the source's own title when nothing is missing, otherwise each thing by its name.
std::vector<Text> InstalledTitles(const GameInfo::ExtraSource& source, const Findings& found);

// Every "name" in a JSON file, in the file's order.
std::vector<std::string> ListNames(const std::filesystem::path& file);

// Whether a run that was stopped can go on making `folder`.
bool HasUnfinishedWork(const std::filesystem::path& folder);

// How far a run is.
struct Bar {
  float fraction = 0;
  std::string text;
};
Bar BarOf(const GameInfo::ExtraSource& source, const MakeJob::Snapshot& run);

} // namespace launcher::extra
