#include "engine/formats/cmr/source/disc_source.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/formats/cmr/drive_failed.h"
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

std::string disc_image_of(const std::string& game_id) {
  return std::string("the ") + (game_id == kClashMeridianId ? "Clash Meridian" : "ZORV") + " disc image";
}

class PortSource final : public DiscSource {
public:
  // The path is kept in its absolute form: the current folder may be replaced before the image is opened again.
  PortSource(const std::string& path, std::string unreadable)
      : path_(path.empty() ? fs::path() : fs::absolute(path)), unreadable_(std::move(unreadable)) {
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
    std::unique_lock lock = ensure_open();
    std::size_t size = 0;
    const std::unique_ptr<const std::uint8_t, decltype(&PortDisc_Free)> bytes(
        static_cast<const std::uint8_t*>(PortDisc_ReadOriginalFile(name.c_str(), &size)), PortDisc_Free);
    lock.unlock();
    if (bytes) return {bytes.get(), bytes.get() + size};
    const auto is_it = [&](const auto& file) { return base::SameIgnoringCase(file.first, name); };
    if (std::ranges::none_of(files_, is_it)) fail(unreadable_ + name);
    throw DriveFailed("read " + name + ": " + disc_image_of(game_id_) + " is damaged, or was copied only in part");
  }

  void activate() const override { ensure_open(); }

  std::optional<base::Bytes> dol() const override {
    const auto lock = ensure_open();
    std::size_t size = 0;
    const std::uint8_t* bytes = PortDisc_Dol(&size);
    return bytes ? base::Bytes(bytes, bytes + size) : base::Bytes();
  }

private:
  // The disc layer's reason when it fails.
  std::optional<std::string> open() const {
    char reason[512] = "";
    current_ = PortDisc_Open(path_.c_str(), reason, sizeof reason) ? this : nullptr;
    return current_ ? std::nullopt : std::optional<std::string>(reason);
  }

  // The disc is this source's for as long as the lock is held.
  std::unique_lock<std::mutex> ensure_open() const {
    std::unique_lock lock(mutex_);
    if (current_ == this) return lock;
    if (const std::optional<std::string> reason = open()) throw DriveFailed("cannot open the disc again: " + *reason);
    return lock;
  }

  static inline std::mutex mutex_;
  static inline const PortSource* current_ = nullptr;

  fs::path path_;
  std::string unreadable_;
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
    if (!stays_below(name)) fail("read " + name);
    std::error_code error;
    std::optional<base::Bytes> bytes = base::ReadFile(folder_ / name, std::numeric_limits<std::uint32_t>::max(), error);
    if (!bytes) fail("read " + name);
    return std::move(*bytes);
  }

private:
  fs::path folder_;
  Files files_;
};

} // namespace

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

void use_disc_file(const DiscSource& disc, const std::string& name, const std::function<void()>& use) {
  try {
    use();
  } catch (const Fail&) {
    throw;
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& fault) {
    throw Fail(name + ": " + disc_image_of(disc.game_id()) + " is damaged (" + fault.what() + ")");
  }
}

std::unique_ptr<DiscSource> open_disc_image(const std::string& path, std::string unreadable) {
  return std::make_unique<PortSource>(path, std::move(unreadable));
}

std::unique_ptr<DiscSource> open_source_folder(const fs::path& folder) {
  return std::make_unique<SourceFolder>(folder);
}

} // namespace cmr
