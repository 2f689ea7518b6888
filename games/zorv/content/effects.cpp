// Replaces samples of the game's sound effects.
#include "base/text.h"
#include "engine/audio/sfx.h"
#include "engine/formats/fsys_entry.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/content/sounds_step.h"

#include <algorithm>
#include <cstdio>
#include <set>

namespace zorv::sound {
namespace {

using base::Fmt;
using engine::i18n::Tr;

namespace json = engine::json;
namespace sfx = engine::audio::sfx;

constexpr const char* kCommonArchive = "common.fsys";
// The limit is for a whole bank: ReplaceSample takes off what earlier replacements have already
// added.
constexpr std::uint64_t kMostGrowth = 262144; // a sample file may grow by this much: the game keeps it in memory

// Keys that an entry may have. "note" is for people.
constexpr std::string_view kKeys[] = {"file",   "fx",   "sample",     "bank",     "all",
                                      "volume", "loop", "loop_start", "loop_end", "note"};

// Goes into a message as it stands, so it has to list the same names as kBanks.
constexpr const char* kBankNames = "\"menu\", \"battle\" or \"atmos\"";

// A bank with the changes so far.
struct LoadedBank {
  // The directory and the samples are edited together by ReplaceSample. They are written to
  // different places: the directory goes back into common.fsys, the samples are a file of their
  // own.
  base::Bytes directory;
  base::Bytes samples;
  std::uint64_t old_size = 0; // how many bytes of samples there were at first
  std::vector<sfx::Effect> effects;
  std::vector<sfx::Sample> list;
  bool is_changed = false;
};

// The samples that an entry is for.
struct Target {
  // The place in kBanks, which is also the place in banks_.
  std::size_t bank = 0;
  std::vector<std::uint16_t> samples;
};

// Applies the entries to copies of the game's banks in memory. Open comes first, then Use for each
// entry, then Finish once. A bank is loaded when an entry first needs it and stays in banks_, so
// that later replacements build on earlier ones. The new files are written in Finish, which moves
// the samples out of the banks, so no Use may follow it.
class Effects {
public:
  explicit Effects(RowsJob& job) : job_(job) {}

  // The whole archive stays in common_, because Finish rebuilds it from these bytes. When the file
  // is missing, Fsys_Open gets zero bytes.
  bool Open() {
    std::optional<base::Bytes> common = content::ReadDiscFile(job_, kCommonArchive);
    if (common) common_ = std::move(*common);
    return Fsys_Open(common_.data(), common_.size(), &archive_);
  }

  // A bad entry is reported and left behind; the entries after it are still used.
  void Use(const Entry& entry) {
    std::string error;
    if (Replace(entry, error)) return;
    content::SayProblem(job_, Place(entry, "effects") + error + Tr(" That effect keeps the game's sound."));
  }

