// Holds every setting of the suite in one typed registry. The launcher edits it, settings.ini keeps it, the game reads
// it.
//
// One thread owns a registry and makes every change. Other threads may read through handles, `is_original`, `revision`
// and `Text`.
#pragma once

#include "engine/settings/definition.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

namespace engine::settings {

inline constexpr std::size_t npos = static_cast<std::size_t>(-1);

// Says what the last reading of a settings file found.
struct LoadReport {
  bool found = false;
  std::filesystem::path path; // set even when there is no such file
  std::int32_t format = 0;
  bool format_missing = false;
  bool newer_format = false;
  std::vector<std::string> problems;
  std::vector<std::string> unknown_ids;
  std::vector<std::pair<std::string, std::string>> former_ids_found; // as written, and the current id
  bool unreadable = false; // it is there, but its content is unknown: saving keeps a copy first
};

// Always shows the value in force of one setting. An invalid handle reads as off, 0 or the first choice.
template <Type kType>
class Handle {
public:
  using Number =
      std::conditional_t<kType == Type::kBool, bool, std::conditional_t<kType == Type::kFloat, float, std::int32_t>>;
  static inline const Value kInvalid{};

  Handle() = default;
  Handle(const Value* value, std::size_t index) : value_(value), index_(index) {}

  Number Get() const {
    if constexpr (kType == Type::kFloat) {
      return Load(value_->f);
    } else {
      return static_cast<Number>(Load(value_->i));
    }
  }
  operator Number() const { return Get(); }
  bool valid() const { return index_ != npos; }
  std::size_t index() const { return index_; }

private:
  // The owner may be storing a new value at this moment.
  template <typename Word>
  static Word Load(const Word& word) {
    Word value;
    __atomic_load(&word, &value, __ATOMIC_RELAXED);
    return value;
  }

  const Value* value_ = &kInvalid;
  std::size_t index_ = npos;
};

struct FileEntry;

class Registry {
public:
  struct Entry {
    Definition def;
    Value published; // the value in force; its address never changes
    Value saved;
    std::optional<Value> override;
  };

  Registry();

  // Refuses a malformed definition with a message. A value that the settings file held for it is taken over.
  bool Add(const Definition& definition);
  void Warn(const std::string& message) const;
  std::size_t Find(std::string_view id) const;       // takes a current id
  std::size_t FindFormer(std::string_view id) const; // takes a former id

  static bool Fits(const Definition& definition, const Value& value);
  static bool SameValue(const Definition& definition, const Value& a, const Value& b);
  static bool ParseValue(const Definition& definition, std::string_view text, Value& out);

  // The index must be one that `Find` gave; only `Set` checks it. `ValueOf` gives the value in force.
  Value ValueOf(std::size_t i) const;
  Value SavedValueOf(std::size_t i) const;
  Value DefaultOf(std::size_t i, Preset of) const;
  std::string TextOf(std::size_t i, const Value& value) const;
  std::string ValueText(std::size_t i) const;
  bool Set(std::size_t i, const Value& value);

  // An unknown id, or one of another type, gives an invalid handle or an empty text, and refuses to be set.
  Handle<Type::kBool> Bool(std::string_view id) const;
  Handle<Type::kInt> Int(std::string_view id) const;
  Handle<Type::kFloat> Float(std::string_view id) const;
  Handle<Type::kEnum> Enum(std::string_view id) const;
  std::string Text(std::string_view id) const;
  int ChoiceIndex(std::string_view id, std::string_view choice) const; // gives -1 when there is no such choice
  bool SetBool(std::string_view id, bool value);
  bool SetInt(std::string_view id, std::int32_t value);
  bool SetFloat(std::string_view id, float value);
  bool SetText(std::string_view id, std::string value);
  bool SetEnum(std::string_view id, std::string_view choice);
  bool SetFromText(std::string_view id, std::string_view text);

  // Presets change saved values; overrides hold for this run alone.
  void ApplyPreset(Preset chosen);
  std::vector<std::size_t> NotOriginal() const;
  bool Override(std::string_view id, std::string_view text);
  void OverridePreset(Preset chosen);
  unsigned ApplyOverrides(std::string_view list); // takes "id=value;..." and gives how many items were refused
  void ClearOverrides();
  void ClearOverride(std::size_t i);
  std::string Summary() const;
  std::string ReplayText() const; // gives an override list with which another registry has the same game

  // Reads settings.ini. False when the file isn't there or can't be read to its end: then nothing has changed, and the
  // first save keeps a copy of what is there.
  bool Load(const std::filesystem::path& folder);
  bool LoadFile(const std::filesystem::path& file);
  void ParseFile(std::string_view text);
  std::vector<std::string> UnknownIds() const; // the ids in `unknown_values`

  bool Save(const std::filesystem::path& folder) const;
  bool SaveFile(const std::filesystem::path& file) const;
  std::string FileText() const;

  std::deque<Entry> entries;
  std::unordered_map<std::string, std::size_t> by_id;
  std::unordered_map<std::string, std::size_t> by_former_id;
  Preset preset = Preset::kOriginal;
  Preset based_on = Preset::kOriginal; // the preset that a custom one started from
  std::atomic<std::int32_t> revision{0};
  std::atomic<bool> is_original{true};
  std::map<std::string, std::string> unknown_values; // entries of the file that no setting has (yet)
  mutable LoadReport report;                         // `Warn` adds to it while a file is read
  bool loading = false;
  std::function<void(const std::string&)> warn;

private:
  std::string Refusal(const Definition& definition) const;
  void TakeUnknownValue(std::size_t i, const std::string& name);
  std::size_t FindOfType(std::string_view id, Type type) const;
  template <Type kType>
  Handle<kType> HandleOf(std::string_view id) const;
  std::string Listed(std::size_t i) const;
  void ApplyEntry(const FileEntry& entry);
  bool KeepCopy(const std::filesystem::path& file) const;

  // These are the steps of a change: store saved values, publish what is in force, then tell of it once.
  void StoreOwn(std::size_t i, const Value& value);
  void SetOverride(std::size_t i, std::optional<Value> value);
  void Publish(std::size_t i);
  void Touched();

  mutable std::mutex texts_; // held while published texts, or the ways to them, change
};

// Tells whether a registry has something to save. Its revision alone doesn't tell: choosing a preset may change no
// value.
class SavedState {
public:
  void Remember(const Registry& registry);
  bool Changed(const Registry& registry) const;
  // Calls `reload`, then makes the changes again that the registry has had since it was remembered.
  void KeepChanges(Registry& registry, const std::function<void()>& reload) const;

private:
  std::vector<Value> values_; // the values as they were saved
  std::int32_t revision_ = 0;
  Preset preset_ = Preset::kOriginal;
  Preset based_on_ = Preset::kOriginal;
};

// The one registry of the process.
Registry& Global();

} // namespace engine::settings
