#pragma once

#include <optional>

#include "engine/core/colour.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/asset_options.h"

namespace engine {
class Renderer;
}

// Settings for the triggers of a course, which a level's maker can change.
namespace game {

class CheckpointTrigger;
class FinishTriggerOverlapChecker;
class RestartTrigger;

class FinishTriggerData final : public BaseInspectableData {
public:
    template <class T> using Ref = engine::Ref<T>;

    std::string shape = "Cylinder";  // or "Cube", or "Sphere". With any other text, the trigger does nothing
    float opacity = 1;
    std::string markerPresetKey;

    engine::Colour color = engine::Colour::White();
    Ref<GameObjectPropertyOptions> markerPresets;
    Ref<FinishTriggerOverlapChecker> overlapChecker;
    Ref<engine::Collider> cylinderCollider, cubeCollider, sphereCollider;  // each belongs to an object of its own
    Ref<engine::Renderer> cylinderMesh, cubeMesh, sphereMesh;
    // a template field, so that a copied trigger refers to the marker that was copied with it
    Ref<engine::SceneObject> currentMarker;

    std::string DataGuid() const override { return "finish_trigger_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<FinishTriggerData>&);

private:
    void ApplyShape() const;
    void PlaceMarker();

    std::optional<std::string> previousMarkerPresetKey_;
};

class CheckpointTriggerData final : public BaseInspectableData {
public:
    engine::Ref<CheckpointTrigger> checkpointTrigger;

    std::string DataGuid() const override { return "scene_checkpointTrigger_data"; }
    static void Describe(engine::Type<CheckpointTriggerData>&);
};

class RestartTriggerData final : public BaseInspectableData {
public:
    std::string triggerBehaviour = "Nothing";  // the name or number of a RestartTriggerBehaviour
    engine::Ref<RestartTrigger> restartTrigger;

    std::string DataGuid() const override { return "scene_restartTrigger_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<RestartTriggerData>&);
};

// Tells of each collider of a chassis that enters the trigger on its object.
class ScoreZoneData final : public BaseInspectableData {
public:
    static inline constinit engine::Event<int, float, engine::Transform&>
        scored;  // points, score of the running combo, truck

    std::string pointsKey = "100";

    std::string DataGuid() const override { return "score_zone_data"; }
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnTriggerEnter(engine::Collider&) override;
    static void Describe(engine::Type<ScoreZoneData>&);
};

}  // namespace game
