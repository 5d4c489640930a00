#include "game/screens/popups/game_popups.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/disable_legacy_ui.h"
#include "game/framework/ui/screens/new_content_popup.h"
#include "game/screens/designer/browsing/livery_select_truck_menu.h"
#include "game/screens/popups/league_podiums.h"
#include "game/screens/social/app_review.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game::GamePopups {
namespace {

constexpr const char* kTotalPlaytime = "APP_REVIEW_FIRST_10_MINUTES_TOTAL_PLAYTIME";
constexpr const char* kToldOf = "CHANGESET";  // the release whose news the player has seen
constexpr float kSpacing = 300;               // seconds of racing between two popups

struct Session {
    float lastPopupShownAtGameplayTime = 0;
    double unsavedSince = 0;  // real seconds since which the time played has not been added to the stored total
    bool hasInitialized = false;
    Subscription quitting, focus;
} session;

const StartupHook forget{Startup::Earliest, [] { session = {}; }};

// ---- The time played

float TotalPlaytime() { return Preferences::Float(kTotalPlaytime) + float(Time::Real() - session.unsavedSince); }

void SavePlaytime() {
    const double added = Time::Real() - session.unsavedSince;
    if (added <= 0) return;
    const float total = TotalPlaytime();
    Preferences::Set(kTotalPlaytime, total);
    Preferences::Save();
    session.unsavedSince += added;
    Log::Info(fmt::format("[POPUP_TIMING] Saved playtime. New time: {0}s, Total: {1}s", float(added), total));
}

void OnApplicationFocusChanged(bool focused) {
    if (focused) session.unsavedSince = Time::Real();
    else SavePlaytime();
}

void Initialize() {
    if (std::exchange(session.hasInitialized, true)) return;
    session.unsavedSince = Time::Real();
    session.quitting = Lifecycle::Quitting.Add(&SavePlaytime);
    session.focus = Lifecycle::Focused.Add(&OnApplicationFocusChanged);
}

// ---- The popups. Each tells whether it was shown.

bool AskForReviewOnce(const char* askedKey, const std::string& logLine) {
    if (Preferences::Int(askedKey) != 0) return false;
    Log::Info(logLine);
    Preferences::Set(askedKey, 1);
    Preferences::Save();
    return AppReview::StartReview();
}

bool ShowReviewAfterTenMinutes() {
    const float total = TotalPlaytime();
    return total >= 600 &&
           AskForReviewOnce(
               "APP_REVIEW_FIRST_10_MINUTES_HAS_CLAIMED",
               fmt::format("[POPUP_TIMING] Showing App Review (10 minutes) popup. Total playtime: {0}s", total));
}

bool ShowReviewAfterWins() {
    return Preferences::Int("TOP_3_WINS") != 0 &&
           AskForReviewOnce("APP_REVIEW_SHOWN", "[POPUP_TIMING] Showing App Review (3 wins) popup");
}

void MarkTrucksAnnounced() {
    int latest = 0;
    for (const TruckAsset* truck : Database::GetTrucks())
        if (!truck->isLivery) latest = std::max(latest, truck->oid);
    Preferences::Set("LATEST_TRUCK_SHOWN", latest);
    Preferences::Save();
}

bool ShowNewTrucks(const Showroom& showroom) {
    constexpr int kFirstAnnounced = 96;
    const Version seen(Database::profile->latestTruckSeenVersion);
    const auto isNews = [&](const TruckAsset* truck) { return truck->IsNew(seen) && !truck->isLivery; };
    if (std::ranges::none_of(Database::UnseenTrucks(kFirstAnnounced), isNews)) return false;
    Log::Info("[POPUP_TIMING] Showing New Trucks popup");
    MarkTrucksAnnounced();
    showroom.showNewestTrucks();
    DialogUtil::ShowInfoDialog({"New trucks have been added!"});
    return true;
}

bool ShowWhatsNew(const Showroom& showroom) {
    constexpr const char* kPages = "UI/ui_popup_truck_designer";
    const int revision = Version::Application().revision;
    if (Preferences::Int(kToldOf, -1) == revision) return false;
    if (!LiverySelectTruckMenu::CanPaint()) return false;  // all news is about painted trucks, so it waits for a server
    Log::Info("[POPUP_TIMING] Showing What's New popup");
    const auto token = std::make_shared<TokenBucket::Token>(DisableLegacyUI::DisableUI());
    NewContentMultiPageVideoPreviewPopupUI::Create(kPages, showroom.paintTrucks, [token] { token->Dispose(); });
    Preferences::Set(kToldOf, revision);
    return true;
}

}  // namespace

void MarkAllSeen() {
    Preferences::Set(kToldOf, Version::Application().revision);
    MarkTrucksAnnounced();
}

void NotePopupShown() { session.lastPopupShownAtGameplayTime = GameModeMachine::GameplaySessionTime(); }

Task<> Show(Showroom showroom) {
    Initialize();
    const float raced = GameModeMachine::GameplaySessionTime();
    if (raced > 0 && raced - session.lastPopupShownAtGameplayTime < kSpacing) co_return;
    co_await Frames(5);
    bool shown = co_await ShowCompletedLeaguePopups();
    if (!shown && showroom.isShown() && Preferences::Has("FIRST_LOAD_COMPLETE"))
        shown = ShowReviewAfterTenMinutes() || ShowReviewAfterWins() || ShowNewTrucks(showroom) || ShowWhatsNew(showroom);
    if (shown) session.lastPopupShownAtGameplayTime = raced;
}

}  // namespace game::GamePopups
