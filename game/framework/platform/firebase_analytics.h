#pragma once

#include <string>
#include <string_view>

// Events for people who balance the game. They are only written to the log, and sent to no service.
namespace game::FirebaseAnalyticsUtility {

void SetUserId(std::string_view userId);
inline std::string currentMode = "None";  // "GameModeGarage"; the game keeps it up to date

void LogCurrentScreen(std::string_view screenName);
void LogEarnVirtualCurrency(int cashEarned, std::string_view source);
void LogSpendVirtualCurrency(int cashSpent, std::string_view itemID, std::string_view itemCategory,
                             std::string_view itemName);

}  // namespace game::FirebaseAnalyticsUtility
