// The folder in which the Gen 5-7 pack grows over one run or several, with their log and the record of finished steps.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/n3ds/full/stamps.h"
#include "engine/formats/n3ds/run/options.h"

#include <filesystem>
#include <fstream>
#include <mutex>
#include <string>
#include <string_view>

namespace n3ds {

class WorkFolder {
public:
  // Makes the folder. Of one that was for another dump, converter or subset, or for other lists, only the log stays.
  // Once a model has failed, all steps run again with another copy of the dump or the disc.
  WorkFolder(std::filesystem::path folder, const Inputs& inputs, const FullArgs& args);

  const std::filesystem::path& path() const { return path_; }
  // The first pack has no forms yet; all later steps work on `pack`, which has them.
  std::filesystem::path first_pack() const { return path_ / "pack"; }
  std::filesystem::path pack() const { return path_ / "pack_forms"; }
  std::filesystem::path models() const { return path_ / "models"; }
  std::filesystem::path faces() const { return path_ / "faces"; }
  std::filesystem::path entries() const { return path_ / "entries"; }
  std::filesystem::path pictures() const { return path_ / "pictures"; }

  bool is_done(std::string_view step) const;
  void mark_done(std::string_view step);
  // Call this when a model has failed, which may go well with another copy of the dump or the disc.
  void keep_for(const Inputs& inputs);
  // Makes all steps run again. They find their models and drawings still there.
  void forget_steps();

  // Any thread may call this.
  void log_line(const std::string& line);

private:
  void start_anew(cmr::Json record);
  void write_record() const;

  std::filesystem::path path_;
  cmr::Json record_;
  std::mutex log_mutex_;
  std::ofstream log_;
};

} // namespace n3ds
