/* The memory card in use, for code in C. Every text stays valid to the end of the process. */
#pragma once

#ifdef __cplusplus
extern "C" {
#endif

/* A message for the player when ZORV_SAVE_NAME names no save; else null. */
const char* PortZORV_SaveChoiceProblem(void);

void PortZORV_UseTessivSaves(int on);

/* These two keep their first answer until the choice of saves changes. */
const char* PortZORV_CardRootUtf8(void);
const char* PortZORV_CardSaveName(void);

#ifdef __cplusplus
}
#endif
