/* The process's settings for code in C: addresses of values in force, which stay valid, and texts that describe a run.
 */
#pragma once

#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The value of an on/off, whole-number or choice setting; null for an unknown id and for other types. */
const int32_t* EngineSettings_IntSlot(const char* id);

/* The value of a decimal setting; null for an unknown id and for other types. */
const float* EngineSettings_FloatSlot(const char* id);

/* -1 when there is no such setting or choice. */
int EngineSettings_ChoiceIndex(const char* id, const char* choice);

/* 1 when everything that the presets set is in force as on the console. */
int EngineSettings_IsOriginal(void);

/* Write as much as fits, always closed by a zero, and return the whole text's length. The buffer may be null. */
size_t EngineSettings_Summary(char* buffer, size_t size);
size_t EngineSettings_ReplayText(char* buffer, size_t size);

#ifdef __cplusplus
}
#endif
