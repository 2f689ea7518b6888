// Whether the player's disc image is the game's disc, whole and unchanged. Callable from C.
#pragma once

#include <stdbool.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum {
  kPortDiscGood = 0,
  kPortDiscNotCompared = 1, // the right disc, but its content wasn't compared with a known copy
  kPortDiscDoubtful = 2,    // the player should read the message before playing
  kPortDiscUnusable = 3,
};

typedef struct PortZORV_DiscVerdict {
  int32_t type;
  char message[2048]; // for the player
  char game_id[7];    // this and the next two are empty for anything but a GameCube disc
  char title[65];
  char format[16];
  bool checked_before;
  bool check_stopped;
  bool derived_game; // Tessiv, which has the same id
} PortZORV_DiscVerdict;

// Sets what translates the texts before they are shown; null for English. Call it before the first disc is judged.
void PortZORV_DiscVerifySetTranslator(const char* (*translate)(const char* text));

// Whether the player can make other languages from the game's other editions. Unless told so, no verdict speaks of it.
void PortZORV_DiscVerifyOffersLanguages(bool offers);

// The first look at an image takes long, for it reads the whole disc. `progress`, which may be null, is called every
// 16 MiB; false stops the check.
void PortZORV_JudgeDisc(const char* path, bool (*progress)(uint64_t done, uint64_t total, void* context), void* context,
                        PortZORV_DiscVerdict* verdict);

// Judges the disc at the game's start: tells the progress on standard error and asks the player in message boxes. False
// when the game must not start.
bool PortZORV_CheckDisc(const char* path);

// Tells the player that a disc is of no use after all.
void PortZORV_DiscUnusable(const char* details);

#ifdef __cplusplus
}
#endif
