#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Line drawings of 24 by 24 in the current colour, which documents name by their id. Main thread, but after the
// first call any.
namespace game::LucideIcons {

constexpr std::string_view Open =
    R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" )"
    R"(stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">)";

std::optional<std::string> Svg(std::string_view id);
bool Has(std::string_view id);
std::vector<std::string> Ids();

}  // namespace game::LucideIcons
