#include "engine/formats/cmr/standins/gen4_run.h"

#include "base/text.h"
#include "engine/formats/cmr/convert/convert.h"
#include "engine/formats/cmr/convert/for_game.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/cmr/standins/body_plans.h"
#include "engine/formats/cmr/standins/likeness.h"
#include "engine/formats/cmr/support/model_work.h"
#include "engine/formats/cmr/support/stopwatch.h"
#include "engine/formats/cmr/support/workers.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <mutex>
#include <optional>

namespace cmr {
namespace {

constexpr double kToleratedPoseError = 3.0; // percent of the height
constexpr std::size_t kLongestMessage = 199;

// A model that takes part, with what is found out about it.
struct Member {
  std::string key;
  const Gen4Source* source = nullptr;
  Gen4Features features;
  std::string fault; // why there are no features
  Gen4Info info;     // only for a chosen stand-in
};

struct Plan {
  int number = 0;
  Member* creature = nullptr;
  Member* standin = nullptr; // null when none was found
};

std::optional<int> creature_number(std::string_view archive) {
  constexpr std::size_t kPrefix = 4, kDigits = 3;
  if (archive.size() < kPrefix + kDigits) return std::nullopt;
  if (!std::ranges::all_of(archive.substr(kPrefix, kDigits), base::IsDigit)) return std::nullopt;
  return archive_number(archive.substr(0, kPrefix + kDigits));
}

// Knows which creatures need a stand-in, and which may be one. Of several sources with one key the first speaks for
// all.
class Cast {
public:
  Cast(const std::vector<Gen4Source>& sources, const std::set<std::string>& converted) {
    for (const Gen4Source& source : sources) {
      const std::optional<int> number = creature_number(source.archive);
      if (source.label.empty() || !number) continue;
      const Member model = {.key = model_key(source.label), .source = &source};
      Member& first = by_key_.try_emplace(model.key, model).first->second;
      if (source.pkx) {
        Member& first_with_pkx = templates_.try_emplace(model.key, model).first->second;
        template_by_number_[*number] = converted.contains(model.key) ? &first_with_pkx : nullptr;
      } else if (!standin_candidates(*number).empty() && is_plain_file_name(model.key)) {
        plans_.push_back({.number = *number, .creature = &first});
      }
    }
  }

  // Gives every creature that needs a stand-in, with the one that it gets. The models belong to this `Cast`.
  const std::vector<Plan>& choose(int jobs) {
    measure(jobs);
    for (Plan& plan : plans_) plan.standin = most_alike(plan);
    return plans_;
  }

private:
  std::vector<Member*> candidates(const Plan& plan) const {
    std::vector<Member*> models;
    for (const int number : standin_candidates(plan.number)) {
      const auto found = template_by_number_.find(number);
      if (found != template_by_number_.end() && found->second) models.push_back(found->second);
    }
    return models;
  }

  void measure(int jobs) {
    std::set<Member*> compared;
    for (const Plan& plan : plans_) {
      compared.insert(plan.creature);
      for (Member* candidate : candidates(plan)) compared.insert(candidate);
    }
    const std::vector<Member*> models(compared.begin(), compared.end());
    run_jobs(models.size(), jobs, [&](std::size_t i) {
      try {
        models[i]->features = gen4_features(*models[i]->source->sdr);
      } catch (const std::bad_alloc&) {
        throw;
      } catch (const std::exception& error) {
        models[i]->fault = error.what(); // it gets no stand-in and is none
      }
    });
  }

  Member* most_alike(const Plan& plan) const {
    if (!plan.creature->features.ok) return nullptr;
    Member* best = nullptr;
    double best_score = 0;
    for (Member* candidate : candidates(plan)) {
      if (!candidate->features.ok) continue;
      const double score = gen4_score(plan.creature->features, candidate->features);
      if (!best || score > best_score) best = candidate, best_score = score;
    }
    return best;
  }

