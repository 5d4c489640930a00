#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/net/parse/data.h"

// Values and switches that the backend may change without a new build. Whoever reads one says what holds without it. They
// are fetched anew when the player signs in or out.
namespace game::GameConfig {

// Fetches them, unless they are less than an hour old. False: the backend refused. Not to reach it is no failure.
engine::Task<bool> Initialize();

int GetInt(const std::string& key, int defaultValue);
std::string GetString(const std::string& key, std::string_view defaultValue);
bool IsFeatureEnabled(const std::string& key, bool fallback);
bool FeaturesLoaded();
const std::vector<engine::Parse::Data>& MerchItems();  // the items as they were received

inline constinit engine::Event<> OnFeaturesChanged;

}  // namespace game::GameConfig
