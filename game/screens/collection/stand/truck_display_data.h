#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/editor/entities/markers.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/after_run.h"

namespace engine {
class Sprite;
class Texture;
}  // namespace engine

namespace game {

class TruckRoot;

// A stand with a truck that the level's maker has put there. Everything about the truck is saved with the level, so that all
// players see the same one, whatever they own.
class TruckDisplayData final : public BaseInspectableData, public ICustomPivot {
public:
    static constexpr int NoneOID = -1;

    int sourceOID = NoneOID;
    std::string chassis, body, displayName;
    float bodyPosX = 0, bodyPosY = 0, bodyPosZ = 0, bodyRotX = 0, bodyRotY = 0, bodyRotZ = 0;
    std::string rewardDataBase64;  // the truck's customisation
    std::string liveryEventId, liveryKtx2Url;
    std::string liveryUrlOverride;  // address of a picture for the body, in place of the truck's own paint
    bool physicsEnabled = false;    // whether it stands on its springs in the game, and can be pushed
    engine::Ref<engine::Transform> visualRoot;
    engine::Ref<engine::Sprite> truckIcon;

    TruckRoot* SpawnedTruck() const;  // nullptr: there is none
    void OpenTruckPicker();
    void SnapshotSelectedTruck();

    engine::Vec3 GetWorldPivot() const override;
    engine::Vec3 GetWorldOffset() const override { return {}; }

    std::string DataGuid() const override { return "truck_display_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnDestroy() override;
    static void Describe(engine::Type<TruckDisplayData>&);

private:
    void OnEnableStateChanged(bool enabled) override;
    void PutBack();  // a new truck in place of one that was pushed about or rammed

    engine::Transform& VisualRoot() const;
    bool ShouldSimulate() const;
    std::string Signature() const;

    void AutoPick();
    void ClearSnapshot();
    void SpawnTruck();
    void DespawnTruck();
    void ApplyLiveryOverride();
    engine::Task<> DownloadLivery(std::string url);
    void SnapToGround() const;
    void UpdatePhysicsState();

    engine::Ref<TruckRoot> spawnedTruck_;
    std::string spawnedSignature_, appliedLiveryUrl_;
    // The objects' original layers, which the wheels need when the truck is let go
    std::vector<std::pair<engine::Ref<engine::SceneObject>, int>> ownLayers_;
    engine::Ref<engine::Texture> livery_;
    engine::Task<> download_;  // stopped when the truck goes
    engine::Subscription playBegins_;
    std::optional<AfterEachRun> afterRun_;  // only set while the component is enabled
};

}  // namespace game
