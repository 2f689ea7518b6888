// Takes apart the paths of a mod's files.
#pragma once

#include <string_view>
#include <vector>

namespace engine::modcheck {

// Gives what stands between the "/"; always at least one part.
std::vector<std::string_view> Split(std::string_view path);

// Gives what follows the last dot, unless that dot begins the name.
std::string_view Extension(std::string_view name);

} // namespace engine::modcheck
