/*
 * Turns a parsed creature into a model file for the game, redoing the work more coarsely where
 * limits are exceeded. A pass yields the model; with one joint per bone it may give none, and a
 * second one then splits bones. The skin weights are coarsened while there are too many drawing
 * pieces, and after that the pictures shrink and the keys thin out while the file is too large.
 * The pass is kept beside its output, because each retry starts from it and its current options.
 */
#include "engine/formats/cmr/convert/convert.h"

#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/pictures.h"
#include "engine/formats/cmr/fitting/weights.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>

namespace cmr {
namespace {

// A pass that has run, and what it gave.
struct Converted {
  Pass pass;
  ConvertOut out;
};

// Makes one joint for each bone if that does, or else a second pass with the sheared bones split. Only the log of the
// pass that counts is shown.
Converted convert_in_two_passes(const sdr::Sdr& sdr, const Pkx& game_pkx, const Model& game, const Log& log,
                                ConvertOptions options) {
  ConvertInfo info;
  {
    std::vector<std::string> lines;
    // The first pass fills this, and it is read afterwards for the log line and the list of bones
    // to split, so it must outlive the block.
    options.info = &info;
    Pass first(
        sdr, game_pkx, game, [&](const std::string& line) { lines.push_back(line); }, options);
    if (std::optional<ConvertOut> out = convert_pass(first)) {
      for (const std::string& line : lines) log(line);
      // The pass leaves this function, while its log writes to a local list and its info points to
      // a local record; both are replaced before it goes.
      first.log = log;
      first.options.info = nullptr;
      return {std::move(first), std::move(*out)};
    }
  }
  log(sf("INFO: pose %.2f %% of the height from the source with one joint per bone: %d sheared bone(s) become a pair "
         "of joints",
         info.pose_error, static_cast<int>(info.sheared.size())));
  options.info = nullptr;
  options.split.emplace(info.sheared.begin(), info.sheared.end());
  Pass second(sdr, game_pkx, game, log, options);
  // With the bones split a result is expected; an empty one throws here.
  ConvertOut out = convert_pass(second).value();
  return {std::move(second), std::move(out)};
}

// Gives the lines that it logged.
std::vector<std::string> coarsen_weights(Converted& converted, const Log& log) {
  std::vector<std::string> lines;
  // Being a reference, this sees the step that redo_pass stores in the pass. The loop needs that
  // update to come to an end.
  const ConvertOptions& options = converted.pass.options;
  while (options.weight_step < kCoarsestWeightStep) {
    WriteReport report;
    // This archive is made only for its count of pieces and then dropped.
    hsd_write_archive(converted.out.model, &report);
    if (report.pobj <= kMostDrawingPieces) break;

    const double step = coarser_step(options.weight_step);
    log(lines.emplace_back(
        sf("INFO: %d drawing pieces (%d with a reflection layer): skin weights redone in steps of %g",
           static_cast<int>(report.pobj), static_cast<int>(report.reflect_pieces), step)));
    converted.out = redo_pass(converted.pass, step, options.key_factor);
  }
  return lines;
}

// How many bytes too large a file is.
std::int64_t excess(const FileOut& file, std::int64_t max_bytes) {
  // A limit of 0 means none: 1200 bytes against 1000 give 200, against 0 they give 0.
  return max_bytes == 0 ? 0 : std::max<std::int64_t>(0, std::ssize(file.bytes) - max_bytes);
}

FileOut write_file(ConvertOut& out) {
  FileOut file;
  out.pkx.archive = hsd_write_archive(out.model, &file.report);
  file.bytes = out.pkx.build();
  return file;
}

// The pictures give up the room that the file lacks, as far as they can.
FileOut write_with_fitting_pictures(ConvertOut out, std::int64_t max_bytes, const Log& log) {
  fit_textures(out.model, out.model.labels, log, -1);
  FileOut file = write_file(out);
  if (excess(file, max_bytes) == 0) return file;

  std::int64_t picture_bytes = 0;
  for (const int image : used_images(out.model)) picture_bytes += std::ssize(list_at(out.model.images, image).data);
  // With 500 KB of pictures in use and a file 80 KB too large, the pictures get 420 KB. The target
  // stops at 0 when the rest alone is over the limit.
  fit_textures(out.model, out.model.labels, log, std::max<std::int64_t>(0, picture_bytes - excess(file, max_bytes)));
  return write_file(out);
}

FileOut write_within_budget(Converted converted, std::int64_t max_bytes, const Log& log) {
  const std::vector<std::string> weight_lines = coarsen_weights(converted, log);
  // The output is used up here but the pass is not: each round below builds a fresh output from
  // it.
  FileOut file = write_with_fitting_pictures(std::move(converted.out), max_bytes, log);
  for (const double key_factor : {3.0, 10.0}) {
    if (excess(file, max_bytes) == 0) break;
    log(sf("INFO: %d bytes: animation keys thinned (tolerance x%g)", static_cast<int>(file.bytes.size()), key_factor));
    // Each attempt keeps the weight step that was found above, so its lines belong to the log of this one too.
    for (const std::string& line : weight_lines) log(line);
    Pass& pass = converted.pass;
    file = write_with_fitting_pictures(redo_pass(pass, pass.options.weight_step, key_factor), max_bytes, log);
  }
  // The file is returned all the same; being too large is no error.
  if (excess(file, max_bytes) > 0) {
    log(sf("NOTE: %d bytes after shrinking pictures and thinning keys: still over %d",
           static_cast<int>(file.bytes.size()), static_cast<int>(max_bytes)));
  }
  return file;
}

std::string statistics(const WriteReport& report) {
  // The counts are converted because %lld reads a long long, and std::int64_t can be a long.
  const auto number = [](std::int64_t count) { return static_cast<long long>(count); };
  return sf("{'pobj': %lld, 'reflect_pieces': %lld, 'most_envelopes': %lld, 'display_list_bytes': %lld, 'track_bytes': "
            "%lld, 'texture_bytes': %lld, 'archive_bytes': %lld}",
            number(report.pobj), number(report.reflect_pieces), number(report.most_envelopes),
            number(report.display_list_bytes), number(report.track_bytes), number(report.texture_bytes),
            number(report.archive_bytes));
}

} // namespace

std::optional<ConvertOut> convert(const sdr::Sdr& sdr, const Pkx& game_pkx, const Model& game, const Log& log,
                                  const ConvertOptions& options) {
  const ModelWork work;
  // Without a split list the second pass can step in, so this gives a result or throws. With a
  // list given, the single pass below can return nothing.
  if (!options.split) return convert_in_two_passes(sdr, game_pkx, game, log, options).out;
  Pass pass(sdr, game_pkx, game, log, options);
  return convert_pass(pass);
}

FileOut convert_file(base::ByteView cmr_file, base::ByteView zorv_file, const std::string& name, const Log& log,
                     double weight_step, const std::string& node_rule, std::int64_t max_bytes, const Gen4Info* gen4) {
  const ModelWork work;
  const sdr::Sdr sdr(cmr_file);
  for (const std::string& note : sdr.notes) log("NOTE: " + note);
  const ReadResult game = hsd_read_pkx(zorv_file, false);

  ConvertOptions options{.weight_step = weight_step, .node_rule = node_rule, .gen4 = gen4};
  // Declared out here because the options keep its address until the conversion is done.
  Model with_geometry;
  if (const auto flames = graft_table().find(name); flames != graft_table().end()) {
    with_geometry = hsd_read_pkx(zorv_file, true).model;
    options.graft_model = &with_geometry;
    options.graft_regions = &flames->second;
  }

  FileOut file = write_within_budget(convert_in_two_passes(sdr, game.pkx, game.model, log, options), max_bytes, log);
  log(sf("written %s: %d bytes (ZORV original %d, CMR file %d); %s", name.c_str(), static_cast<int>(file.bytes.size()),
         static_cast<int>(zorv_file.size()), static_cast<int>(cmr_file.size()), statistics(file.report).c_str()));
  return file;
}

} // namespace cmr
