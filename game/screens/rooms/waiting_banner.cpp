#include "game/screens/rooms/waiting_banner.h"

#include <algorithm>
#include <limits>
#include <map>

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/online/backend/account.h"
#include "game/screens/menus/main_menu.h"
#include "game/screens/rooms/multiplayer_main_menu.h"
#include "game/shell/go_to.h"

using namespace engine;

namespace game {

using Banner = MatchmakingWaitingBanner;

// Seconds.
static constexpr double kSettle = 5, kPoll = 20, kPollShown = 3, kAutoHide = 10, kQuiet = 300;
static constexpr int kFreshMs = 10'000;

static bool IsOnPlay() {
    const MainMenu* const menu = MainMenu::Instance();
    return menu && menu->CurrentPage() == MainMenu::Page::Play;
}

bool Banner::WireUI(doc::Element& root) {
    if (!root.Find("waiting-banner")) return false;
    LocalizeTree(root);
    WireClick(root.Find<doc::Button>("waiting-banner-body"), [this] { JoinWaitingPlayers(); });
    WireClick(root.Find<doc::Button>("waiting-banner-close"), [this] { Dismiss(); });
    nextPollAt_ = std::max(nextPollAt_, Time::Real() + kSettle);
    SetShown(false);
    return true;
}

void Banner::OnUpdate() {
    if (!IsWired()) return;
    const double now = Time::Real();
    const bool onPlay = IsOnPlay();
    if (shown_ && (!onPlay || now >= hideAt_)) SetShown(false);
    if (now < nextPollAt_ || !onPlay || !ParseAccountAPI::User()) return;
    nextPollAt_ = now + (shown_ ? kPollShown : kPoll);
    StartRoutine(Poll());
}

Task<> Banner::Poll() {
    const auto listed = co_await SessionDirectory::ListAsync("", Life());
    if (!IsWired() || !listed.Success()) co_return;
    std::vector<SessionDirectory::Listing> waiting = listed.Value().sessions;
    std::erase_if(waiting, [](const auto& one) { return one.kind != "matchmaking" || one.region.empty(); });
    std::erase_if(announced_, [&](const std::string& key) {
        return std::ranges::count(waiting, key, &SessionDirectory::Listing::sessionKey) == 0;
    });
    std::erase_if(waiting, [](const auto& one) { return one.ageMs > kFreshMs; });
    if (const int limit = RegionPingService::MaxPingMs(); limit > 0 && !waiting.empty()) {
        RegionPingService::EnsureStarted();
        if (!RegionPingService::IsReady()) co_return;  // pings aren't known yet, so the next poll tries again
        std::erase_if(waiting, [&](const auto& one) { return !RegionPingService::IsWithinLimit(one.region, limit); });
    }
    Evaluate(std::move(waiting));
}

void Banner::Evaluate(std::vector<SessionDirectory::Listing> waiting) {
    if (waiting.empty()) return SetShown(false);
    const double now = Time::Real();
    const bool isNews = std::ranges::any_of(waiting, [](const auto& one) { return !announced_.contains(one.sessionKey); });
    if (!shown_ && (!isNews || now < quietUntil_ || !IsOnPlay())) return;

    int players = 0;
    std::map<std::string, int> byRegion;
    for (const auto& one : waiting)
        players += one.players, byRegion[one.region] += one.players, announced_.insert(one.sessionKey);
    const auto rank = [](const auto& region) {  // the most players first, then the best connection
        return std::pair(-region.second,
                         RegionPingService::TryGetPing(region.first).value_or(std::numeric_limits<int>::max()));
    };
    targetRegion_ = std::ranges::min_element(byRegion, {}, rank)->first;
    WriteText(
        *Root(), "waiting-banner-message",
        Language::GetTranslation(
            players == 1
                ? LanguageKey("menu_multiplayer_waiting_banner_one", "1 PLAYER LOOKING FOR A MATCH")
                : LanguageKey("menu_multiplayer_waiting_banner_many", "{0} PLAYERS LOOKING FOR A MATCH").With(players)));
    if (isNews) hideAt_ = now + kAutoHide;
    if (!shown_) nextPollAt_ = now + kPollShown, SetShown(true);
}

void Banner::SetShown(bool shown) {
    shown_ = shown;
    Root()->Find("waiting-banner")->Class("waiting-banner--shown", shown);
}

void Banner::Dismiss() {
    quietUntil_ = Time::Real() + kQuiet;
    SetShown(false);
}

void Banner::JoinWaitingPlayers() {
    if (!shown_) return;
    SetShown(false);
    FusionLauncher::menuBegins = FusionLauncher::MenuBegins::WithRandomMatch;
    MultiplayerMainMenu::quickMatchRegion = targetRegion_;
    GoTo::Multiplayer();
}

void Banner::Describe(Type<Banner>& t) { t.Name("MatchmakingWaitingBanner").Base<UXMLController>(); }

}  // namespace game
