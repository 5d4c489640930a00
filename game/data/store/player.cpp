#include "game/data/store/player.h"

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/data/store/database.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;

namespace game::Database {

void SaveProfile() {
    if (!profile) return;
    try {
        StoreObject(*profile);
    } catch (const std::exception& e) {
        Log::Error(std::string("[Database] Failed to save the profile: ") + e.what());
    }
}

void Save() {
    SaveProfile();
    CloudSaveController::AutoSaveToCloud();
}

void EarnCash(int value, std::string_view source) {
    profile->AddCash(value);
    Save();
    CloudSaveController::RequestPurchaseSave();  // the player may close the game at the results
    FirebaseAnalyticsUtility::LogEarnVirtualCurrency(value, source);
    Snagwire::LogResource("source", "cash", value, "", source);
}

void SpendCash(int value, std::string_view itemID, std::string_view itemCategory, std::string_view itemName) {
    profile->AddCash(-value);
    Save();
    CloudSaveController::RequestPurchaseSave();
    FirebaseAnalyticsUtility::LogSpendVirtualCurrency(value, itemID, itemCategory, itemName);
}

bool ConfirmDatabase() {
    try {
        if (RecordStore* store = ObjectDb()) return store->Check(), true;
    } catch (const std::exception& e) {
        Log::Error(std::string("[Database] ") + e.what());
    }
    DialogUtil::ShowInfoDialog(
        {"Something went wrong, please restart the app", "Something went wrong, please restart the app"}, &Application::Quit,
        [](InfoDialogBuilder& popup) { popup.WithDismissKey({"menu_quit", "Quit"}); });
    return false;
}

}  // namespace game::Database
