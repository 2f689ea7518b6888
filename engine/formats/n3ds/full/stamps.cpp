/*
 * Decides whether the folders of an earlier run can stand, by comparing the JSON record in each
 * with the inputs and versions of this run. read_record() gives null for a bad file, which has no
 * members and so fails the tests for a version or a maker. Some members may be missing and others
 * must be there, which is the difference between has_or_lacks() and has(). The fingerprint of the
 * contents may cost a read of whole inputs, so fits_contents() asks for it only when the record
 * has one.
 */
#include "engine/formats/n3ds/full/stamps.h"

#include "base/folders.h"
#include "base/hash.h"
#include "base/text.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/gen57/gen57.h"
#include "engine/formats/n3ds/packs/model_files.h"
#include "engine/formats/n3ds/plan/lists.h"
#include "engine/formats/n3ds/run/options.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <cinttypes>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
using cmr::Json;

constexpr int kGen4PackVersion = 2;
// Is part of the stamp of a Gen 5-7 pack, so a pack stamped with another number doesn't count as
// complete.
constexpr int kGen57Make = 6;
constexpr std::string_view kLists = "lists";
constexpr std::string_view kContents = "contents";

bool has(const Json& record, std::string_view key, const Json& value) {
  const Json* const member = record.find(key);
  // Comparing the written form tells kinds apart: 2 isn't "2", and 1 isn't true.
  return member != nullptr && member->dump(-1, true) == value.dump(-1, true);
}

bool has_or_lacks(const Json& record, std::string_view key, const Json& value) {
  return record.find(key) == nullptr || has(record, key, value);
}

bool fits_lists(const Json& record, const std::string& lists) {
  const Json* const own = record.find(kLists);
  if (own == nullptr || text_of(*own) == lists) return true;
  // A record made with lists "a" still fits when "partial b" is here, but one made with "partial
  // a" doesn't.
  return lists.starts_with(kPartialLists) && !text_of(*own).starts_with(kPartialLists);
}

bool fits_inputs(const Json& record, const Inputs& inputs) {
  return has_or_lacks(record, "dump", inputs.dump) && fits_lists(record, inputs.lists) && fits_contents(record, inputs);
}

bool counts_some(const Json& record, std::string_view key) {
  const Json* const member = record.find(key);
  return member != nullptr && member->kind == Json::Kind::integer && member->integer > 0;
}

// Whether the folder still has as many models as the record counts: files whose names begin with `start`.
bool has_models(const fs::path& folder, std::string_view start, const Json* count) {
  // Counts down from the recorded number. Without a count nothing is missing, and more files than
  // counted do no harm.
  std::int64_t missing = count == nullptr ? 0 : count->integer;
  base::VisitFilesBelow(folder, [&](const fs::directory_entry& file) {
    if (file.path().filename().string().starts_with(start)) --missing;
    return missing > 0;
  });
  return missing <= 0;
}

} // namespace

Json read_record(const fs::path& file) {
  try {
    return read_json(file);
  } catch (const Fail&) {
    // Only a Fail becomes null; another kind of exception goes on to the caller.
    return {};
  }
}

std::string record_text(const Json& record, bool crlf) { return eolfix(record.dump(1, true), crlf); }

bool is_made_from(const Json& record, const Json& inputs) {
  return std::ranges::all_of(inputs.members, [&](const auto& input) {
    const auto& [key, value] = input;
    // Members that only the record has, such as "complete", don't matter here.
    return key == kLists ? fits_lists(record, text_of(value)) : has(record, key, value);
  });
}

void set_inputs(Json& record, const Inputs& inputs) {
  record.set("dump", inputs.dump);
  record.set(kLists, inputs.lists);
}

void set_contents(Json& record, const Inputs& inputs) { record.set(kContents, inputs.contents.get()); }

bool fits_contents(const Json& record, const Inputs& inputs) {
  // The order matters: get() can mean reading the dump and the disc, so a record without the
  // member is settled first.
  return record.find(kContents) == nullptr || inputs.contents.get() == kUnreadContents ||
         has(record, kContents, inputs.contents.get());
}

Json maker_members(const Inputs& inputs) {
  Json maker;
  maker.set("converter", kConverterVersion);
  maker.set("make", kGen57Make);
  set_inputs(maker, inputs);
  return maker;
}

bool models_are_current(const fs::path& models_mod, const Inputs& inputs) {
  const Json manifest = read_record(models_mod / "mod.json");
  // A manifest without "complete" passes, and only an explicit false refuses it. The count must be
  // an integer above 0, and at least as many files starting with "#" must still be there.
  return has(manifest, "version", kConverterVersion) && counts_some(manifest, "count") &&
         !has(manifest, "complete", false) && fits_inputs(manifest, inputs) &&
         has_models(models_mod / "fsys", "#", manifest.find("count"));
}

bool gen4_pack_is_current(const fs::path& gen4_pack, const fs::path& list_folder, const Inputs& inputs) {
  const Json description = read_record(gen4_pack / cmr::kGen4PackWork.file);
  // A list that is missing, damaged or empty has no members and so asks for no cries.
  const bool needs_cries = !read_record(list_folder / "gen57_cry_waves.json").members.empty();
  return has(description, "version", kGen4PackVersion) && has(description, "recipe", kGen4Recipe) &&
         fits_inputs(description, inputs) && (!needs_cries || counts_some(description, "cries")) &&
         has_models(gen4_pack / "files", "pkx_", description.find("models"));
}

fs::path toc_of(const fs::path& gen4_pack) { return gen4_pack / "files" / toc_name_in(gen4_pack); }

bool fits_gen4_pack(const fs::path& gen57_pack, const fs::path& gen4_pack) {
  const Json stamp = read_record(gen57_pack / kGen57PackWork.file);
  // A stamp that names no archive list fits whatever Gen 4 pack is there, but it must be a
  // readable object.
  if (stamp.find("gen4_toc") == nullptr) return stamp.kind == Json::Kind::object;
  const std::string toc = text_or_empty(toc_of(gen4_pack));
  const std::uint64_t hash = base::Fnv1a(base::kFnvStandardStart, base::Bytes(toc.begin(), toc.end()));
  // The hash is compared as text, so it needs its leading zeros to fill 16 digits.
  return has(stamp, "gen4_toc", base::Fmt("%016" PRIx64, hash));
}

bool gen57_pack_is_complete(const fs::path& gen57_pack, const fs::path& gen4_pack, const Inputs& inputs) {
  const Json stamp = read_record(gen57_pack / kGen57PackWork.file);
  // The contents come last, because they may have to be read whole.
  return is_made_from(stamp, maker_members(inputs)) && has(stamp, "complete", true) &&
         fits_gen4_pack(gen57_pack, gen4_pack) && fits_contents(stamp, inputs);
}

} // namespace n3ds
