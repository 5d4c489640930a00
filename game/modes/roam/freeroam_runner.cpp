#include "game/modes/roam/freeroam_runner.h"

#include "engine/assets/assets.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/levels/objects/level.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/screens/roam/freeroam_hud.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

using Runner = MultiplayerFreeroamRunner;

// The host begins as soon as the session can be told.
void Runner::OnUpdate() {
    if (Network() && IsMine() && !IsBegun() && FusionSessionInfo::Current()) State_PreInit();
    MultiplayerGamemodeRunnerBase::OnUpdate();
    if (!Network() || !IsReady()) return;
    if (run_) run_->Update();
    RefreshHud();
}

void Runner::InitializeMultiplayerGamemode(Level&) {
    events_ = Get<FreeroamEvents>();
    events_->holdLocal = [this](bool held) {
        if (run_) run_->Hold(held);
    };
    FusionSessionInfo::Current()->MarkMatchPlaying();
    SpawnOwnTruck();
    hud_ = &Assets::Instantiate<FreeroamHudController>("UI/FreeroamHud");
    hud_->onJoin = [this] { events_->JoinActiveEvent(); };
    hud_->onFireworks = [this] { events_->FireWinnerFireworks(); };
    // The world goes on while somebody looks at the menu: only his truck has no driver then.
    pause_ = UIPause::onPause.Add([this](bool paused) {
        if (paused) GameModeMachine::Pause(false);
        if (run_) run_->Hold(paused);
    });
}

void Runner::DeinitializeMultiplayerGamemode() {
    pause_.End();
    run_.reset();
    widget_ = nullptr, widgetOf_ = nullptr;
    if (events_) events_->holdLocal = nullptr;
    if (hud_) Destroy(&hud_->GetObject());
    hud_ = nullptr;
}

void Runner::SpawnOwnTruck() {
    const Level& level = LoadedLevel();
    const Transform& place = *level.spawnPoints[std::size_t(Network()->Session().Local().number) % level.spawnPoints.size()];
    NetworkPlayer& own = *NetworkPlayer::local;
    if (!own.Truck()) own.SpawnTruck(place);
    own.Truck()->netInitialPositionSet = true;
    run_.emplace(*this, Rules::FreeRoam(),
                 RunPlace{.start = RunPlace::Pose::On(place), .arenaCameras = level.levelCameras.front()->Parent()},
                 NetworkTruck::LocalCarController());
    run_->Begin();
}

void Runner::OnGo(Run&) { NetworkTruck::local->ToggleSetTrickStats(true); }

void Runner::OnMenu(Run&, PauseMenuAction action) {
    if (action != PauseMenuAction::EndRun && action != PauseMenuAction::MainMenu) return;
    DialogUtil::ShowConfirmationDialog({"leave_session", "LEAVE SESSION?"}, &MultiplayerSpinner::LeaveSession,
                                       {"lobby_leave_btn", "LEAVE"}, {"lobby_stay", "STAY"});
}

void Runner::Describe(Type<Runner>& t) {
    t.Name("MultiplayerFusion.MultiplayerFreeroamRunner").Base<MultiplayerGamemodeRunnerBase>();
}

}  // namespace game
