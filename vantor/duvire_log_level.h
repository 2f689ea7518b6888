/* The graphics layer's log levels and the function it hands its messages to. Plain C, for both sides of that bridge. */
#ifndef VANTOR_DUVIRE_LOG_LEVEL_H
#define VANTOR_DUVIRE_LOG_LEVEL_H

#include <stdint.h>

typedef enum DuvireLogLevel {
  DUVIRE_LOG_DEBUG = 0,
  DUVIRE_LOG_INFO = 1,
  DUVIRE_LOG_WARNING = 2,
  DUVIRE_LOG_ERROR = 3,
  DUVIRE_LOG_FATAL = 4,
  DUVIRE_LOG_LEVEL_IS_32_BITS = 0x7FFFFFFF
} DuvireLogLevel;

/* `message` has `length` bytes and no terminator. */
typedef void (*DuvireLogCallback)(DuvireLogLevel level, const char* module, const char* message, uint32_t length);

#endif
