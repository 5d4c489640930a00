#pragma once

#include <optional>

#include "engine/core/event.h"
#include "engine/render/camera.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/editor/cameras/drone_camera.h"
#include "game/modes/match/runner_base.h"
#include "game/modes/roam/freeroam_events.h"
#include "game/run/run.h"
#include "game/screens/roam/freeroam_hud.h"
#include "game/screens/roam/freeroam_map.h"

namespace game {

// While this object exists, the camera shows the sky, but nothing of the world.
class HiddenWorld {
public:
    explicit HiddenWorld(engine::Camera& from) : from_(&from), seen_(from.Mask()) { from.SetMask(0); }
    HiddenWorld(const HiddenWorld&) = delete;
    ~HiddenWorld() {
        if (from_) from_->SetMask(seen_);
    }
    const engine::Camera* From() const { return from_.Get(); }

private:
    engine::Ref<engine::Camera> from_;
    uint32_t seen_;  // the layers that the camera showed before
};

// Free roam for each player: into the level, around in it, and out of the session again. There is no waiting room: whoever
// joins can drive.
class MultiplayerFreeroamRunner : public MultiplayerGamemodeRunnerBase, public IRunMode {
public:
    static constexpr std::string_view kGamemodeKey = "freeroam";

    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerFreeroamRunner>&);

    void Spawn(const RunPlace::Pose&);  // places the player's truck, and closes the map
    void HoldForBuilding(bool);         // the player has the editor open: none of its keys drives their truck

    // Events of the player's own run
    void OnGo(Run&) override;
    void OnOver(Run&, End) override {}
    void OnMenu(Run&, PauseMenuAction) override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;
    bool CanRepairInPlace() const override { return true; }
    void RepairInPlace(Run&) override;
    double Now() const override { return SessionTime(); }

private:
    void InitializeMultiplayerGamemode(Level& arena) override { arena_ = &arena, Begin(); }
    void InitializeOnPlayersLevel() override { Begin(); }
    void DeinitializeMultiplayerGamemode() override;
    bool HasRoom() const override { return false; }

    void Begin();
    void LetChooseStart();
    void ReturnToEvent();
    static void ShowObjects();
    void MakeHud();
    void ShowBackdrop(bool);
    void Drive(const RunPlace::Pose&);  // starts a run with the truck that the player has now
    void ChangeTruck();
    void HoldTruck();
    void Park();
    void RemoveLeft();
    void ShowDisplays();
    void FlyDrone(bool);
    // Moves the player's truck. If they have none yet, it will appear there
    void GoTo(engine::Vec3, std::optional<engine::Quat> heading = {});

    // event_map.cpp
    void MakeMap();
    void OpenMap(bool toSpawn);
    engine::Bounds LevelBox() const;
    void RefreshMap();
    void GoBeside(uint32_t truck,
                  // The direction from which it faces the truck; without one, it comes from behind
                  std::optional<engine::Vec3> side = {});
    void TakeAllTo(const std::string& levelId, const std::string& levelName);

    // event_hud.cpp
    void RefreshHud();
    FreeroamHudView Look();
    void RefreshWidget();
    void CoverEyes();
    void RefreshCompass(bool texts);
    void LookUpGoal(CompassView&);
    void WatchWinner();

    engine::Ref<Level> arena_;  // none: the event is in a level that a player has built
    engine::Ref<FreeroamEvents> events_;
    engine::Ref<FreeroamHudController> hud_;
    engine::Ref<FreeroamMap> map_;
    // Where the player's truck was last. Static, since all else here goes with the session when its line is lost.
    static inline std::optional<RunPlace::Pose> lastPlace_;
    engine::Ref<engine::SceneObject> backdrop_;  // a camera that shows the level until there is a truck
    engine::Ref<RuntimeDroneCamera> drone_;
    std::optional<Run> run_;
    CompassView compass_;
    std::vector<uint32_t> concealed_;  // trucks that neither compass nor map shows
    double nextRefresh_ = 0, nextSweep_ = 0;
    const EventModeBase* widgetOf_ = nullptr;
    EventWidget* widget_ = nullptr;
    engine::Ref<CameraRotate> winnerCamera_;
    std::optional<HiddenWorld> hiddenWorld_;
    bool watchesWinner_ = false, inMenu_ = false, heldByEvent_ = false, builds_ = false, parked_ = false,
         awaitsWorld_ = false;
};

}  // namespace game
