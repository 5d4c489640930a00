#include "game/modes/roam/freeroam_runner.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/store/trucks.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/failure_feed.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/inspector/entity_sections.h"
#include "game/framework/scene/layers.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/pad_hints.h"
#include "game/levels/gamemodes/simple_modes.h"
#include "game/levels/objects/level.h"
#include "game/modes/roam/ground.h"
#include "game/modes/roam/start_places.h"
#include "game/multiplayer/chat/text_chat.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/run/player_truck.h"
#include "game/screens/collection/truck_collection.h"
#include "game/screens/rooms/moderation_menu.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Runner = MultiplayerFreeroamRunner;

static constexpr float kLift = 1.5f;

// The host begins as soon as the session's state exists.
void Runner::OnUpdate() {
    if (Network() && IsMine() && !IsBegun() && FusionSessionInfo::Current()) State_PreInit();
    MultiplayerGamemodeRunnerBase::OnUpdate();
    if (!Network() || !IsReady()) return;
    if (awaitsWorld_) LetChooseStart();
    else if (!run_ && events_->EventTeleportLocked()) ReturnToEvent();
    if (run_) run_->Update();
    if (run_ && NetworkTruck::local) lastPlace_ = RunPlace::Pose::On(NetworkTruck::local->GetTransform());
    Park();
    if (events_->EventTeleportLocked()) FlyDrone(false);
    RemoveLeft();
    RefreshHud();
    RefreshMap();
}

// Closes the list from which the player chooses another truck.
static void CloseTrucks() {
    if (auto* const trucks = UXMLDialog::FindOpen<TruckCollection>()) trucks->Close();
}

void Runner::Begin() {
    events_ = Get<FreeroamEvents>();
    events_->holdLocal = [this](bool held) {
        heldByEvent_ = held, HoldTruck();
        if (!held) return;
        UIPause::MakeWayForRun();
        map_->Close();
        CloseTrucks();
    };
    FusionSessionInfo::Current()->MarkMatchPlaying();
    MakeHud();
    MakeMap();
    ShowBackdrop(true);
    LetChooseStart();
    PlayOnInMenu([this](bool open) { inMenu_ = open, HoldTruck(); });
}

// Lets the player choose where to start, but in a world only when everything that was built there has been loaded.
void Runner::LetChooseStart() {
    const BuildDirector* const world = BuildDirector::instance.Get();
    const bool comes = world && world->CurrentStage() <= BuildDirector::Stage::Loading;
    if (std::exchange(awaitsWorld_, comes) != comes) {
        if (comes) MultiplayerSpinner::ShowSpinner({"menu_multiplayer_freeroam_world_opening", "Opening world..."});
        else MultiplayerSpinner::CloseSpinner();
    }
    if (comes) return;
    ShowObjects();
    OpenMap(true);
}

// Players who have lost the line still take part in their event. They drive on from where they were: on the map they could choose
// a place right before the finish, while those who don't would miss the rest.
void Runner::ReturnToEvent() {
    const EventModeBase* const mode = events_->CurrentMode();
    if (!NetworkPlayer::local || !NetworkPlayer::local->Network() || !mode) return;
    if (lastPlace_ && events_->Phase() == FreeroamEventPhase::Active) {
        const Vec3 there = Ground::SnapToOpenGround(lastPlace_->position, events_->EventCenter());
        return Spawn({there - Vec3::Up() * kLift, lastPlace_->rotation});
    }
    const StartPlace start = StartPlaceOf(*mode, *events_, 0, 1);
    Spawn({start.position, start.rotation});
}

// Shows only the objects that belong to free roam, since those for other modes would be in the way.
void Runner::ShowObjects() {
    if (const auto* const mode = Find::First<FreeroamData>()) mode->ShowOnlyItsObjects();
}

// Removes trucks that have come to the host because their players were thrown out or have lost the connection. Players who
// come back get new ones.
void Runner::RemoveLeft() {
    constexpr double kEvery = 1;  // seconds
    if (!IsMine() || Time::Unscaled() < nextSweep_) return;
    nextSweep_ = Time::Unscaled() + kEvery;
    NetworkSession& session = Network()->Session();
    const auto here = session.Players();
    const auto hasLeft = [&](PlayerRef owner) { return owner && !std::ranges::count(here, owner); };
    std::vector<Ref<NetworkObject>> left;
    for (const NetworkTruck* truck : Find::All<NetworkTruck>())
        if (truck->Network() && truck->IsMine() && (hasLeft(truck->ownerPlayerRef) || truck->IsSuperseded()))
            left.emplace_back(truck->Network());
    for (const NetworkPlayer* player : NetworkEntity::Players())
        if (player->Network() && player->IsMine() && (hasLeft(player->InputAuth()) || player->IsSuperseded()))
            left.emplace_back(player->Network());
    for (const auto& object : left)
        if (object) session.Despawn(*object);
}

