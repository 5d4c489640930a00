#pragma once

#include <string_view>

namespace game {
class GameModeBase;
}

// What happens in the game, for those who balance it. No service gets it: these are lines in the log.
namespace game::FirebaseAnalyticsUtility {

void SetUserId(std::string_view userId);
void LogCurrentScreen(std::string_view screenName, const GameModeBase* mode = nullptr);  // none: the one that runs
void LogEarnVirtualCurrency(int cashEarned, std::string_view source);
void LogSpendVirtualCurrency(int cashSpent, std::string_view itemID, std::string_view itemCategory,
                             std::string_view itemName);

}  // namespace game::FirebaseAnalyticsUtility
