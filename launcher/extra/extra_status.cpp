/*
 * Works out what the player is told about a source: whether its models and other products are
 * made, out of date or missing, and how far a run has come. The state is read from the made
 * folders each time and never stored here. A mod's manifest says whose folder it is, and the JSON
 * descriptions supply counts, versions and details. A product's status also depends on that of the
 * models, so theirs has to be computed first.
 */
#include "launcher/extra/extra_status.h"

#include "base/folders.h"
#include "base/text.h"
#include "engine/formats/made_folder.h"
#include "engine/mods/notice.h"
#include "launcher/extra/json_file.h"

#include <algorithm>
#include <limits>

namespace launcher::extra {
namespace {

namespace fs = std::filesystem;
namespace json = engine::json;
using base::Fmt;
using engine::formats::MadeFolder;

std::int32_t Narrow(std::int64_t count) {
  // Larger counts stop at the 32-bit maximum instead of wrapping into negative numbers.
  return static_cast<std::int32_t>(std::min<std::int64_t>(count, std::numeric_limits<std::int32_t>::max()));
}

// Models in archives have a folder each, others a file.
std::int32_t CountMade(const fs::path& folder, const std::string& count_folder) {
  // For "fsys" only folders count, so loose files among them don't raise the number; elsewhere it
  // is the other way round.
  const auto is_one = count_folder == "fsys" ? base::IsFolder : base::IsFile;
  return Narrow(std::ranges::count_if(base::ListFolder(folder / count_folder),
                                      [&](const fs::directory_entry& entry) { return is_one(entry.path()); }));
}

// Says "Ready: 3 models (2 of them new)".
Text ReadyLine(const json::Value& description, std::int32_t count) {
  const bool is_one = count == 1;
  const std::string unit = json::TextIn(description, is_one ? "unit" : "units");
  const std::string detail = json::TextIn(description, "detail");
  Text line = is_one ? Text("Ready: %d model", count) : Text("Ready: %d models", count);
  // A description may name its own unit: 3 with the units "figures" gives "Ready: 3 figures". The
  // usual words keep the complete sentence from above.
  if (!unit.empty() && unit != (is_one ? "model" : "models")) line = Text("Ready: %d %s", count, unit);
  return detail.empty() ? line : Text("%s (%s)", line, detail);
}

// Says why the folder can't be this source's; empty also when the folder holds no mod.
Text Problem(const fs::path& folder, const std::string& mod_id, engine::mods::Manifest& manifest) {
  if (!base::IsFile(folder / engine::mods::kManifestFile)) return {};
  Text error;
  if (!engine::mods::ReadManifest(folder, manifest, error)) {
    return Text("The folder %s is there, but its mod.json %s.", folder, error);
  }
  // Here `manifest` is filled in, so an empty result with a manifest id means that the folder is
  // the right one.
  return manifest.id == mod_id ? Text() : Text("The folder %s holds another mod (%s).", folder, manifest.id);
}

Status NotMade(const Text& problem, bool converter_present) {
  const Text advice = converter_present
                          ? Text("Choose the disc or dump below to make them.")
                          : Text("The program that makes the models isn't next to the game, so they can't be "
                                 "made. Reinstall the game, or get the newest version.");
  // A problem with the folder takes the place of the advice, but the state still depends on the
  // converter alone.
  return {.state = converter_present ? Status::kNotMade : Status::kNoConverter,
          .short_line = converter_present ? Text("Not set up") : Text("Converter missing"),
          .explanation = problem.empty() ? advice : problem};
}

void AddNames(const json::Value& value, std::vector<std::string>& names) {
  // Goes through lists and objects at any depth, and keeps duplicates. For {"name": "A", "forms":
  // [{"name": "B"}]} it gives A, then B, if the keys keep that order.
  for (const json::Value& item : value.items) AddNames(item, names);
  for (const std::string& key : value.keys) {
    // The key comes from the value's own list, so it is found.
    const json::Value& member = *json::Find(value, key);
    if (key == "name" && member.kind == json::Value::String) names.push_back(member.text);
    AddNames(member, names);
  }
}

Text StageLabel(const GameInfo::ExtraSource& source, const std::string& name) {
  const auto stage = std::ranges::find(source.stages, name, &std::pair<std::string, Text>::first);
  // A stage that the source doesn't know is shown under the name the converter gave it.
  return stage == source.stages.end() ? Text(name) : stage->second;
}

} // namespace

Status ComputeStatus(const fs::path& folder, const GameInfo::ExtraSource& source, bool converter_present,
                     const std::string& converter_version) {
  engine::mods::Manifest manifest;
  const Text problem = Problem(folder, source.mod_id, manifest);
  // An empty id without a problem means that there is no manifest, thus nothing has been made.
  if (!problem.empty() || manifest.id.empty()) return NotMade(problem, converter_present);

  const json::Value description = ReadJsonFile(folder / engine::mods::kManifestFile);
  // The -1 stands for a missing count, so that a count of 0 is believed and only a missing one
  // makes the folder be searched.
  const std::int64_t count = CountIn(description, "count", -1);
  Status status{.state = Status::kReady,
                .count = count < 0 ? CountMade(folder, source.count_folder) : Narrow(count),
                .version = manifest.version};
  // Both versions have to be known and the converter has to be there: advice to make the models
  // again is useless without it.
  const bool outdated = converter_present && !converter_version.empty() && !status.version.empty() &&
                        engine::mods::CompareVersions(status.version, converter_version) < 0;
  if (outdated) {
    status.state = Status::kOutOfDate;
    status.short_line = Text("Out of date: make again");
    status.explanation = Text("The models were made by an older version of the converter (%s; now %s). They still "
                              "work; make them again to get the improvements.",
                              status.version, converter_version);
    return status;
  }
  status.short_line = ReadyLine(description, status.count);
  // The models stay ready, since they work without the converter.
  if (!converter_present) {
    status.explanation = Text("The converter isn't next to the game any more, so they can't be made again.");
  }
  return status;
}

Status ComputeProductStatus(const fs::path& folder, const GameInfo::ExtraSource::Product& product,
                            bool main_out_of_date) {
  const Text& title = product.title;
  const json::Value description = ReadJsonFile(folder / product.file);
  // Leaves the state at its default, `kNotMade`, also when the file belongs to something else.
  if (json::TextIn(description, "id") != product.mod_id) {
    return {.short_line = Text("%s: not made yet", title),
            .explanation = Text("It is made together with the models: choose the disc or dump below to make them.")};
  }
  const std::int64_t version = CountIn(description, "version", -1);
  // Starts as out of date; only the last branch below, where no check has objected, makes it
  // ready.
  Status status{.state = Status::kOutOfDate,
                .count = Narrow(CountIn(description, "species", 0)),
                .short_line = Text("%s: out of date, make again", title)};
  // Comes first because the game refuses such a pack, whereas after the next check it still works.
  // A missing version reads as -1.
  if (version != product.version) {
    status.explanation = Text("It was made for another version of the game (pack %lld; now %d), so the game won't "
                              "use it until it is made again.",
                              static_cast<long long>(version), product.version);
  } else if (main_out_of_date) {
    status.explanation = Text(
        "It was made by an older version of the converter. It still works; make it again to get the improvements.");
  } else if (product.recipe > 0 && CountIn(description, product.recipe_key, -1) < product.recipe) {
    status.explanation = product.stale_note;
  } else {
    status.state = Status::kReady;
    status.explanation = json::TextIn(description, "detail");
    status.short_line =
        status.count > 0 ? Text("%s: ready (%d species)", title, status.count) : Text("%s: ready", title);
  }
  return status;
}

std::vector<Text> InstalledTitles(const GameInfo::ExtraSource& source, const Findings& found) {
  std::vector<Text> titles;
  const auto add_if_there = [&](const Text& title, Status::State state) {
    // What is out of date is still installed, so it counts too.
    if (state == Status::kReady || state == Status::kOutOfDate) titles.push_back(title);
  };
  add_if_there(source.models_title.empty() ? source.title : source.models_title, found.status.state);
  for (std::size_t i = 0; i < found.products.size(); ++i) {
    // Relies on the findings being in the source's order, with no more products than the source
    // has.
    add_if_there(source.products[i].title, found.products[i].state);
  }
  // With two products, three titles mean that everything is there, and the source's own title
  // replaces the list.
  const bool is_whole = titles.size() == 1 + source.products.size();
  return is_whole ? std::vector{source.title} : titles;
}

std::vector<std::string> ListNames(const fs::path& file) {
  std::vector<std::string> names;
  AddNames(ReadJsonFile(file), names);
  return names;
}

bool HasUnfinishedWork(const fs::path& folder) {
  std::error_code error;
  // A folder that can't be looked at counts as having no unfinished work.
  return fs::exists(MadeFolder(folder).Beside(MadeFolder::kWork) / "state.json", error);
}

Bar BarOf(const GameInfo::ExtraSource& source, const MakeJob::Snapshot& run) {
  const auto done = static_cast<unsigned long long>(run.step), total = static_cast<unsigned long long>(run.steps);
  // Avoids a division by zero before the number of steps is known, and keeps a step beyond the
  // total from overfilling the bar.
  const double step = total > 0 ? std::min(static_cast<double>(done) / static_cast<double>(total), 1.0) : 0;
  if (run.stage.empty()) {
    if (total == 0) return {0, Text("starting...").Words()};
    return {static_cast<float>(step), Fmt("%llu / %llu  %s", done, total, run.text.c_str())};
  }
  const double from = static_cast<double>(run.stage_from), to = static_cast<double>(run.stage_to);
  // The stage's share is scaled into the whole run: step 3 of 4 in a stage from 20 to 60 gives 20
  // + 40 * 0.75 = 50 percent, so the bar gets 0.5.
  const double percent = std::clamp(from + (to - from) * step, 0.0, 100.0);
  const std::string label = StageLabel(source, run.stage).Words();
  // Cuts off the fraction, so 99.9 shows as 99% and 100% appears only at the very end.
  const int shown = static_cast<int>(percent);
  // A stage with a single step shows just the percentage, as "0/1" would tell nothing.
  return {static_cast<float>(percent / 100), total > 1 ? Fmt("%s %llu/%llu  (%d%%)", label.c_str(), done, total, shown)
                                                       : Fmt("%s  (%d%%)", label.c_str(), shown)};
}

} // namespace launcher::extra
