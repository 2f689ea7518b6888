// Copies everything that the process writes to its standard output and error into a log file of the data folder, while
// it still reaches the terminal.
#pragma once

#include <cstdint>

extern "C" {

// Makes "LABEL_TIME_pPID.log" in the data folder's "logs", and removes the label's oldest logs so that `keep` are left
// with the new one. Once started, further calls do nothing and return true. False when the file can't be made. `folder`
// is the data folder's name, as for `PortUser_Folder`.
bool PortLog_Start(const char* folder, const char* label, unsigned keep);

// Waits, for a second at most, until what was written so far is in the file. Signal handlers may call it.
void PortLog_Flush();

// The log file's path, or "" before the start. The text lives as long as the process.
const char* PortLog_Path();

// Writes the last `bytes` of the log, from the start of a line on, into another file.
bool PortLog_CopyTail(const wchar_t* destination, std::uint64_t bytes);

// The descriptors that standard output and error had before the tee took them; 1 and 2 while there is no tee. Give
// these to a child that may outlive this process as its own 1 and 2 (`dup2`): the tee's pipes break when this process
// ends. They are closed on exec.
int PortLog_OriginalOutput();
int PortLog_OriginalError();
}
