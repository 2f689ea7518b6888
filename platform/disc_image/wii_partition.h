// Reads the data partition of a Wii disc.
#pragma once

#include "platform/disc_image/disc_image.h"

namespace disc_image {

// Opens the partition's data, decrypted and without hashes. Null after a failure.
std::shared_ptr<const Source> OpenWiiData(const Disc& disc, const std::filesystem::path& key_file);

} // namespace disc_image
