// What the face run keeps in its work folder, and the forms of its numbers and texts.
#pragma once

#include "engine/formats/n3ds/faces/head_view.h"
#include "engine/formats/n3ds/picture/image.h"
#include "engine/formats/n3ds/support/json_value.h"

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

// Both go by species.
using Views = std::map<int, FaceView>;
using Reasons = std::map<int, std::string>;

// Gives the fewest digits that read back as the same number, and never as a whole one.
std::string shortest_d(double number);
// Gives the text with its quotes.
std::string jstr(std::string_view text);
// Lists the numbers with ", " between them.
std::string listed(const std::vector<int>& species);

// Throws `std::runtime_error` for a file that is missing or damaged, and for a picture with nothing in it.
Image8 decode_drawing(const std::filesystem::path& path);
// Gives nothing where `decode_drawing` throws.
std::optional<Image8> read_drawing(const std::filesystem::path& path);

// These two throw `DriveFailed`.
void write_text(const std::filesystem::path& path, std::string_view text, bool crlf);
// Without `why`, the views are the whole file.
void write_views(const std::filesystem::path& path, const Views& views, const Reasons* why, bool crlf);

// These two throw for a view that lacks a number.
FaceView view_of(const JV& record);
Views views_of(const JV& object);

Reasons reasons_of(const JV& object);

} // namespace n3ds
