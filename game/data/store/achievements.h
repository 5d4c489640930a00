#pragma once

#include <string_view>

namespace game::Database {

void ReportAchievement(std::string_view key);  // reached: the games service hears it once

}  // namespace game::Database
