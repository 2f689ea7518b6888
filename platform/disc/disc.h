// The game disc: one open disc image per process, read by path. Callable from C.
//
// The open disc is shared by all threads and has no lock of its own: whoever opens it holds the lease of
// platform/disc/disc_lease.h from before `PortDisc_Open` until after the last read. `PortDisc_Probe` and
// `PortDisc_HashSha1` use nothing shared and run on any thread.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// Makes the image the process's disc, after closing the disc that was open before. False, with a sentence in `error`,
// when the image can't be read; no disc is open then. `error` may be null.
bool PortDisc_Open(const char* path, char* error, size_t error_size);
void PortDisc_Close(void);

// The disc's id of six characters, or an empty text when no disc is open.
const char* PortDisc_GameId(void);

// The disc's main program. It belongs to the disc and lasts until the next open or close; null when no disc is open.
// The pointer `size` may be null, here and below.
const uint8_t* PortDisc_Dol(size_t* size);

// Shows `callback` every file in the order of the disc's file table, with its path as the disc spells it.
void PortDisc_ListFiles(void (*callback)(const char* path, uint32_t size, void* user), void* user);

// Finds where the file's content lies on the disc, by the disc's file table. Letter case and leading slashes don't
// matter. Answers from the last disc that was opened, also after closing it.
bool PortDisc_FileDiscOffset(const char* path, uint32_t* offset);

// Reads a whole file as it is on the disc; free it with `PortDisc_Free`. Null when it is no file of the disc or can't
// be read. Letter case doesn't matter. An empty file gives a buffer, too.
void* PortDisc_ReadOriginalFile(const char* path, size_t* size);

void PortDisc_Free(const void* buffer);

enum {
  kPortDiscUnreadable = 0, // not a disc image
  kPortDiscOther = 1,      // a disc image, but of no GameCube or Wii disc
  kPortDiscWii = 2,
  kPortDiscGameCube = 3,
};

typedef struct PortDiscProbeInfo {
  int kind; // one of the kinds above
  char game_id[7];
  char title[65];
  uint8_t disc_number;
  uint8_t version;
  const char* format; // the container's name, "unknown" when there is none
  uint64_t size;      // the size of the disc, not of the image file
  uint8_t lossless;   // 1 when the image holds the complete disc
} PortDiscProbeInfo;

// Identifies an image without opening it as the process's disc, and returns its kind. For an unreadable one `error`
// says why. `info` and `error` may be null.
int PortDisc_Probe(const char* path, PortDiscProbeInfo* info, char* error, size_t error_size);

enum {
  kPortDiscHashDone = 0,
  kPortDiscHashCancelled = 1,
  kPortDiscHashFailed = 2,
};

// Writes the SHA-1 of the whole disc to `hex`, as 40 lower-case digits and a NUL. `hex` stays empty unless the result
// is `kPortDiscHashDone`. `progress`, which may be null, is called on this thread every 16 MiB; it cancels by returning
// false.
int PortDisc_HashSha1(const char* path, bool (*progress)(uint64_t done, uint64_t total, void* user), void* user,
                      char* hex);

// Names the file with the common key that ordinary Wii images are encrypted with. The player supplies it as
// "wii_common_key.bin" in the data folder; without it such an image doesn't open. Other images need no key.
void PortDisc_SetWiiKeyFile(const char* path);

#ifdef __cplusplus
}
#endif
