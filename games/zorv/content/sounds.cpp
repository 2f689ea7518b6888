#include "games/zorv/content/sounds.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/json/json_file.h"
#include "games/zorv/content/sounds_step.h"

#include <cmath>

namespace zorv::sound {
namespace {

using base::Fmt;
using engine::i18n::Tr;

namespace json = engine::json;

SongNumbers sSongs;
TakenRows sTaken;

// Returns null when the mod has no such file or, with a message, when it can't be used.
std::shared_ptr<const json::Value> ReadObject(const RowsJob& job, const std::string& mod, const std::string& name) {
  const std::optional<std::filesystem::path> path = content::FindModFile(job, mod, name);
  if (!path) return nullptr;
  const std::optional<std::string> text = json::ReadText(*path);
  if (!text) {
    content::SayProblem(job, Fmt(Tr("The mod \"%s\": %s could not be read."), mod.c_str(), name.c_str()));
    return nullptr;
  }
  json::Value value;
  json::Reader reader{*text};
  if (reader.Document(value) && value.kind == json::Value::Object)
    return std::make_shared<json::Value>(std::move(value));
  content::SayProblem(job, Fmt(Tr("The mod \"%s\": %s is not valid JSON (%s); it is not used."), mod.c_str(),
                               name.c_str(), reader.error.c_str()));
  return nullptr;
}

} // namespace

const json::Value* Entry::Find(const char* name, json::Value::Kind kind) const {
  const json::Value* const found = json::Find(value, name);
  return found != nullptr && found->kind == kind ? found : nullptr;
}

std::vector<Entry> ReadLists(const RowsJob& job, const std::string& member) {
  const std::string file = "sounds/" + member + ".json";
  std::vector<Entry> entries;
  for (const auto& [mod, folder] : job.mods) {
    const std::shared_ptr<const json::Value> object = ReadObject(job, mod, file);
    if (!object) continue;
    const json::Value* const list = json::Find(*object, member);
    if (list == nullptr || list->kind != json::Value::Array) {
      content::SayProblem(job, Fmt(Tr("The mod \"%s\": %s needs \"%s\": [ ... ]; it is not used."), mod.c_str(),
                                   file.c_str(), member.c_str()));
      continue;
    }
    if (list->items.size() > kMostListEntries) {
      content::SayProblem(job, Fmt(Tr("The mod \"%s\": %s has more than %zu entries; it is not used."), mod.c_str(),
                                   file.c_str(), kMostListEntries));
      continue;
    }
    for (const json::Value& item : list->items) entries.push_back({mod, object, item});
  }
  return entries;
}

std::string Place(const Entry& entry, const std::string& member) {
  return Fmt(Tr("The mod \"%s\", sounds/%s.json line %zu: "), entry.mod.c_str(), member.c_str(), entry.value.line);
}

std::optional<std::filesystem::path> FindSoundFile(const RowsJob& job, const Entry& entry, const std::string& name) {
  const auto file = content::FindModFile(job, entry.mod, name);
  return file ? file : content::FindModFile(job, entry.mod, "sounds/" + name);
}

std::int64_t WholePart(double number) {
  constexpr double kEnd = 9e18; // both it and the numbers below fit 64 bits
  return static_cast<std::int64_t>(std::trunc(std::fmin(std::fmax(number, -kEnd), kEnd)));
}

std::int64_t SongNumber(const std::string& name) {
  const auto song = sSongs.find(name);
  return song == sSongs.end() ? -1 : song->second;
}

void SetTaken(std::uint32_t files, std::uint32_t data) { sTaken = {files, data}; }

void BuildSounds(RowsJob& job) {
  BuildEffects(job, ReadLists(job, "effects"));
  sSongs = BuildSongs(job, ReadLists(job, "songs"), sTaken);
  NumberSongsInScripts(job, sSongs);
}

} // namespace zorv::sound
