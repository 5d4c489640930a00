#include "game/framework/platform/firebase_analytics.h"

#include <fmt/format.h>

#include "engine/core/log.h"

namespace game {

static void LogEvent(std::string_view event, std::string_view parameters) {
    engine::Log::Info(fmt::format("[FIREBASE_ANALYTICS] Log event: '{}' ({}))", event, parameters));
}

void FirebaseAnalyticsUtility::SetUserId(std::string_view userId) {
    engine::Log::Info(fmt::format("[FIREBASE_ANALYTICS] Set user id: {}", userId));
}

void FirebaseAnalyticsUtility::LogCurrentScreen(std::string_view screenName) {
    engine::Log::Info(
        fmt::format("[FIREBASE_ANALYTICS] Log event: 'CurrentScreen' (Gamemode: {}, UI: {})", currentMode, screenName));
}

void FirebaseAnalyticsUtility::LogEarnVirtualCurrency(int cashEarned, std::string_view source) {
    LogEvent("EarnVirtualCurrency", fmt::format("Cash earned: {}, Source: {}", cashEarned, source));
}

void FirebaseAnalyticsUtility::LogSpendVirtualCurrency(int cashSpent, std::string_view itemID, std::string_view itemCategory,
                                                       std::string_view itemName) {
    LogEvent("SpendVirtualCurrency", fmt::format("Cash spent: {}, ItemID: {}, ItemCategory: {}, ItemName: {}", cashSpent,
                                                 itemID, itemCategory, itemName));
}

}  // namespace game
