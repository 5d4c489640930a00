// From the first frame to the first mode.
#include "engine/core/log.h"
#include "game/OnlineServices/Parse/parse_util.h"
#include "game/data/store/database.h"
#include "game/data/store/settings.h"
#include "game/data/store/trucks.h"
#include "game/framework/localization/language.h"
#include "game/levels/career/game_mode_freestyle.h"
#include "game/qa/core/snagwire.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/playtime_tracker.h"
#include "game/shell/quality.h"
#include "game/shell/services/firebase_analytics.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

std::shared_ptr<GameModeBase> FirstMode() {
    // Until there is a main menu where a new player buys his first truck, he gets one, and drives at once.
    constexpr int kFirstTruck = 7;
    if (!Database::Truck(Database::profile->truck)) Database::profile->truck = kFirstTruck;
    return std::make_shared<GameModeFreestyle>(1, false, true, false);
}

void SyncAnalyticsUserId() {
    const auto user = ParseUser::CurrentUser;
    if (!user || user->ObjectId.empty()) return;
    FirebaseAnalyticsUtility::SetUserId(user->ObjectId);
    Snagwire::SetUserId(user->ObjectId);
    Snagwire::SetContext("user_id", user->ObjectId);
    if (user->Username.empty()) return;
    Snagwire::SetContext("user_name", user->Username);
    Snagwire::SetAccount("parse", user->Username, user->Email);
}

void ApplySavedLanguage() {
    const auto saved = Database::GetSystemProperty(Database::SystemPropertyEnum::Language);
    if (!saved) return;
    const LanguageInfo* const language = Language::FindSupportedLanguage(saved->valString);
    Language::SetLanguage(language ? language->Language : LanguageId::English);
}

}  // namespace

Task<> GameModeMachine::StartGame() {
    co_await Database::OpenAsync();
    PlaytimeTracker::Initialize();
    co_await StartServices();
    if (IsDestroyed()) co_return;

    ApplySavedLanguage();
    Quality::Apply();
    SoundManager::Prewarm();

    started = true;
    homeMode = &FirstMode;
    SetMode(homeMode());
    Loaded = true;
}

// The game can be played without them.
Task<> GameModeMachine::StartServices() {
    try {
        loggedIn = ParseAccountAPI::OnLogin.Add(&SyncAnalyticsUserId);
        SyncAnalyticsUserId();
        co_await ParseUtil::InitializeParse();
    } catch (...) {
        Log::Exception(std::current_exception());
    }
}

}  // namespace game