  // Rebuilds the archive with all changed directories before it writes anything. If that fails,
  // the sample files are not written either, since new samples under the old directory would not
  // match.
  void Finish() {
    std::map<std::uint32_t, base::Bytes> directories;
    for (std::size_t i = 0; i < std::size(kBanks); ++i) {
      if (!banks_[i] || !banks_[i]->is_changed) continue;
      // Load found this name in the same archive, or the bank could not have been changed, so the
      // index is not negative here.
      const int entry = Fsys_Find(&archive_, kBanks[i].directory);
      directories[static_cast<std::uint32_t>(entry)] = banks_[i]->directory;
    }
    // Without a replaced sample there is nothing to write and nothing to tell.
    if (directories.empty()) return;
    std::optional<base::Bytes> common = content::RebuildArchive(common_, directories);
    if (!common) {
      return content::SayProblem(job_, Tr("Sound effects: the game's common.fsys could not be rebuilt; the effects of "
                                          "the mods are not used."));
    }
    const std::string mods = base::Join(mods_, ", ");
    content::WriteDiscFile(job_, kCommonArchive, std::move(*common), mods);
    for (std::size_t i = 0; i < std::size(kBanks); ++i) {
      if (!banks_[i] || !banks_[i]->is_changed) continue;
      content::WriteDiscFile(job_, kBanks[i].samples, std::move(banks_[i]->samples), mods);
    }
    content::SayNote(job_, Fmt(Tr("Sound effects of mods: %zu replaced."), replaced_));
  }

private:
  // Returns false with a reason. Samples that were replaced before the fault stay so.
  bool Replace(const Entry& entry, std::string& error) {
    if (entry.value.kind != json::Value::Object) {
      error = Tr("each entry must be an object like {\"fx\": 1, \"file\": \"blip.wav\"}.");
      return false;
    }
    WarnOfOddKeys(entry);
    const json::Value* const file = entry.Find("file", json::Value::String);
    if (file == nullptr) {
      error = Tr("\"file\" (a WAV or OGG of the mod) is missing.");
      return false;
    }
    const std::optional<std::filesystem::path> path = FindSoundFile(job_, entry, file->text);
    if (!path) {
      error = Fmt(Tr("there is no file \"%s\" in the mod."), file->text.c_str());
      return false;
    }
    // The target is looked up before the sound is read, so an entry with a wrong number is refused
    // without decoding its file.
    const std::optional<Target> target = FindTarget(entry, error);
    if (!target) return false;

    engine::audio::Pcm pcm;
    engine::audio::LoopPoints loop;
    std::string reason;
    const std::optional<SoundFile> sound = budgets_.Of(entry.mod).Read(*path, reason);
    // Reading and decoding both leave their cause in the same reason, and decoding is only tried
    // when there are bytes.
    if (!sound || !engine::audio::ReadSoundFile(sound->bytes, pcm, loop, reason)) {
      error = Fmt(Tr("\"%s\" can't be used (%s)."), file->text.c_str(), reason.c_str());
      return false;
    }
    sfx::ReplaceOptions options;
    if (!ReadOptions(entry, options, error)) return false;
    // With "all" there can be several samples, and each gets the same sound. The first failure
    // ends the loop.
    for (const std::uint16_t sample : target->samples) {
      if (!ReplaceSample(entry, target->bank, sample, pcm, loop, options, error)) return false;
    }
    return true;
  }

  // An unknown key, such as a misspelt one, gives a warning but does not refuse the entry.
  void WarnOfOddKeys(const Entry& entry) const {
    for (const std::string& key : entry.value.keys) {
      if (std::ranges::find(kKeys, key) != std::end(kKeys)) continue;
      content::SayWarning(job_,
                          Place(entry, "effects") + Fmt(Tr("\"%s\" is not a key of an effect; ignored."), key.c_str()));
    }
  }

  std::optional<Target> FindTarget(const Entry& entry, std::string& error) {
    const json::Value* const effect = json::Find(entry.value, "fx");
    const json::Value* const sample = json::Find(entry.value, "sample");
    // True when both keys are missing and also when both are there: each side then has the same
    // value.
    if ((effect == nullptr) == (sample == nullptr)) {
      error = Tr("give exactly one of \"fx\" (an effect number) or \"sample\".");
      return std::nullopt;
    }
    const json::Value& number = effect != nullptr ? *effect : *sample;
    if (number.kind != json::Value::Number) {
      error = Fmt(Tr("\"%s\" must be a whole number."), effect != nullptr ? "fx" : "sample");
      return std::nullopt;
    }
    const json::Value* const bank = entry.Find("bank", json::Value::String);
    // Without "bank" the name is empty and every bank is searched. A name that fits no bank gives
    // an empty list, so the search below ends with the message that the disc has no such effect or
    // sample.
    const std::vector<std::size_t> banks = LoadBanks(bank == nullptr ? "" : bank->text);
    const json::Value* const all = entry.Find("all", json::Value::Bool);
    // "all" matters for "fx" only; "sample" names a single one anyway.
    return effect != nullptr ? FindEffect(banks, WholePart(number.number), all != nullptr && all->boolean, error)
                             : FindSample(banks, WholePart(number.number), bank, error);
  }

  // Loads the banks of that name, or all for an empty one, and returns their places.
  std::vector<std::size_t> LoadBanks(const std::string& name) {
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < std::size(kBanks); ++i) {
      if (!name.empty() && name != kBanks[i].name) continue;
      std::string error;
      // A bank that is already there must not be loaded again, as that would lose the changes of
      // earlier entries.
      if (!banks_[i]) banks_[i] = Load(kBanks[i], error);
      if (banks_[i]) {
        found.push_back(i);
      } else {
        content::SayProblem(job_, Fmt(Tr("Sound effects: %s."), error.c_str()));
      }
    }
    return found;
  }

