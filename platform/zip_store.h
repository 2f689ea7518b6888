// Writes ZIP archives of files in memory.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace port_zip {

struct File {
  std::string name; // the name in the archive, in UTF-8; "/" separates folders
  std::string data;
  std::uint16_t dos_time = 0;
  std::uint16_t dos_date = 0;
};

// Writes the archive. False, with the old file of that name still in place, when it can't be written whole, or would
// pass 4 GiB or hold more than 65,535 files.
bool Store(const std::filesystem::path& zip, const std::vector<File>& files);

// Tells when the file was last changed, in local time. Gives the present time when that can't be told, as for an empty
// path.
void Time(const std::filesystem::path& file, std::uint16_t* time, std::uint16_t* date);

// Turns a picture into a JPEG. There is no encoder on this system: `out` is emptied and the caller keeps its picture.
bool AsJpeg(const std::string& picture, int quality, std::string& out);

} // namespace port_zip

// Stores the files that lie directly in `folder`, without its subfolders.
extern "C" bool PortZip_StoreFolder(const wchar_t* folder, const wchar_t* zip);
