#include "game/screens/rooms/multiplayer_main_menu.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/focus.h"
#include "game/framework/util/engine_id.h"
#include "game/framework/util/profanity_filter.h"
#include "game/multiplayer/finding/matchmaking_coordinator.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/finding/session_directory.h"
#include "game/multiplayer/finding/session_list_tracker.h"
#include "game/multiplayer/rooms/gamemodes.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/online/backend/account.h"
#include "game/online/backend/connection.h"
#include "game/screens/rooms/match_choices.h"
#include "game/screens/worlds/worlds_menu.h"
#include "game/shell/button_sound.h"
#include "game/shell/go_to.h"
#include "game/shell/services/game_config.h"

using namespace engine;

namespace game {
namespace {

constexpr std::string_view kMode = "freestyle";
const LanguageKey kServerIsSilent("mp_relay_silent", "The server doesn't answer: nobody else can join yet");

FusionLauncher& Launcher() { return *FusionUtility::Open().fusionLauncher; }

// These go on after the menu has closed.
Task<> StartRandomMatch() {
    std::string region = std::exchange(MultiplayerMainMenu::quickMatchRegion, "");
    if (region.empty()) region = RegionPingService::HomeRegionKey();
    MultiplayerSpinner::ShowSpinner(
        LanguageKey("mp_finding_match_in_region", "Finding a match in {0}...").With(RegionPingService::Describe(region)));
    co_await Launcher().RandomSession(std::string(kMode), region, FusionGamemodes::Get(kMode).maxPlayers);
    if (FusionLauncher::connectionStatus == FusionConnectionStatus::Failed) MultiplayerSpinner::CloseSpinner();
}

Task<> Host(FusionLauncher::LobbyCreateArgs lobby) {
    MultiplayerSpinner::ShowSpinner({"Hosting match...", "Hosting match..."});
    co_await Launcher().CreateSession(std::move(lobby));
    if (FusionLauncher::connectionStatus == FusionConnectionStatus::Failed) MultiplayerSpinner::CloseSpinner();
}

Task<> HostAgain() {
    MultiplayerSpinner::ShowSpinner({"mp_rehosting_lobby", "Rehosting lobby..."});
    co_await Launcher().RecreateStoredLobby();
    if (FusionLauncher::connectionStatus == FusionConnectionStatus::Failed) MultiplayerSpinner::CloseSpinner();
}

// True: there is no such session, and the player hasn't been told. That only happens with a code.
Task<bool> Join(std::string session, std::string region, std::string code = {}) {
    MultiplayerSpinner::ShowSpinner(
        LanguageKey("mp_joining_lobby_in_region", "Joining lobby in {0}...").With(RegionPingService::Describe(region)));
    const bool isGone = co_await Launcher().JoinSession(std::move(session), std::move(region),
                                                        {.quietGameNotFound = !code.empty(), .joinCode = code});
    if (isGone || FusionLauncher::connectionStatus == FusionConnectionStatus::Failed) MultiplayerSpinner::CloseSpinner();
    co_return isGone;
}

// The directory has the sessions of all relays, but only those of players with an account. The relay at home knows the codes of
// all its own.
Task<> JoinByCode(std::string code) {
    CancelSource givenUp;
    MultiplayerSpinner::ShowCancelableSpinner({"mp_join_code_lookup", "Looking up that join code..."}, [givenUp]() mutable {
        givenUp.Request();
        MultiplayerSpinner::CloseSpinner();
    });
    const auto found = co_await SessionDirectory::FindByJoinCodeAsync(code, givenUp.Token());
    if (givenUp.Token().Requested()) co_return;
    const std::string session = found.Success() ? found.Value().sessionKey : "";
    const std::string region = session.empty() ? RegionPingService::HomeRegionKey() : found.Value().region;
    if (!co_await Join(session, region, code)) co_return;
    if (!found.Success() && ParseUtil::IsInitialized())
        co_return DialogUtil::ShowReportableError({"mp_join_code_lookup_failed", "Couldn't look up that join code"},
                                                  found.Typeless(), "code " + code);
    DialogUtil::ShowInfoDialog({"mp_join_code_not_found", "No session found with that join code"});
}

}  // namespace

bool MultiplayerMainMenu::WireUI(doc::Element& root) {
    if (!root.Find("multiplayer")) return false;
    LocalizeTree(root);
    const auto wire = [&](std::string_view name, std::function<void()> call) {
        WireClick(root.Find<doc::Button>(name), Tapped(std::move(call)));
    };
    wire("randomMatchButton", [this] { RandomMatch(); });
    wire("createLobbyButton", [this] {
        if (CanMeetOthers()) ShowPage("host");
    });
    wire("joinLobbyButton", [this] {
        // The backend does, without a match server
        const bool listsWorlds = ParseUtil::IsInitialized() && !ServerIsSilent();
        if (listsWorlds || CanMeetOthers()) ShowPage("join");
    });
    wire("freeroamWorldsButton", &FreeroamWorldsMenu::Open);
    for (const char* back : {"returnToMainMenuButton", "cancelHost", "cancelJoin"}) wire(back, [this] { Back(); });
    wire("acceptHost", [this] { HostMatch(); });
    wire("joinWithCode", [this] { JoinMatchWithCode(); });
    const auto enter = [&](std::string_view field, void (MultiplayerMainMenu::*goOn)()) {
        WireCallback<doc::KeyDown>(root.Find(field), [this, goOn](doc::KeyDown& event) {
            if (event.key != Key::Enter && event.key != Key::NumpadEnter) return;
            Input::Consume(event.key);
            if (ScreenIsFree()) (this->*goOn)();
        });
    };
    enter("joinCode", &MultiplayerMainMenu::JoinMatchWithCode);
    enter("lobbyName", &MultiplayerMainMenu::HostMatch);
    FocusFollowsMouse(root);
    return true;
}

void MultiplayerMainMenu::OnWired() {
    RegionPingService::EnsureStarted();
    SessionListTracker::EnsureTracking();
    MatchChoices::Fill(*Root(), {});
    const auto user = ParseAccountAPI::User();
    Root()->Find<doc::TextField>("lobbyName")->SetQuietly(user ? (*user)["username"].Text() : "");
    Root()
        ->Find<doc::Toggle>("mechanicalFailures")
        ->SetQuietly(MechanicalFailures::Enabled(MechanicalFailureScope::Multiplayer));
    ShowPage("ways");
    StartRoutine(PollOnlineCounts());
    using enum FusionLauncher::MenuBegins;
    const auto begins = std::exchange(FusionLauncher::menuBegins, ByPlayer);
    if (begins == WithRandomMatch) RandomMatch();
    if (begins == WithOwnLobby) HostAgain().Forget();
}

void MultiplayerMainMenu::OnUpdate() {
    if (!IsWired()) return;
    doc::Element& root = *Root();
    ShowKeyHints(root);
    ShowSessions();
    const MenuKeys::Step step = keys_.Read();
    if (!ScreenIsFree()) return;
    if (PlayerActions::cancel.IsDown()) return CloseOpenList(root) ? void() : Back();
    if (step.down || !root.OnPanel()->Focused()) StepFocus(root, step.down);
}

void MultiplayerMainMenu::ShowPage(std::string_view page) {
    page_ = page;
    for (const char* one : {"host", "join"}) ShowElement(*Root(), one, page_ == one);
    Root()->Blur();
    ShowElement(*Root(), "ways", page_ == "ways");
    StepFocus(*Root(), 0);
}

void MultiplayerMainMenu::Back() { page_ == "ways" ? GoTo::MainMenu() : ShowPage("ways"); }

// ---- Who plays

bool MultiplayerMainMenu::ServerIsSilent() const { return ParseUtil::IsInitialized() && !serverAnswers_; }

// Looks for a relay. The server may have been started after the game.
Task<> MultiplayerMainMenu::FindRelay() {
    co_await GameConfig::Initialize();
    serverAnswers_ = GameConfig::FeaturesLoaded();
    if (!IsWired() || !RegionPingService::HasRelay()) co_return;
    SessionListTracker::StopTracking();
    SessionListTracker::EnsureTracking();
}

// Shows how many players are online in all regions, as the backend says. While it gives no answer, the last numbers stay.
Task<> MultiplayerMainMenu::PollOnlineCounts() {
    constexpr float kEvery = 30, kWithoutRelay = 3;  // seconds
    const auto show = [this](const char* label, int players) {
        ShowElement(*Root(), label, true);
        WriteText(*Root(), label, Language::GetTranslation(LanguageKey("mp_online_count", "{0} ONLINE").With(players)));
    };
    for (;; co_await GameSeconds(RegionPingService::HasRelay() ? kEvery : kWithoutRelay)) {
        if (!ParseUtil::IsInitialized()) continue;  // its server may come up later
        if (!RegionPingService::HasRelay()) co_await FindRelay();
        if (!IsWired()) co_return;
        const auto counts = co_await SessionDirectory::FetchOnlineCounts(Life());
        if (!IsWired()) co_return;
        if (!counts.Success()) continue;
        show("matchmakingOnline", counts.Value().matchmaking);
        show("lobbyOnline", counts.Value().lobby);
        show("freeroamOnline", counts.Value().freeroam);
        const auto& [matchmaking, lobby, freeroam, menu] = counts.Value();
        online_ = matchmaking + lobby + freeroam + menu;
    }
}

void MultiplayerMainMenu::ShowSessions() {
    if (!RegionPingService::HasRelay())
        WriteText(*Root(), "online",
                  Language::GetTranslation(
                      ServerIsSilent() ? kServerIsSilent
                                       : LanguageKey("mp_no_relay", "No match server is set up: nobody else can join")));
    else if (online_ || SessionListTracker::counts) {
        // A relay only knows its own players, but at once. The backend's number may be older than the list below. Whoever reads it
        // is online themselves.
        const int nearby = SessionListTracker::counts ? SessionListTracker::counts->TotalOnline() : 0;
        WriteText(*Root(), "online",
                  Language::GetTranslation(
                      LanguageKey("mp_online_count", "{0} ONLINE").With(std::max({online_.value_or(0), nearby, 1}))));
    }
    if (page_ != "join") return;
    sessions_.Show(*Root()->Find("sessions"), [](const std::string& session, const std::string& region) {
        if (ScreenIsFree()) Join(session, region).Forget();
    });
    ShowElement(*Root(), "noSessions", Root()->Find("sessions")->Children().empty());
    WriteText(*Root(), "noSessions",
              Language::GetTranslation(
                  sessions_.Failed() && !SessionListTracker::counts
                      ? LanguageKey("mp_find_lobbies_failed", "Failed to connect, cannot find lobbies")
                      : LanguageKey("mp_no_matches", "Nobody hosts a match right now. Host one, and others find it here.")));
}

// ---- Into a session

// Whether other players can be met. If not, this tells the player why, instead of letting them wait.
bool MultiplayerMainMenu::CanMeetOthers() const {
    if (RegionPingService::HasRelay()) return true;
    DialogUtil::ShowInfoDialog(
        ServerIsSilent()
            ? kServerIsSilent
            : LanguageKey("mp_needs_server",
                          "You meet other players through a match server, and the game is not connected to one. Start it "
                          "with the line that a server prints, or ask whoever runs yours for it."));
    return false;
}

void MultiplayerMainMenu::RandomMatch() {
    if (CanMeetOthers()) StartRandomMatch().Forget();
}

void MultiplayerMainMenu::HostMatch() {
    std::string name = Root()->Find<doc::TextField>("lobbyName")->Value();
    const bool isNameless = name.find_first_not_of(' ') == std::string::npos;
    // players with a controller need not type a name
    if (isNameless && Input::Held(Key::PadA)) name = EngineID::PlayerName();
    else if (isNameless) return DialogUtil::ShowInfoDialog({"menu_multiplayer_lobby_placeholder", "Enter lobby name"});
    MechanicalFailures::SetEnabled(MechanicalFailureScope::Multiplayer,
                                   Root()->Find<doc::Toggle>("mechanicalFailures")->Value());
    if (!MatchChoices::HasLevel(*Root())) return;
    const auto choices = MatchChoices::Read(*Root());
    Host({.sessionName = LocalProfanityFilter::CleanProfanities(name),
          .roomCapacity = FusionGamemodes::Get(choices.gamemode).maxPlayers,
          .maxPlayers = choices.maxPlayers,
          .visibility = choices.visibility,
          .gamemodeKey = choices.gamemode,
          .levelName = choices.levelName,
          .levelID = choices.levelId,
          .regionKey = RegionPingService::HomeRegionKey(),
          .runMode = choices.runMode})
        .Forget();
}

void MultiplayerMainMenu::JoinMatchWithCode() {
    const auto field = Root()->Find<doc::TextField>("joinCode");
    std::string code = field->Value();
    std::erase(code, ' ');
    for (char& letter : code)
        if (letter >= 'a' && letter <= 'z') letter = char(letter - 'a' + 'A');
    field->Set("");
    if (code.empty()) return DialogUtil::ShowInfoDialog({"mp_enter_join_code", "Enter Join Code"});
    JoinByCode(std::move(code)).Forget();
}

void MultiplayerMainMenu::Describe(Type<MultiplayerMainMenu>& t) { t.Name("MultiplayerMainMenu").Base<UXMLController>(); }

}  // namespace game
