// Makes short texts by which a later run knows a model file or a dump again.
#pragma once

#include "base/bytes.h"
#include "engine/formats/n3ds/dump/byte_file.h"

#include <string>

namespace n3ds {

// Gives 40 lower-case hexadecimal digits.
std::string sha1_hex(base::ByteView bytes);

// Gives the dump's size, "-" and 16 digits of a hash of its first and last MiB. Throws when it can't be read.
std::string dump_fingerprint(const std::string& path);
// Gives 16 digits of a hash of the whole file, which tell a damaged copy from a sound one.
std::string contents_fingerprint(const ByteFile& file, int threads);

} // namespace n3ds
