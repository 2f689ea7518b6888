// What the converters have left in the player's folder of extra assets, put into words for the page.
#pragma once

#include "launcher/extra/extra.h"

namespace launcher::extra {

// Of what stands in `folder`. `converter_version` empty: not known.
Status ComputeStatus(const std::filesystem::path& folder, const GameInfo::ExtraSource& source, bool converter_present,
                     const std::string& converter_version);

// Of something more that the same run makes.
Status ComputeProductStatus(const std::filesystem::path& folder, const GameInfo::ExtraSource::Product& product,
                            bool main_out_of_date);

// What is there of a source: under its own title when nothing is missing, otherwise each thing by its name.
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
