// The functions and variables that the start of the console's OS layer needs of that layer. The layer stands above this
// folder and defines them.
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// Starts the layer. Further calls do nothing.
void OSInit(void);

// Set the bounds of the memory that the layer hands out.
void OSSetArenaLo(void* start);
void OSSetArenaHi(void* end);

// The console's main memory as the layer sees it.
extern uint8_t* MEM1Start;
extern uint8_t* MEM1End;
extern uint8_t* OSBaseAddress;

#ifdef __cplusplus
}
#endif