  std::map<std::string, Member> by_key_;
  std::map<std::string, Member> templates_;
  std::map<int, Member*> template_by_number_; // null for one that may not serve
  std::vector<Plan> plans_;
};

// Finds out how the stand-in's own battle-game model goes onto the game's model.
Gen4Info standin_info(const Gen4Source& standin) {
  const sdr::Sdr sdr(*standin.sdr);
  const ReadResult game = hsd_read_pkx(*standin.pkx, false);
  const Log quiet = [](const std::string&) {};
  StandinStats stats = {.stop = true};
  try {
    convert(sdr, game.pkx, game.model, quiet, {.stats = &stats});
  } catch (const StopConversion&) {
    // This stop was asked for: the tables are filled.
  }
  return {.slot_actions = std::move(stats.slot_actions),
          .slot_timing = std::move(stats.slot_timing),
          .joint_places = std::move(stats.joint_places)};
}

void prepare_standins(const std::vector<Plan>& plans, int jobs) {
  std::vector<Member*> standins;
  for (const Plan& plan : plans) {
    if (plan.standin && std::ranges::count(standins, plan.standin) == 0) standins.push_back(plan.standin);
  }
  run_jobs(standins.size(), jobs, [&](std::size_t i) { standins[i]->info = standin_info(*standins[i]->source); });
}

// Finds the pose error that a conversion has logged.
std::optional<double> check_percent(const std::vector<std::string>& lines) {
  constexpr std::string_view kBefore = "distance ";
  for (const std::string& line : lines) {
    const std::size_t at = line.find(kBefore);
    if (line.starts_with("CHECK: converted pose") && at != line.npos) {
      return std::strtod(line.c_str() + at + kBefore.size(), nullptr);
    }
  }
  return std::nullopt;
}

Gen4Result refused(const Member& creature) {
  Gen4Result result = {.key = creature.key, .status = "refused", .standin = "none"};
  if (creature.features.ok) {
    result.log = {"REFUSED: Error: none of the models that could be its stand-in can be used",
                  "The disc images may be damaged: the log of the Clash Meridian models tells which failed."};
  } else {
    result.log = {"REFUSED: Error: " + creature.fault,
                  "The disc image may be damaged: " + creature.source->archive + " of Clash Meridian."};
  }
  return result;
}

Gen4Result convert_creature(const Member& creature, const Member& standin) {
  const Stopwatch stopwatch;
  const ModelWork work_of_both_attempts;
  Gen4Result result = {
      .key = creature.key, .status = kConverted, .standin = standin.key, .log = {"stand-in: " + standin.key}};
  const auto attempt = [&](bool translations_too, const Log& log) {
    Gen4Info info = standin.info;
    info.translations_too = translations_too;
    return convert_for_game(*creature.source->sdr, *standin.source->pkx, creature.key, log, &info);
  };
  try {
    result.bytes = convert_by_better_rule(attempt, result.log);
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& error) {
    result.status = "refused";
    result.log.push_back(std::string("REFUSED: Error: ") + error.what());
  }
  result.seconds = stopwatch.seconds();
  return result;
}

} // namespace

base::Bytes convert_by_better_rule(const Gen4Attempt& attempt, std::vector<std::string>& lines) {
  base::Bytes first = attempt(false, log_into(lines));
  const std::optional<double> error = check_percent(lines);
  if (!(error > kToleratedPoseError)) return first;

  std::vector<std::string> other_lines;
  base::Bytes other;
  try {
    other = attempt(true, log_into(other_lines));
  } catch (const std::exception&) {
    other_lines.clear(); // what it measured counts for nothing without a file
  }
  const std::optional<double> other_error = check_percent(other_lines);
  const auto say = [&](const std::string& message) { lines.push_back(message.substr(0, kLongestMessage)); };
  if (other_error && *other_error < *error) {
    lines = std::move(other_lines);
    say(sf("INFO: scale compensation on translations too: pose error %.2f %% (was %.2f %%)", *other_error, *error));
    return other;
  }
  say(sf("NOTE: pose error %.2f %%; the other compensation rule gave %s: kept", *error,
         other_error ? sf("%f", *other_error).c_str() : "None"));
  return first;
}

std::vector<Gen4Result> gen4_run(const std::vector<Gen4Source>& sources, const std::set<std::string>& converted,
                                 int jobs, const Gen4Progress& progress) {
  Cast cast(sources, converted);
  const std::vector<Plan>& plans = cast.choose(jobs);
  prepare_standins(plans, jobs);

  std::vector<Gen4Result> results(plans.size());
  std::mutex mutex;
  int finished = 0;
  run_jobs(plans.size(), jobs, [&](std::size_t i) {
    const auto& [number, creature, standin] = plans[i];
    results[i] = standin ? convert_creature(*creature, *standin) : refused(*creature);
    const std::lock_guard lock(mutex);
    progress(++finished, static_cast<int>(plans.size()), results[i].key);
  });
  return results;
}

} // namespace cmr
