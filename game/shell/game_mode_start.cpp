// Starts the game: all that happens from the first frame to the first mode.
#include "engine/app/options.h"
#include "engine/core/log.h"
#include "game/data/store/database.h"
#include "game/data/store/settings.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/qa/snagwire.h"
#include "game/online/backend/account.h"
#include "game/online/backend/connection.h"
#include "game/online/backend/home_server.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/go_to.h"
#include "game/shell/playtime_tracker.h"
#include "game/shell/quality.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

const OwnOption with{"--with"};

void SyncAnalyticsUserId() {
    const auto user = ParseAccountAPI::User();
    if (!user || user->Id().empty()) return;
    FirebaseAnalyticsUtility::SetUserId(user->Id());
    Snagwire::SetUserId(user->Id());
    Snagwire::SetContext("user_id", user->Id());
    if (user->Name().empty()) return;
    Snagwire::SetContext("user_name", user->Name());
    Snagwire::SetAccount("parse", user->Name(), user->Email());
}

void ApplySavedLanguage() {
    const auto saved = Database::GetSystemProperty(Database::SystemPropertyEnum::Language);
    if (!saved || saved->valString.empty()) return;  // at the first start the machine's language stays
    const LanguageInfo* const language = Language::FindSupportedLanguage(saved->valString);
    Language::SetLanguage(language ? language->language : LanguageId::English);
}

}  // namespace

Task<> GameModeMachine::StartGame() {
    co_await Database::OpenAsync();
    PlaytimeTracker::Initialize();
    co_await StartServices();
    if (IsDestroyed()) co_return;

    ApplySavedLanguage();
    Quality::RestoreFullScreen();
    Quality::Apply();
    SoundManager::Prewarm();

    started_ = true;
    homeMode = GoTo::MainMenu.make;
    SetMode(homeMode());
    loaded = true;
}

// Failures are only logged, since the game can be played without these services.
Task<> GameModeMachine::StartServices() {
    try {
        loggedIn_ = ParseAccountAPI::OnLogin.Add(&SyncAnalyticsUserId);
        co_await HomeServer::Find(with.Given());
        co_await ParseUtil::InitializeParse();
        SyncAnalyticsUserId();
    } catch (...) {
        Log::Exception(std::current_exception());
    }
}

}  // namespace game
