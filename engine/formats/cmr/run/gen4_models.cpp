#include "engine/formats/cmr/run/gen4_models.h"

#include "base/text.h"
#include "engine/formats/cmr/convert/for_game.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/run/batch.h"
#include "engine/formats/cmr/source/names.h"

#include <algorithm>
#include <map>
#include <sstream>

namespace cmr {
namespace {

std::map<std::string, int> gen4_numbers(const std::vector<PairRow>& all) {
  std::map<std::string, int> numbers;
  for (const PairRow& row : all) {
    const std::optional<int> number = archive_number(row.sdr_archive);
    if (!row.pkx && number >= kFirstGen4Species && number <= kLastGen4Species) numbers[model_key(row.name)] = *number;
  }
  return numbers;
}

// A line has the national number, the name and the stand-in's number, with tabs between them.
PackModel read_plan_line(const std::string& line) {
  const std::size_t first = line.find('\t');
  const std::size_t second = first == line.npos ? first : line.find('\t', first + 1);
  if (second == line.npos) throw Fail("plan.tsv: bad line: " + line);
  return {.number = leading_number(line.substr(0, first)),
          .name = line.substr(first + 1, second - first - 1),
          .standin_id = leading_number(line.substr(second + 1))};
}

std::string log_of(const Gen4Result& result) {
  return log_block(result.key + ": " + result.status + ", stand-in " + result.standin, result.bytes.size(),
                   result.seconds, result.log);
}

} // namespace

std::vector<PackModel> pack_models(const std::vector<Gen4Result>& results, const std::vector<PairRow>& all) {
  const std::map<std::string, int> numbers = gen4_numbers(all);
  std::vector<PackModel> models;
  for (const Gen4Result& result : results) {
    const auto number = numbers.find(result.key);
    if (result.status != kConverted || number == numbers.end()) continue;
    models.push_back({.number = number->second, .name = result.key, .standin = result.standin, .pkx = result.bytes});
  }
  return models;
}

MissingModels missing_models(const std::vector<Gen4Result>& results) {
  MissingModels missing;
  for (const Gen4Result& result : results) {
    if (result.status == kConverted) continue;
    ++missing.count;
    missing.log += log_of(result);
  }
  return missing;
}

std::vector<PackModel> planned_models(const DiscSource& source_folder) {
  const base::Bytes plan = source_folder.read("plan.tsv");
  const std::vector<std::string> files = source_folder.sorted_names();
  std::istringstream lines(std::string(plan.begin(), plan.end()));
  std::vector<PackModel> models;
  for (std::string line; std::getline(lines, line);) {
    line.erase(line.find_last_not_of('\r') + 1);
    if (line.empty() || line.starts_with('#')) continue;
    PackModel model = read_plan_line(line);
    if (!is_plain_file_name(model.name)) continue;
    const std::string file = "models/" + model.name + ".pkx";
    if (!std::ranges::binary_search(files, file)) continue; // the plan also names the models whose conversion failed
    model.pkx = source_folder.read(file);
    models.push_back(std::move(model));
  }
  return models;
}

int write_gen4_models(const std::filesystem::path& folder, std::vector<Gen4Result> results) {
  std::ranges::stable_sort(results, {}, &Gen4Result::key);
  int converted = 0;
  std::string blocks;
  for (const Gen4Result& result : results) {
    if (result.status == kConverted) {
      write_file(folder / (result.key + ".pkx"), result.bytes);
      ++converted;
    }
    blocks += log_of(result);
  }
  write_file(folder / kGen4ModelsWork.file,
             base::Fmt("cmr_models %s Gen 4: %zu models, %d converted\n", kVersion, results.size(), converted) +
                 blocks);
  return converted;
}

} // namespace cmr