  // Gathers a bank from two places: project, pool and directory are entries of common.fsys, the
  // samples a file on the disc. If one of the four is missing, or the directory can't be parsed,
  // there is no bank at all.
  std::optional<LoadedBank> Load(const Bank& names, std::string& error) const {
    const auto read = [&](const char* entry) {
      const int index = Fsys_Find(&archive_, entry);
      // A negative index means that the archive has no entry of that name.
      return index < 0 ? std::nullopt : engine::formats::ReadFsysEntry(archive_, static_cast<std::uint32_t>(index));
    };
    const std::optional<base::Bytes> project = read(names.project), pool = read(names.pool);
    std::optional<base::Bytes> directory = read(names.directory);
    if (!project || !pool || !directory) {
      error = Fmt(Tr("the sound tables of the bank \"%s\" are not in common.fsys"), names.name);
      return std::nullopt;
    }
    std::optional<base::Bytes> samples = content::ReadDiscFile(job_, names.samples);
    if (!samples) {
      error = Fmt(Tr("the sample file %s is not on this disc"), names.samples);
      return std::nullopt;
    }
    LoadedBank bank = {.directory = std::move(*directory), .samples = std::move(*samples)};
    // Has to be noted before the first replacement, because growth is measured against it.
    bank.old_size = bank.samples.size();
    if (!sfx::ParseSdir(bank.directory, bank.list, error)) return std::nullopt;
    std::string ignored; // effects that can't be read are as good as missing
    // The result is not checked: a bank without readable effects still serves entries that use
    // "sample".
    sfx::ParseEffects(*project, *pool, bank.effects, ignored);
    return bank;
  }

  // Turns an effect into the samples it plays. One sample is taken as it is; with none there is
  // nothing to replace; with three, say, the entry needs "all", so that nobody overwrites several
  // sounds unawares. The banks must come from LoadBanks, since banks_ is read without a test.
  std::optional<Target> FindEffect(const std::vector<std::size_t>& banks, std::int64_t number, bool all,
                                   std::string& error) const {
    std::optional<Target> found;
    for (const std::size_t bank : banks) {
      for (const sfx::Effect& effect : banks_[bank]->effects) {
        if (effect.id == number) found = Target{bank, effect.sample_ids};
      }
    }
    if (!found) {
      error = Fmt(Tr("this disc has no effect %lld (zorv_data_mods --effects shows them)."),
                  static_cast<long long>(number));
    } else if (found->samples.empty()) {
      error = Fmt(Tr("effect %lld does not start a sample itself; use \"sample\" (zorv_data_mods --effects)."),
                  static_cast<long long>(number));
    } else if (found->samples.size() > 1 && !all) {
      error = Fmt(Tr("effect %lld plays %zu different samples; name one with \"sample\", or add \"all\": true to "
                     "replace all of them with this sound (zorv_data_mods --effects)."),
                  static_cast<long long>(number), found->samples.size());
    } else {
      return found;
    }
    return std::nullopt;
  }

  // The same number can be in several banks. It is accepted only if exactly one of the searched
  // banks has it; otherwise the message asks for a bank or says that there is no such sample.
  std::optional<Target> FindSample(const std::vector<std::size_t>& banks, std::int64_t number,
                                   const json::Value* bank_name, std::string& error) const {
    std::vector<std::size_t> found;
    for (const std::size_t bank : banks) {
      if (std::ranges::any_of(banks_[bank]->list, [&](const sfx::Sample& sample) { return sample.id == number; })) {
        found.push_back(bank);
      }
    }
    if (found.size() == 1) return Target{found[0], {static_cast<std::uint16_t>(number)}};
    if (found.size() > 1) {
      error = Fmt(Tr("sample %lld is in more than one bank; add \"bank\": %s."), static_cast<long long>(number),
                  kBankNames);
    } else if (bank_name == nullptr) {
      error = Fmt(Tr("this disc has no sample %lld."), static_cast<long long>(number));
    } else {
      error = Fmt(Tr("this disc has no sample %lld in the bank \"%s\"."), static_cast<long long>(number),
                  bank_name->text.c_str());
    }
    return std::nullopt;
  }

