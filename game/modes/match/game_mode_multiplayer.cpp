#include "game/modes/match/game_mode_multiplayer.h"

#include "engine/core/wait.h"
#include "engine/net/session/session.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/multiplayer/finding/session_list_tracker.h"
#include "game/multiplayer/rooms/match_runner.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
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

Task<> GameModeMultiplayerMainMenu::Open(GameModeMachine& machine) {
    co_await GameModeBase::Open(machine);
    Jukebox::SetVolume(100);
    Scenes::SetActive(Scenes::Find("Game"));
    FusionLauncher& launcher = *FusionUtility::Open().fusionLauncher;
    if (!launcher.networkRunner) launcher.SetupNetworkRunner();
    menu_ = co_await Scenes::Load("MultiplayerMainMenu", LoadMode::Add);
    if (!menu_.Valid()) throw Error("The multiplayer menu cannot be shown");
    for (SceneObject* root : menu_.Roots())
        if (const Transform* place = root->GetTransform().Find("places/1"))
            Generator::Trucks::Create("multiplayer", ProfileTruck(), place->Position(), place->Rotation(),
                                      {.isUIPreview = true});
    roomOpened_ = CustomSceneLoader::onSceneLoadAction.Add([this](int) { CloseMenu(); });
    sessionOver_ = FusionLauncher::onReturnToMultiplayerMenu.Add([] { GoTo::Multiplayer(); });
    MultiplayerSpinner::CloseSpinner();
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
