#include "engine/formats/cmr/source/disc_source.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/source/names.h"
#include "platform/disc/disc.h"
#include "platform/disc/sha1.h"

#include <algorithm>
#include <limits>
#include <mutex>

namespace cmr {
namespace {

namespace fs = std::filesystem;

class PortSource final : public DiscSource {
public:
  // The path is kept in its absolute form: the current folder may be replaced before the image is opened again.
  PortSource(const std::string& path, std::string no_file)
      : path_(path.empty() ? fs::path() : fs::absolute(path)), no_file_(std::move(no_file)) {
    const std::lock_guard lock(mutex_);
    if (std::optional<std::string> reason = open()) {
      reason->erase(reason->find_last_not_of(kWhiteSpace) + 1);
      throw Fail(path + " cannot be read as a disc image (" + *reason + ").", kUnusableInput);
    }
    game_id_ = PortDisc_GameId();
    PortDisc_ListFiles(
        [](const char* name, std::uint32_t size, void* files) { static_cast<Files*>(files)->emplace_back(name, size); },
        &files_);
  }

  ~PortSource() override {
    const std::lock_guard lock(mutex_);
    if (current_ != this) return;
    PortDisc_Close();
    current_ = nullptr;
  }

  std::string game_id() const override { return game_id_; }
  Files files() const override { return files_; }

  base::Bytes read(const std::string& name) const override {
    const auto lock = ensure_open();
    try {
      if (std::optional<base::Bytes> bytes = port_disc::ReadOriginalFile(name)) return std::move(*bytes);
    } catch (const port_disc::ReadFailed& failure) {
      throw drive_failure(*this, failure);
    }
    throw DamagedSource(no_file_.empty() ? "read " + name + ": " + disc_image_of(*this) + " has no such file"
                                         : no_file_ + name);
  }

  void activate() const override { ensure_open(); }

  std::optional<base::Bytes> dol() const override {
    const auto lock = ensure_open();
    std::size_t size = 0;
    const std::uint8_t* bytes = PortDisc_Dol(&size);
    return bytes ? base::Bytes(bytes, bytes + size) : base::Bytes();
  }

private:
  // Gives the disc layer's reason when it fails.
  std::optional<std::string> open() const {
    char reason[512] = "";
    current_ = PortDisc_Open(path_.c_str(), reason, sizeof reason) ? this : nullptr;
    return current_ ? std::nullopt : std::optional<std::string>(reason);
  }

  // The disc is this source's for as long as the lock is held.
  std::unique_lock<std::mutex> ensure_open() const {
    std::unique_lock lock(mutex_);
    if (current_ == this) return lock;
    if (const std::optional<std::string> reason = open())
      throw DriveFailed("cannot open the disc again: " + *reason + " (" + path_.string() + ")");
    return lock;
  }

  static inline std::mutex mutex_;
  static inline const PortSource* current_ = nullptr;

  fs::path path_;
  std::string no_file_;
  std::string game_id_;
  Files files_;
};

class SourceFolder final : public DiscSource {
public:
  explicit SourceFolder(const fs::path& folder) : folder_(fs::canonical(folder)) {
    base::VisitFilesBelow(folder_, [&](const fs::directory_entry& file) {
      files_.emplace_back(file.path().lexically_relative(folder_), static_cast<std::uint32_t>(file.file_size()));
      return true;
    });
  }

  std::string game_id() const override { return kSourceFolderId; }
  Files files() const override { return files_; }

  base::Bytes read(const std::string& name) const override {
    std::error_code error = std::make_error_code(std::errc::invalid_argument);
    std::optional<base::Bytes> bytes;
    if (stays_below(name)) bytes = base::ReadFile(folder_ / name, std::numeric_limits<std::uint32_t>::max(), error);
    if (!bytes) throw drive_failure(*this, {name, error.message()});
    return std::move(*bytes);
  }

private:
  fs::path folder_;
  Files files_;
};

} // namespace

std::string disc_image_of(const DiscSource& disc) {
  if (disc.game_id() == kSourceFolderId) return "the Gen 4 source folder";
  return std::string("the ") + (disc.game_id() == kClashMeridianId ? "Clash Meridian" : "ZORV") + " disc image";
}

DriveFailed drive_failure(const DiscSource& disc, const port_disc::ReadFailed& failure) {
  return DriveFailed("read " + failure.file + ": " + disc_image_of(disc) + " is damaged, or was copied only in part (" +
                     failure.reason + ")");
}

std::string DiscSource::main_dol_sha1() const {
  const std::optional<base::Bytes> program = dol();
  if (!program || program->empty()) return {};
  char digits[41];
  PortSha1Hex(program->data(), program->size(), digits);
  return digits;
}

std::vector<std::string> DiscSource::sorted_names() const {
  std::vector<std::string> names;
  for (auto& [name, size] : files()) names.push_back(std::move(name));
  std::ranges::sort(names);
  return names;
}

void blame_for_damage(const std::string& suspect, const std::function<void()>& use) {
  const auto damage = [&](const std::exception& fault) {
    return DamagedSource(suspect + " is damaged (" + fault.what() + ")");
  };
  try {
    use();
  } catch (const DriveFailed&) {
    throw;
  } catch (const DamagedSource&) {
    throw;
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::system_error&) {
    throw;
  } catch (const Fail& refusal) {
    if (refusal.code == kUnusableInput) throw;
    throw damage(refusal);
  } catch (const std::exception& fault) {
    throw damage(fault);
  }
}

void use_disc_file(const DiscSource& disc, const std::string& name, const std::function<void()>& use) {
  blame_for_damage(name + ": " + disc_image_of(disc), use);
}

void read_disc_file(const DiscSource& disc, const std::string& name, const std::function<void(base::ByteView)>& use) {
  const base::Bytes file = disc.read(name);
  use_disc_file(disc, name, [&] { use(file); });
}

std::unique_ptr<DiscSource> open_disc_image(const std::string& path, std::string no_file) {
  return std::make_unique<PortSource>(path, std::move(no_file));
}

std::unique_ptr<DiscSource> open_source_folder(const fs::path& folder) {
  return std::make_unique<SourceFolder>(folder);
}

} // namespace cmr