  // Options whose keys are missing keep the defaults of ReplaceOptions, except the two loop
  // points, which become 0.
  static bool ReadOptions(const Entry& entry, sfx::ReplaceOptions& options, std::string& error) {
    if (const json::Value* const volume = json::Find(entry.value, "volume")) {
      // A volume that is not a number becomes 0 and so fails the range check below.
      options.volume = volume->kind == json::Value::Number ? volume->number : 0;
      // Written as a negated range so that a NaN, for which both comparisons are false, is refused
      // too.
      if (!(options.volume > 0 && options.volume <= 8)) {
        error = Tr("\"volume\" must be a number above 0 (1 = as the file is).");
        return false;
      }
    }
    if (const json::Value* const loop = json::Find(entry.value, "loop")) {
      const bool is_keep = loop->kind == json::Value::String && loop->text == "keep";
      if (!is_keep && loop->kind != json::Value::Bool) {
        error = Tr("\"loop\" is true, false or \"keep\".");
        return false;
      }
      // "keep" gives 0, true gives 1 and false gives 2.
      options.loop_mode = is_keep ? 0 : loop->boolean ? 1 : 2;
    }
    // Negative numbers are raised to 0 before the cast; -1 would otherwise become the largest
    // 64-bit number. A missing key gives 0 as well.
    const auto frames = [&](const char* name) {
      const json::Value* const value = entry.Find(name, json::Value::Number);
      return value == nullptr ? 0 : static_cast<std::uint64_t>(std::max<std::int64_t>(WholePart(value->number), 0));
    };
    options.loop_start = frames("loop_start");
    options.loop_end = frames("loop_end");
    return true;
  }

  // Takes the options by value, because the room left to grow is set anew for each sample and
  // bank.
  bool ReplaceSample(const Entry& entry, std::size_t bank_number, std::uint16_t sample, const engine::audio::Pcm& pcm,
                     const engine::audio::LoopPoints& loop, sfx::ReplaceOptions options, std::string& error) {
    LoadedBank& bank = *banks_[bank_number];
    // A bank that began with 1000000 bytes and now has 1100000 has used 100000 of its growth, so
    // 162144 are left. Once all is used the result is 0 and doesn't wrap around.
    options.max_growth = kMostGrowth - std::min(bank.samples.size() - bank.old_size, kMostGrowth);
    sfx::ReplaceResult result;
    if (!sfx::ReplaceSample(bank.directory, bank.samples, sample, pcm, loop, options, result, error)) {
      error += ".";
      return false;
    }
    // Only reached after a success, so a bank in which every attempt failed is not written by
    // Finish.
    bank.is_changed = true;
    mods_.insert(entry.mod);
    ++replaced_;
    const std::string label = std::string(kBanks[bank_number].name) + ":" + std::to_string(sample);
    // A new label starts with an empty owner, which means that no mod has replaced this sample
    // yet. A mod that replaces its own sample again gets no warning.
    std::string& owner = owners_[label];
    if (!owner.empty() && owner != entry.mod) {
      content::SayWarning(job_, Place(entry, "effects") +
                                    Fmt(Tr("the mod \"%s\" already replaced the same sound (%s); this one wins."),
                                        owner.c_str(), label.c_str()));
    }
    owner = entry.mod;
    // Replace has already made sure that "file" is there, so the pointer needs no test.
    std::fprintf(stderr, "[mods] sound effect: %s sample %u <- %s (%s)\n", kBanks[bank_number].name, sample,
                 json::Find(entry.value, "file")->text.c_str(), base::Join(result.notes, "; ").c_str());
    return true;
  }

  RowsJob& job_;
  // Built from job_, so it has to be declared after it: members are initialized in the order of
  // their declaration.
  SoundBudgets budgets_{job_, SoundBudget::kEffects};
  base::Bytes common_;
  FsysArchive archive_{};
  // In the order of kBanks.
  std::optional<LoadedBank> banks_[std::size(kBanks)]; // read when they are needed
  // The keys are bank and sample, such as "menu:12", because a sample number alone may be in two
  // banks.
  std::map<std::string, std::string> owners_;          // the mod that replaced each sample last
  // A set, so that a mod with many effects is named once in the list for the written files.
  std::set<std::string> mods_;
  std::size_t replaced_ = 0;
};

} // namespace

// Entries are used in the order given, so the last one for a sample wins. Without entries the
// archive is not even read.
void BuildEffects(RowsJob& job, const std::vector<Entry>& entries) {
  if (entries.empty()) return;
  Effects effects(job);
  if (!effects.Open()) {
    return content::SayProblem(job, Tr("Sound effects: the game's common.fsys could not be read; the effects of the "
                                       "mods are not used."));
  }
  for (const Entry& entry : entries) effects.Use(entry);
  effects.Finish();
}

} // namespace zorv::sound
