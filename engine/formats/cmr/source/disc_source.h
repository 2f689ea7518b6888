// Where the converters get their files: from a disc image, or from a folder that stands in for one.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/drive_failed.h"
#include "platform/disc/disc_file.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace cmr {

inline constexpr char kClashMeridianId[] = "RWNE01";
inline constexpr char kZorvId[] = "GQVE01";
inline constexpr char kSourceFolderId[] = "GEN4SRC";

class DiscSource {
public:
  using Files = std::vector<std::pair<std::string, std::uint32_t>>; // path and size

  virtual ~DiscSource() = default;

  virtual std::string game_id() const = 0;
  virtual Files files() const = 0;
  // Throws when the file can't be read.
  virtual base::Bytes read(const std::string& name) const = 0;
  // Makes this the disc that the disc layer has open, for code that asks the layer itself.
  virtual void activate() const {}
  // Gives the main program: nothing from a source that is no disc, no bytes from a disc without one.
  virtual std::optional<base::Bytes> dol() const { return std::nullopt; }

  // Gives 40 lower-case digits, or no text when there is no main program.
  std::string main_dol_sha1() const;
  // The paths of `files`, ascending by byte value.
  std::vector<std::string> sorted_names() const;
};

// A source whose content makes no sense.
struct DamagedSource : Fail {
  using Fail::Fail;
};

// Calls `use`. When that comes upon something that can't be, throws `DamagedSource`: "... is damaged (...)". What isn't
// the source's fault, or was told of already, is thrown on.
void blame_for_damage(const std::string& suspect, const std::function<void()>& use);
// Does the same for a `use` that takes the disc's file `name` apart: the disc and the file are named.
void use_disc_file(const DiscSource& disc, const std::string& name, const std::function<void()>& use);
// Reads the disc's file first, then does the same.
void read_disc_file(const DiscSource& disc, const std::string& name, const std::function<void(base::ByteView)>& use);

// Says what sentences call the disc.
std::string disc_image_of(const DiscSource& disc);

// Makes the failure that ends a run whose disc has a file that can't be read.
DriveFailed drive_failure(const DiscSource& disc, const port_disc::ReadFailed& failure);

// Any number of images may be open and any thread may read them: they take turns at the process's one disc, whose lease
// the program holds. Throws `Fail` for what is no disc image. When the disc lacks a file, `read` says `no_file` and the
// file's name, or by default that this image lacks it.
std::unique_ptr<DiscSource> open_disc_image(const std::string& path, std::string no_file = "");

// Gives the files at any depth of the folder. `read` takes no name that leads out of it.
std::unique_ptr<DiscSource> open_source_folder(const std::filesystem::path& folder);

} // namespace cmr
