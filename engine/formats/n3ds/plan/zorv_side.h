// Reads what the converter needs of the game's own disc: the models that serve as templates.
#pragma once

#include "base/bytes.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace cmr {
class DiscSource;
}

namespace n3ds {

// Throws for what isn't a disc image.
std::unique_ptr<cmr::DiscSource> open_iso(const std::string& path);

struct ZorvModel {
  std::string archive; // as the disc spells it
  int member = 0;
  std::string member_name;
};

class ZorvSide {
public:
  // Reads every model archive once. The disc must outlive this. Throws for a disc without the game's tables.
  explicit ZorvSide(const cmr::DiscSource& disc);

  // Gives the model file of a species; throws when it has none. Any number of threads may ask at once.
  base::Bytes pkx_of(int national) const;

  std::map<int, ZorvModel> models;      // by national number
  std::vector<std::string> passed_over; // a sentence for each damaged archive, whose creature keeps the game's model

private:
  const cmr::DiscSource& disc_;
};

} // namespace n3ds
