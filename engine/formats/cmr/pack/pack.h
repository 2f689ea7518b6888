// Makes the Gen 4 pack: the folder of rows, texts and archives that adds the creatures 387 to 493 to the game.
#pragma once

#include "engine/formats/cmr/rows/content.h"
#include "engine/formats/cmr/rows/zorv_tables.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/cmr/support/records.h"

#include <string>
#include <vector>

namespace cmr {

// The models that the pack lacks because they couldn't be converted.
struct MissingModels {
  std::size_t count = 0;
  std::string log;
};

// `gen4_source` is the battle game's disc or a Gen 4 source folder. `pairs` lead from the models' stand-ins to the rows
// that the new ones start from. On any failure this throws, and an earlier pack stays.
void make_gen4_pack(const OutputFolder& out, const DiscSource& gen4_source, const DiscSource& zorv_disc,
                    ZorvTables& tables, const std::vector<PackModel>& models, const std::vector<PairRow>& pairs,
                    const PackContent& content = built_in_content(), const MissingModels& missing = {});

} // namespace cmr
