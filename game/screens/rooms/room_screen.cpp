#include "game/screens/rooms/room_screen.h"

#include <fmt/format.h>

#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/focus.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/framework/util/profanity_filter.h"
#include "game/multiplayer/finding/matchmaking_coordinator.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/screens/rooms/match_choices.h"
#include "game/screens/rooms/moderation_overlay.h"
#include "game/screens/rooms/room_truck.h"
#include "game/shell/button_sound.h"

using namespace engine;

namespace game {

using Room = MultiplayerRoomManager;
using Phase = Room::CountdownPhase;

static MultiplayerMatchmakingManager* Matchmaking() {
    return dynamic_cast<MultiplayerMatchmakingManager*>(Room::current.Get());
}

bool MultiplayerRoomScreen::WireUI(doc::Element& root) {
    if (!root.Find("room")) return false;
    LocalizeTree(root);
    const auto wire = [&](std::string_view name, std::function<void()> call) {
        WireClick(root.Find<doc::Button>(name), Tapped(std::move(call)));
    };
    wire("startMatchButton", [this] { PressStart(); });
    wire("exitButton", [this] { AskLeave(); });
    wire("changeTruckButton", &RoomTruck::Change);
    wire("repairTruckButton", &RoomTruck::AskRepair);
    wire("editMatchButton", [this] { ShowSettings(true); });
    wire("playersButton", &MultiplayerModerationOverlay::Open);
    wire("cancelSettings", [this] { ShowSettings(false); });
    wire("acceptSettings", [this] {
        if (!MatchChoices::HasLevel(*Root())) return;
        auto* const lobby = dynamic_cast<MultiplayerLobbyManager*>(Room::current.Get());
        if (lobby && !lobby->SaveLobbySettingsChanges(MatchChoices::Read(*Root()))) return;
        MechanicalFailures::SetEnabled(MechanicalFailureScope::Multiplayer,
                                       Root()->Find<doc::Toggle>("mechanicalFailures")->Value());
        ShowSettings(false);
    });
    for (const char* named : {"lobbyName", "joinCode", "rules"})
        root.Find<doc::Label>(named)->SetMarkup(false);  // the host's player writes this text
    FocusFollowsMouse(root);
    return true;
}

void MultiplayerRoomScreen::OnUpdate() {
    if (!IsWired() || !Room::current || !Room::current->Network()) return;
    ShowKeyHints(*Root());
    ShowPlayers();
    ShowStart();
    OthersTrucks::ShowLoading(*Root()->Find("loadingTrucks"));
    const MenuKeys::Step step = keys_.Read();
    if (!ScreenIsFree()) return;
    others_.ReadTaps();
    if (PlayerActions::cancel.IsDown()) return GoBack();
    if (step.down) StepFocus(*Root(), step.down), marked_.reset();
    MarkFirstButton();
}

// Marks the first button that can be pressed. As soon as that is START MATCH, the mark moves there, so that Enter starts the
// match. But a mark that the player has moved stays where it is.
void MultiplayerRoomScreen::MarkFirstButton() {
    const auto start = Root()->Find<doc::Button>("startMatchButton");
    doc::Element* const marked = Root()->OnPanel()->Focused();
    const bool maySwap = marked && marked != start.get() && marked == marked_.lock().get() && !editing_ && waits_ &&
                         start->Enabled() && !start->Has("hidden");
    if (HasUsableFocus(*Root()) && !maySwap) return;
    if (marked) marked->Blur();
    StepFocus(*Root(), 0);
    if (doc::Element* const now = Root()->OnPanel()->Focused()) marked_ = now->weak_from_this();
}

void MultiplayerRoomScreen::PressStart() {
    if (auto* const matchmaking = Matchmaking()) matchmaking->CastStartVote();
    else Room::current->StartMatch();
}

void MultiplayerRoomScreen::GoBack() {
    if (!CloseOpenList(*Root())) editing_ ? ShowSettings(false) : AskLeave();
}

void MultiplayerRoomScreen::AskLeave() {
    if (Room::current && Room::current->CountdownState() != Phase::NotStarted) return;
    MultiplayerSpinner::AskToLeave();
}

void MultiplayerRoomScreen::ShowSettings(bool show) {
    editing_ = show;
    if (show) {
        MatchChoices::Fill(*Root(), MultiplayerLobbyManager::CurrentSettings());
        Root()
            ->Find<doc::Toggle>("mechanicalFailures")
            ->SetQuietly(MechanicalFailures::Enabled(MechanicalFailureScope::Multiplayer));
    }
    ShowElement(*Root(), "settings", show);
    ShowElement(*Root(), "ways", !show);
    ShowElement(*Root(), "here", !show);  // hidden, or the keys would begin in the list of players
    Root()->Blur();
}

// ---- What the room shows

void MultiplayerRoomScreen::ShowPlayers() {
    const Room& room = *Room::current;
    const std::string mode = Room::SessionText("GameModeKey"), code = Room::JoinCode();
    const std::string name = OnlineChat::IsAllowed() ? LocalProfanityFilter::CleanName(Room::SessionText("SessionName"))
                                                     : MatchChoices::GamemodeTitle(mode);
    WriteText(*Root(), "lobbyName", Matchmaking() ? Language::GetTranslation({"random_match", "RANDOM MATCH"}) : name);
    WriteText(*Root(), "joinCode",
              code.empty()
                  ? ""
                  : Language::Joined({Language::GetTranslation({"menu_multiplayer_join_code", "Join Code"}), ": ", code}));
    std::string rules = Language::Joined({fmt::format("{}/{}   ", room.PlayerCount(), room.MostPlayers()),
                                          MatchChoices::RulesTitle(mode, Room::SessionText("RunMode"), level_.OwnMode())});
    if (!Matchmaking()) {
        const std::string id = Room::SessionText("LevelID"), named = Room::SessionText("LevelName");
        rules = Language::Joined({rules, "\n", MatchChoices::LevelTitle(id, named, level_.PublishedName())});
        level_.Show(*Root()->Find("level-picture"), id, named);
        ShowElement(*Root(), "level-picture", true);
    }
    WriteText(*Root(), "rules", rules);

    players_.Show(*Root()->Find("players"));
}

void MultiplayerRoomScreen::ShowStart() {
    const Room& room = *Room::current;
    const auto* const matchmaking = Matchmaking();
    const bool waits = room.CountdownState() == Phase::NotStarted;
    const bool isHost = room.IsMine() && !matchmaking;
    ShowElement(*Root(), "ways", waits && !editing_);
    if (!waits && editing_) ShowSettings(false);
    if (std::exchange(waits_, waits) && !waits)  // the match begins: no list of trucks and no question may cover it
        for (UXMLDialog* dialog : Find::All<UXMLDialog>()) dialog->Close();
    ShowElement(*Root(), "countdown", !waits);
    if (!waits) WriteText(*Root(), "countdown", std::to_string(room.SecondsToStart()));
    ShowElement(*Root(), "editMatchButton", isHost);
    ShowElement(*Root(), "repairTruckButton", RoomTruck::IsDamaged());
    ShowElement(*Root(), "playersButton", MultiplayerModerationOverlay::HasAnythingToModerate());

    const auto start = Root()->Find<doc::Button>("startMatchButton");
    std::string status, label = Language::GetTranslation({"lobby_start_match_btn", "START MATCH"});
    if (matchmaking) {
        ShowElement(*Root(), "startMatchButton", matchmaking->CanVote());
        start->Enable(!matchmaking->HasLocalStartVote());
        label = Language::GetTranslation((matchmaking->HasLocalStartVote()
                                              ? LanguageKey("mp_vote_start_voted", "VOTED ({0}/{1})")
                                              : LanguageKey("mp_vote_start", "VOTE TO START ({0}/{1})"))
                                             .With(matchmaking->CountValidStartVotes(), room.PlayerCount()));
        if (const int seconds = matchmaking->AutoStartSecondsRemaining())
            status = Language::GetTranslation(LanguageKey("mp_auto_start", "Match will auto start in {0} second{1}")
                                                  .With(seconds, seconds == 1 ? "" : "s"));
        else if (waits && room.PlayerCount() >= 2)
            status = Language::GetTranslation({"mp_starting_match", "Starting match..."});
        else if (waits && room.PlayerCount() < 2)
            status = Language::Joined({Language::GetTranslation({"finding_players", "Finding Players"}), "...\n",
                                       MatchmakingCoordinator::DescribeSearch()});
    } else {
        ShowElement(*Root(), "startMatchButton", isHost);
        start->Enable(room.CanStartMatch().empty());
        if (room.PlayerCount() < 2) status = Language::GetTranslation({"waiting_for_opponents", "Waiting For Opponents"});
        else if (!isHost)
            status = Language::GetTranslation(LanguageKey::Format("{0} {1}", LanguageKey("waiting_for", "WAITING FOR"),
                                                                  LanguageKey("host_to_start", "HOST TO START")));
        else if (!room.CanStartMatch().empty())  // some truck isn't ready yet
            status = room.IsAfterMatch() ? Language::GetTranslation({"waiting_for_others", "WAITING FOR OTHERS TO RETURN"})
                                         : Language::Joined({Language::GetTranslation({"updating", "Updating"}), "..."});
    }
    start->Set(label);
    WriteText(*Root(), "status", waits && !editing_ ? status : "");
}

void MultiplayerRoomScreen::Describe(Type<MultiplayerRoomScreen>& t) {
    t.Name("MultiplayerRoomScreen").Base<UXMLController>();
}

}  // namespace game