void Runner::HoldTruck() {
    if (run_) run_->Hold(inMenu_ || heldByEvent_ || builds_ || drone_, true);
}

// Keeps the truck where it has stopped, even on a slope, while its driver is busy elsewhere.
void Runner::Park() {
    constexpr float kHalted = 1;  // m/s
    const TruckRoot* const truck = NetworkTruck::LocalCarController();
    const bool isBusy = inMenu_ || builds_ || drone_;
    if (!truck || !truck->isInit || (!isBusy && !parked_)) return;
    const bool stands = truck->trickController->onGroundWheels >= 2 && Length(truck->chassis->Velocity()) < kHalted;
    const bool was = std::exchange(parked_, isBusy && (parked_ || stands));
    if (was || parked_) truck->hold->KeepOnSpot(parked_);
}

void Runner::HoldForBuilding(bool builds) {
    builds_ = builds;
    if (NetworkPlayer::local) NetworkPlayer::local->isBuilding = builds;
    if (builds && events_) events_->LeaveActiveEvent();
    builds ? GroupInspectorControl::ShowAll() : ShowObjects();
    HoldTruck();
    ShowDisplays();
}

// Shows the displays of the player's truck, unless the map, the drone, the editor or a winner is being looked at.
void Runner::ShowDisplays() {
    if (run_) run_->ShowDisplays(!FreeroamMap::opened && !drone_ && !builds_ && !watchesWinner_);
}

void Runner::DeinitializeMultiplayerGamemode() {
    FlyDrone(false);
    CloseTrucks();
    hiddenWorld_.reset();
    run_.reset();
    ShowBackdrop(false);
    widget_ = nullptr, widgetOf_ = nullptr, inMenu_ = false, heldByEvent_ = false, builds_ = false, parked_ = false;
    awaitsWorld_ = false;
    if (events_) events_->holdLocal = nullptr;
    if (hud_) Destroy(&hud_->GetObject());
    if (map_) Destroy(&map_->GetObject());
    hud_ = nullptr, map_ = nullptr;
}

void Runner::MakeHud() {
    hud_ = &Assets::Instantiate<FreeroamHudController>("UI/FreeroamHud");
    hud_->onJoin = [this] { events_->JoinActiveEvent(); };
    hud_->onModerate = &MultiplayerModerationMenu::Open;
    hud_->onFireworks = [this] { events_->FireWinnerFireworks(); };
    hud_->onMap = [this] {
        const auto self = events_->TryGetLocalParticipant();
        if (!self || !events_->CurrentMode() || !events_->CurrentMode()->IsBlindfolded(*events_, *self)) OpenMap(false);
    };
    hud_->onTruck = [this] { drone_ ? FlyDrone(false) : ChangeTruck(); };
}

// Shows the level behind the map while the player chooses where to start.
void Runner::ShowBackdrop(bool shown) {
    if (backdrop_) Destroy(backdrop_.Get());
    backdrop_ = nullptr;
    if (!shown) return;
    backdrop_ = &SceneObject::Create("FreeroamSpawnBackdropCamera");
    const Transform* const from = arena_ ? arena_->cameraTransform.Get() : nullptr;
    backdrop_->GetTransform().SetPose(from ? from->Position() : Vec3{0, 12, -40},
                                      from ? from->Rotation() : Quat::Euler({12, 0, 0}));
    auto& camera = backdrop_->Add<Camera>();
    camera.SetMask(Layers::Instance().gameCameras);
    camera.SetFar(5000);
}

// ---- The player's truck

void Runner::Spawn(const RunPlace::Pose& place) {
    if (run_) return;
    ShowBackdrop(false);
    NetworkPlayer& own = *NetworkPlayer::local;
    if (!own.Truck()) own.SpawnTruck(place.position + Vec3::Up() * kLift, place.rotation);
    Drive(place);
    map_->Close();
}

