#include "game/framework/platform/firebase_analytics.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"

namespace game {

static void LogEvent(std::string_view event, std::string_view parameters) {
    engine::Log::Info(fmt::format("[FIREBASE_ANALYTICS] Log event: '{}' ({}))", event, parameters));
}

void FirebaseAnalyticsUtility::SetUserId(std::string_view userId) {
    engine::Log::Info(fmt::format("[FIREBASE_ANALYTICS] Set user id: {}", userId));
}

void FirebaseAnalyticsUtility::LogCurrentScreen(std::string_view screenName, const GameModeBase* mode) {
    if (const GameModeMachine* machine = GameModeMachine::Instance(); machine && !mode) mode = machine->mode.get();
    engine::Log::Info(fmt::format("[FIREBASE_ANALYTICS] Log event: 'CurrentScreen' (Gamemode: {}, UI: {})",
                                  mode ? mode->typeName : "None", screenName));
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
