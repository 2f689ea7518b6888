/*
 * Opens and checks the two inputs, the dump and the disc image, and turns parsed arguments into
 * what later stages take: a manifest, a builder's argument list and the data stage's options. The
 * inputs are opened in constructors that throw, so an object that exists has passed its checks.
 * The Gen 4 step has to come after the model jobs, because it looks on disk for what they made.
 */
#include "engine/formats/n3ds/run/steps.h"

#include "base/files.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/packs/gen4/gen4_source.h"
#include "engine/formats/n3ds/run/model_job.h"

namespace n3ds {
namespace {

// Checks the id before a ZorvSide is built on the disc.
std::unique_ptr<cmr::DiscSource> open_zorv_iso(const std::string& path) {
  std::unique_ptr<cmr::DiscSource> disc = open_iso(path);
  if (disc->game_id() != cmr::kZorvId) throw Fail("the ZORV image is not the ZORV disc (GQVE01)", kUnusableInput);
  return disc;
}

} // namespace

void make_absolute(const std::vector<std::string*>& paths) {
  for (std::string* named : paths) {
    if (named->empty()) continue;
    // Trailing separators go first, or "out/" would have an empty last part. Links are resolved in
    // the parent only, so a last part that is itself a link keeps its name. From /w, "out/"
    // becomes /w/out.
    const std::filesystem::path path = base::WithoutTrailingSeparators(std::filesystem::absolute(*named));
    *named = std::filesystem::weakly_canonical(path.parent_path()) / path.filename();
  }
}

// Each member is made from the one before, so their order in the struct matters.
OpenDump::OpenDump(const std::string& path)
    : rom(open_dump(path)), detected(detect(rom)), models(garc_at(rom, detected.models)) {}

// `side` is made from `*source`, so `source` has to stay declared first.
OpenZorvDisc::OpenZorvDisc(const std::string& path) : source(open_zorv_iso(path)), side(*source) {}

cmr::Json models_manifest(const std::string& fingerprint, const std::string& product_code, std::uint64_t count) {
  cmr::Json manifest;
  manifest.set("id", kModelsModId);
  manifest.set("name", "Nuvo Solenne / Nuvo Lunette models");
  manifest.set("version", kConverterVersion);
  manifest.set("author", "made on your PC from your own 3DS dump");
  manifest.set("description",
               "Vorling Nuvo Solenne / Nuvo Lunette's Vorling models in Vorling ZORV, converted from your own dump.");
  manifest.set("dump", fingerprint);
  manifest.set("game", cmr::kZorvId);
  manifest.set("generated_from", product_code);
  manifest.set("applies", "restart");
  manifest.set("format", 1);
  manifest.set("count", count);
  manifest.set("unit", "model");
  manifest.set("units", "models");
  return manifest;
}

void complete_gen4_source(const FullArgs& args, const Plan& plan, const std::filesystem::path& folder,
                          const cmr::Log& log) {
  // Any value but "off" leaves the Gen 4 values on.
  Gen4SourceOptions options{.dump_path = args.rom,
                            .lists_folder = args.data,
                            .out_folder = folder,
                            .gen4_values = args.gen4_values != "off",
                            .crlf = args.crlf};
  // The plan has the species in the order of their numbers.
  for (const PlanItem& item : plan.items) {
    // A job that failed or was skipped has left no model, and gets no line. An item with nat 25,
    // label "mon" and model 7 gives 25, mon and 7 with tabs between.
    if (item.pack != "gen4" || !std::filesystem::exists(gen4_source_model_path(folder, item))) continue;
    options.model_lines.push_back(std::to_string(item.nat) + "\t" + item.label + "\t" +
                                  std::to_string(item.zorv_model));
  }
  write_gen4_source(options, log);
}

std::vector<std::string> gen4_builder_arguments(const std::string& source, const std::string& zorv_disc,
                                                const std::string& pack) {
  return {"--gen4-source", source, "--zorv-disc", zorv_disc, "--gen4-pack", pack};
}

DataOptions data_options(const FullArgs& args) {
  return {.rom = args.rom,
          .zorv_disc = args.zorv_disc,
          .data = args.data,
          .gen4_pack = args.gen4_pack,
          .data_mods = args.data_mods_exe,
          .crlf = args.crlf,
          .holds_player_data = args.holds_player_data};
}

} // namespace n3ds