void Runner::Drive(const RunPlace::Pose& place) {
    NetworkPlayer::local->Truck()->netInitialPositionSet = true;
    run_.emplace(*this, Rules::FreeRoam(),
                 RunPlace{.start = place, .arenaCameras = arena_ ? arena_->levelCameras.front()->Parent() : nullptr},
                 NetworkTruck::LocalCarController());
    run_->Begin();
    run_->Truck().placement->KeepOffPlayers();
    UIPause::HideRestart();  // free roam can't be restarted, and only ends by leaving
    UIPause::ShowEndRun(false);
    HoldTruck();
}

// Swaps the truck for another one that the player owns.
void Runner::ChangeTruck() {
    inMenu_ = true, HoldTruck();
    const auto take = [self = Ref(this)](const TruckAsset& truck) {
        if (!self || !self->run_ || !NetworkTruck::local || self->events_->EventTeleportLocked()) return;
        const Ref<NetworkTruck> old = NetworkTruck::local;
        const auto place = RunPlace::Pose::On(old->GetTransform());
        self->run_.reset();
        NetworkPlayer::local->SetTruckAsset(truck);
        old->RPC_RequestTruckSwitch();
        self->Drive(place);
    };
    TruckCollection::Create({.filter = [](const TruckAsset& truck) { return Database::IsTruckUnlocked(truck.oid); },
                             .onTruckSelected = take,
                             .onClose =
                                 [self = Ref(this)] {
                                     if (self) self->inMenu_ = false, self->HoldTruck();
                                 },
                             .title = "Pick a Truck"});
}

// Flies about the level without the truck, until the player wants it back or an event does. The camera that rides on the
// drone sees what the truck's cameras see.
void Runner::FlyDrone(bool on) {
    static constexpr const char* kCamera = "Drone";
    const Camera* const from = Camera::Main();
    if (on == bool(drone_) || (on && (!run_ || !from))) return;
    if (on) {
        drone_ = &RuntimeDroneCamera::Create(from->GetTransform().Position(), from->GetTransform().Rotation(), 60);
        Camera& own = *drone_->droneCamera->droneCam;
        drone_->GetObject().SetActive(true);
        own.SetEnabled(false);
        // 4 m/s at first, and later twice that: any slower, it would take minutes to cross an arena
        drone_->droneCamera->speedScale = 0.6f;
        Generator::Cameras::CreateStatic(kCamera, *this, &own.GetTransform(), 60, false);
        Generator::Cameras::EnableCamera(kCamera);
        if (MultiplayerTextChat::current)
            MultiplayerTextChat::current->DisplaySystemMessage(RuntimeDroneCamera::HowToFly(UsesPad()));
    } else {
        if (const TruckRoot* const truck = NetworkTruck::LocalCarController()) truck->cameras->ChangePreferredCamera();
        Generator::Cameras::Remove(kCamera);
        Destroy(&drone_->GetObject());
        drone_ = nullptr;
    }
    HoldTruck();
    ShowDisplays();
}

void Runner::GoTo(Vec3 where, std::optional<Quat> heading) {
    if (!run_) return Spawn({where, heading.value_or(Quat())});
    NetworkTruck* const truck = NetworkTruck::local.Get();
    if (!truck || events_->EventTeleportLocked()) return;
    truck->MoveViaController(where + Vec3::Up() * kLift, heading.value_or(Heading(truck->GetTransform())), false, false);
    truck->carController->placement->KeepOffPlayers();
    map_->Close();
}

void Runner::OnGo(Run&) { NetworkTruck::local->ToggleSetTrickStats(true); }

void Runner::RepairInPlace(Run&) {
    if (!NetworkTruck::local) return;
    NetworkTruck::local->rpcRepairTruck();
    TruckFailureFeed::NotifyRepaired();
    SoundManager::Play("UPGRADE");
}

void Runner::OnMenu(Run&, PauseMenuAction action) {
    if (action == PauseMenuAction::Restart)
        DialogUtil::ShowInfoDialog({"menu_multiplayer_freeroam_cant_restart", "Can't Restart Run in Multiplayer"});
    if (action == PauseMenuAction::EndRun || action == PauseMenuAction::MainMenu) MultiplayerSpinner::LeaveSession();
}

PauseLoss Runner::WouldLose(Run&, PauseMenuAction action) {
    return action == PauseMenuAction::Restart ? PauseLoss() : MultiplayerSpinner::LossOfRoam();
}

void Runner::Describe(Type<Runner>& t) {
    t.Name("MultiplayerFusion.MultiplayerFreeroamRunner").Base<MultiplayerGamemodeRunnerBase>();
}

}  // namespace game
