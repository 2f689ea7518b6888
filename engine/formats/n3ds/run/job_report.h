// Writes the line of JSON that a model job leaves as the only record of how it went.
#pragma once

#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/plan/plan.h"

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace n3ds {

struct JobFigures {
  ConvertInfo info;
  std::size_t model_size = 0; // without an archive around it
  std::size_t template_size = 0;
  double seconds = 0;
  std::vector<std::pair<std::string, int>> frames_by_role;
  std::vector<std::string> log;
};

std::string success_report(const PlanItem& item, const JobFigures& figures);
// A long reason is cut.
std::string error_report(const PlanItem& item, std::string_view reason);

// Gives the texts as a JSON array.
std::string quoted_list(const std::vector<std::string>& texts);

} // namespace n3ds
