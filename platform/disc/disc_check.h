// Remembers the digests of disc images in a cache file, because they take long to compute. A digest counts for as long
// as its image stays as it is. Callable from C.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
#include <string>

extern "C" {
#endif

// The size and time of a file, by which a change shows.
typedef struct DiscCheckStamp {
  uint64_t size;
  int64_t time; // the last change, in nanoseconds since 1970
} DiscCheckStamp;

enum {
  kDiscCheckRead = 0,
  kDiscCheckRemembered = 1,
  kDiscCheckNoFile = 2,
  kDiscCheckStopped = 3,
  kDiscCheckFailed = 4, // the disc couldn't be read to its end
};

// Writes the SHA-1 of the whole disc to `digest`, as 40 digits and a NUL. `digest` stays empty unless the result is one
// of the first two. `cache` may be null. `progress`, which may be null too, is that of `PortDisc_HashSha1`.
int DiscCheck_Sha1(const char* path, const char* cache, bool (*progress)(uint64_t done, uint64_t total, void* user),
                   void* user, char* digest);

// Takes the stamp of a file. False unless the path names a regular file. `full_path` and `stamp` may be null; a path
// that is too long is cut.
bool DiscCheck_Stamp(const char* path, char* full_path, size_t full_path_size, DiscCheckStamp* stamp);

// Both take the full path. The digest is 41 characters long, with its NUL.
bool DiscCheck_Recall(const char* cache, const char* full_path, const DiscCheckStamp* stamp, char* digest);
bool DiscCheck_Remember(const char* cache, const char* full_path, const DiscCheckStamp* stamp, const char* digest);

#ifdef __cplusplus
}

bool operator==(const DiscCheckStamp& a, const DiscCheckStamp& b);

namespace port_disc {

// A stamp that changes when the file does. All missing files have the same.
DiscCheckStamp StampOf(const std::string& disc);

} // namespace port_disc
#endif
