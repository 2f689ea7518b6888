// Lets SQLite read a file through SDL's streams, which reach the program's own files wherever they are packed.
#pragma once

namespace duvire::sqlite {

// The name of the read-only file system, which the first call registers; null when that failed.
const char* stream_vfs();

} // namespace duvire::sqlite
