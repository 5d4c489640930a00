#include "game/modes/match/game_mode_multiplayer.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/session/session.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/multiplayer/finding/session_list_tracker.h"
#include "game/multiplayer/rooms/match_runner.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/scenes/scene_list.h"
#include "game/multiplayer/scenes/scene_loader.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/run/player_truck.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/go_to.h"
#include "game/shell/jukebox.h"

using namespace engine;

namespace game {

static const GoTo::Leads kMultiplayer{GoTo::Multiplayer, [] { return std::make_shared<GameModeMultiplayerMainMenu>(); }};

std::optional<bool> GameModeMultiplayerMainMenu::FailureRule() const {
    return MatchRunner::current ? std::optional(MatchRunner::current->MechanicalFailuresEnabled()) : std::nullopt;
}

Task<> GameModeMultiplayerMainMenu::Open(GameModeMachine&) {
    Jukebox::SetVolume(100);
    Scenes::SetActive(Scenes::Find("Game"));
    FusionLauncher& launcher = *FusionUtility::Open().fusionLauncher;
    if (!launcher.networkRunner) launcher.SetupNetworkRunner();
    menu_ = co_await Scenes::Load("MultiplayerMainMenu", LoadMode::Add);
    if (!menu_.Valid()) throw Error("The multiplayer menu cannot be shown");
    for (SceneObject* root : menu_.Roots()) {
        const Transform* const place = root->GetTransform().Find("places/1");
        if (!place) continue;
        const TruckRoot& truck = Generator::Trucks::Create("multiplayer", ProfileTruck(), place->Position(),
                                                           place->Rotation(), {.isUIPreview = true});
        truck.GetTransform().SetPosition(truck.placement->StandingOn(place->Position()));
    }
    roomOpened_ = CustomSceneLoader::onSceneLoadAction.Add([this](int) { CloseMenu(); });
    sessionOver_ = FusionLauncher::onReturnToMultiplayerMenu.Add([] { GoTo::Multiplayer(); });
    MultiplayerSpinner::CloseSpinner();
}

// Whether there is neither a room nor a match. Between the two that is so for a moment, as long as somebody loads.
bool GameModeMultiplayerMainMenu::IsNowhere() {
    const auto isThere = [](const auto& one) { return one && one->Network(); };
    const NetworkSession* const session = FusionUtility::Runner();
    return session && session->Connected() && !isThere(MultiplayerRoomManager::current) && !isThere(MatchRunner::current) &&
           FusionUtility::instance->fusionLauncher->Get<CustomSceneLoader>()->Ready();
}

// Leads the player out of a session in which there has been nothing for too long: whoever led it may have taken everything
// with them.
void GameModeMultiplayerMainMenu::ManualUpdate(GameModeMachine&) {
    constexpr double kPatience = 20, kPatienceWithoutScenes = 4, kLongestFrame = 0.1;  // seconds
    nowhere_ = IsNowhere() ? nowhere_ + std::min(double(Time::UnscaledDelta()), kLongestFrame) : 0;
    if (nowhere_ < (CustomNetworkSceneManager::current ? kPatience : kPatienceWithoutScenes)) return;
    nowhere_ = 0;
    Log::Warning("[MP] This session has neither a room nor a match any more");
    MultiplayerSpinner::LeaveSession();
    DialogUtil::ShowInfoDialog({"mp_session_abandoned", "The host has left, and the session ended with them."});
}

void GameModeMultiplayerMainMenu::CloseMenu() {
    if (!menu_.Valid()) return;
    Generator::Trucks::ClearAll();
    Scenes::Unload(std::exchange(menu_, {})).Forget();
}

Task<> GameModeMultiplayerMainMenu::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    roomOpened_.End();
    sessionOver_.End();
    SessionListTracker::StopTracking();
    CloseMenu();
    FusionUtility& hub = *FusionUtility::instance;
    hub.fusionLauncher->ShutdownForModeExit();
    co_await Frames(2);
    co_await hub.fusionLauncher->Get<CustomSceneLoader>()->DrainPendingSceneLoadAsync();
    MultiplayerSpinner::CloseSpinner();
}

}  // namespace game
