/* The log for code in C. Levels are 0 (trace) to 5 (fatal, which ends the process); others count as 2 (info). A null
   module is "app". */
#ifndef VANTOR_LOG_C_H
#define VANTOR_LOG_C_H

#include <stdarg.h>

#ifdef __cplusplus
extern "C" {
#endif

void vantor_log_write(int level, const char* module, const char* message);
void vantor_log_vprintf(int level, const char* module, const char* format, va_list arguments)
    __attribute__((format(printf, 3, 0)));
void vantor_log_printf(int level, const char* module, const char* format, ...) __attribute__((format(printf, 3, 4)));

#ifdef __cplusplus
}
#endif

#endif
