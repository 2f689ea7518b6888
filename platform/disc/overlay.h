// Loose files that stand in for files of the disc, or add to them, without changing the image.
//
// The overlay is one for the whole process and has no lock: install it while nothing reads through it.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct PortDiscOverlayFile {
  const char* path; // the path on the disc; letter case, the kind of slash and doubled slashes don't matter
  const char* file; // the file that holds the content, or null for the bytes below
  const void* data; // the content, which is copied; beside a file, it replaces only the file's first bytes
  uint64_t size;
} PortDiscOverlayFile;

// Replaces the whole overlay; `count` 0 removes it. False, with the overlay as it was, when an item has no path or no
// content, is 4 GiB or longer, isn't a regular file, or stands for the same path as another.
bool PortDisc_SetOverlay(const PortDiscOverlayFile* files, size_t count);
size_t PortDisc_OverlayCount(void);

// Reads a whole file from the overlay or else from the disc; free it with `PortDisc_Free`. Null when neither can give
// it. `size` may be null.
const void* PortDisc_ReadFile(const char* path, size_t* size);

#ifdef __cplusplus
}

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace port_disc {

struct OverlayEntry {
  std::string path; // has plain slashes, none in front, and the caller's letter case
  std::string file;
  std::vector<std::uint8_t> bytes; // beside a file, they replace its first ones
  bool in_memory = false;
  std::uint64_t size = 0; // the size when the overlay was installed
};

// A key that is equal for all spellings of one path on the disc.
std::string PathKey(std::string_view path);

const std::vector<std::unique_ptr<OverlayEntry>>& Overlay();
const OverlayEntry* FindOverlay(std::string_view path);

// Reads an overlay entry like a file. The entry has to outlive the reader.
class OverlayReader {
public:
  explicit OverlayReader(const OverlayEntry& entry);

  // Returns the number of bytes read, 0 at the end, or -1 when the file behind the entry can't be read or has become
  // shorter.
  long Read(std::uint8_t* out, std::size_t n);

  // Moves the position, counted from the start (`whence` 0), the position (1) or the end (2). Returns the new one,
  // which may lie beyond the end. When it would be negative, returns -1 and moves nothing.
  long long Seek(long long offset, int whence);

private:
  struct Close {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };

  const OverlayEntry& entry_;
  std::unique_ptr<std::FILE, Close> file_;
  std::uint64_t position_ = 0;
  bool ok_ = true;
};

} // namespace port_disc
#endif
