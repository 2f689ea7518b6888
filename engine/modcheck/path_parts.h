// Takes apart the paths of a mod's files.
#pragma once

#include <string_view>
#include <vector>

namespace engine::modcheck {

// What stands between the "/"; never without a part.
std::vector<std::string_view> Split(std::string_view path);

// What follows the last dot, unless that begins the name.
std::string_view Extension(std::string_view name);

} // namespace engine::modcheck
