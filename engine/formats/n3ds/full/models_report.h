// Sums up the jobs of the models mod, for "nuvo_report.json" and "conversion_log.txt".
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/n3ds/plan/plan.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace n3ds {

class ModelsReport {
public:
  // Add the jobs in the plan's order. A job whose report tells neither of a model nor of an error has "no report".
  void add(const PlanItem& item, cmr::Json job_report);

  std::uint64_t converted() const { return triangles_.size(); }
  std::uint64_t failed() const { return failed_.items.size(); }
  cmr::Json json(const Plan& plan, double seconds, int threads) const;
  std::string log(double seconds, int threads) const;

private:
  cmr::Json species_ = cmr::Json::object();
  cmr::Json failed_ = cmr::Json::array();
  std::vector<int> triangles_;
  std::int64_t bytes_ = 0;
  std::map<int, std::string> texts_; // by national number
};

} // namespace n3ds
