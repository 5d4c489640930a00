#pragma once

#include <string_view>

namespace game::Database {

// Reports that this achievement was reached. The games service hears of each only once
void ReportAchievement(std::string_view key);

}  // namespace game::Database
