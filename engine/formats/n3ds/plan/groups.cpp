/*
 * Names each model group by its first texture and tells from that name whose it is. `all_names`
 * reads the archive in parallel jobs, asking the model file first and the texture file if that
 * fails. `scan_groups` and `nearest_group` work on those names alone and read nothing more. A
 * group is thus in one of three states: no name, `kUnreadableGroup`, or a name that was read.
 */
#include "engine/formats/n3ds/plan/groups.h"

#include "base/text.h"
#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/cmr/support/workers.h"
#include "engine/formats/n3ds/dump/detect.h"
#include "engine/formats/n3ds/dump/packing.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/model/model.h"
#include "engine/formats/n3ds/model/texture.h"

#include <algorithm>
#include <cstdint>

namespace n3ds {
namespace {

// A shorter file only holds a group's place.
constexpr std::size_t kSmallestModel = 1000;

// "pm0025_11_Body1" gives species 25 and form "11"; a name that stops before the form's two
// characters, such as "pm0025", counts as the ordinary form.
std::optional<GroupOwner> owner_of(const std::string& name) {
  if (name.size() < 6 || !name.starts_with("pm")) return std::nullopt;
  const std::string digits = name.substr(2, 4);
  if (!std::ranges::all_of(digits, base::IsDigit)) return std::nullopt;
  const bool tells_form = name.size() >= 9 && name[6] == '_';
  return GroupOwner{std::stoi(digits), tells_form ? name.substr(7, 2) : kOrdinaryForm};
}

// The textures lie in a file of their own, which tells whose a damaged model is.
std::optional<std::string> texture_file_name(const Garc& models, std::size_t group) {
  const std::vector<base::Bytes> textures = pc_split(lz11_maybe(models.read(kFilesPerGroup * group + 2)));
  if (textures.empty()) throw Fail("no textures");
  return parse_texture(textures.front()).name;
}

std::optional<std::string> group_name(const Garc& models, std::size_t group) {
  if (models.nsub(kFilesPerGroup * group + 1) == 0) return std::nullopt;
  // Only an exception leads on to the texture file. A model that is merely too short returns at
  // once, without a name.
  for (const auto read : {model_texture_name, texture_file_name}) {
    try {
      return read(models, group);
    } catch (const cmr::DriveFailed&) {
      // A failing drive or a lack of memory says nothing about the group and must not mark it as
      // unreadable.
      throw;
    } catch (const std::bad_alloc&) {
      throw;
    } catch (const std::exception&) {
      // One damaged group costs one creature its model, not the run.
    }
  }
  return kUnreadableGroup;
}

} // namespace

std::optional<std::string> model_texture_name(const Garc& models, std::size_t group) {
  base::Bytes file = models.read(kFilesPerGroup * group + 1);
  for (const std::size_t length : {4096u, 32768u}) {
    try {
      const base::Bytes start = lz11(file, length);
      // The file ended before the wanted length, so a longer start would gain nothing; the full
      // path below also tests the size.
      if (start.size() < length) break;
      return model_first_texture(start);
    } catch (const std::exception&) {
      // The file isn't packed, or the names reach further.
    }
  }
  const base::Bytes package = lz11_maybe(std::move(file));
  if (package.size() < kSmallestModel) return std::nullopt;
  return model_first_texture(package);
}

GroupNames all_names(const Garc& models, int threads) {
  // One file stands before the groups, so group 0 begins at file 1. Each job writes its own
  // element, so the jobs need no lock.
  GroupNames names(models.count() == 0 ? 0 : (models.count() - 1) / kFilesPerGroup);
  cmr::run_jobs(names.size(), threads, [&](std::size_t group) { names[group] = group_name(models, group); });
  return names;
}

std::map<int, GroupOwner> scan_groups(const GroupNames& names) {
  std::map<int, GroupOwner> owners;
  for (std::size_t group = 0; group < names.size(); ++group) {
    if (!names[group]) continue;
    if (std::optional<GroupOwner> owner = owner_of(*names[group])) owners[static_cast<int>(group)] = std::move(*owner);
  }
  return owners;
}

int nearest_group(const GroupNames& names, int model_number) {
  const std::string wanted = base::Fmt("pm%04d_%s", model_number, kOrdinaryForm);
  const auto count = static_cast<std::int64_t>(names.size());
  const std::int64_t hint = std::min<std::int64_t>(model_number, count - 1);
  for (std::int64_t distance = 0; distance < count; ++distance) {
    // For model 25 the groups 25, 26, 24, 27 and 23 are tried in turn, so of two equally near the
    // higher wins.
    for (const std::int64_t group : {hint + distance, hint - distance}) {
      if (group < 0 || group >= count) continue;
      const std::optional<std::string>& name = names[static_cast<std::size_t>(group)];
      if (name && name->starts_with(wanted)) return static_cast<int>(group);
    }
  }
  return -1;
}

} // namespace n3ds
