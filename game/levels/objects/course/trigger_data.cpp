#include "game/levels/objects/course/trigger_data.h"

#include <charconv>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/inspector/help.h"
#include "game/levels/objects/course/start_checks.h"
#include "game/levels/objects/course/triggers.h"
#include "game/levels/objects/data_component.h"

namespace game {

static int WholeNumber(std::string_view text) {  // 0 if it is no number
    int number = 0;
    const auto [end, failure] = std::from_chars(text.begin(), text.end(), number);
    return failure == std::errc() && end == text.end() ? number : 0;
}

// ---- The finish

void FinishTriggerData::ApplyPropertyChanges() {
    ApplyShape();
    if (!CheckArgument(markerPresets, "m_markerPresets", this)) return;
    markerPresets->ValidateKey(markerPresetKey, "none");
    if (std::exchange(previousMarkerPresetKey_, markerPresetKey) != markerPresetKey) PlaceMarker();
}

void FinishTriggerData::ApplyShape() const {
    static const Property _Color{"_Color"};
    const struct {
        std::string_view name;
        Collider* collider;
        Renderer* mesh;
    } shapes[] = {{"Cylinder", cylinderCollider.Get(), cylinderMesh.Get()},
                  {"Cube", cubeCollider.Get(), cubeMesh.Get()},
                  {"Sphere", sphereCollider.Get(), sphereMesh.Get()}};
    for (const auto& [name, collider, mesh] : shapes) {
        if (collider) collider->GetObject().SetActive(name == shape);
        if (name != shape) continue;
        if (overlapChecker) overlapChecker->SetFinishTriggerCollider(collider);
        if (mesh) MaterialPropertyBlockPool::Get(mesh)->Set(_Color, color.WithAlpha(opacity));
    }
}

void FinishTriggerData::PlaceMarker() {
    Destroy(std::exchange(currentMarker, {}).Get());
    Transform& own = GetTransform();
    if (const auto* option = markerPresets->TryFind(markerPresetKey))
        currentMarker = option->data.InstantiatePrefab(own.Position(), own.Rotation(), &own);
}

void FinishTriggerData::CreateControlsUI(SceneObject& parent) {
    DropdownProperty(*this, "Shape", "m_shape", {"Cylinder", "Cube", "Sphere"}, parent);
    RangeProperty(*this, "Opacity", "m_opacity", 0, 1, parent);
    PresetProperty(*this, "Startline Preset", "m_markerPresetKey", markerPresets.Get(), parent);
}

void FinishTriggerData::Describe(Type<FinishTriggerData>& t) {
    t.Name("FinishTriggerData").Base<BaseInspectableData>();
    t.Field("m_shape", &FinishTriggerData::shape).With(Saveable{"finishTriggerType"});
    t.Field("m_opacity", &FinishTriggerData::opacity).With(Saveable{"opacity"});
    t.Field("m_markerPresetKey", &FinishTriggerData::markerPresetKey).With(Saveable{"StartLinePresets"});
    t.Field("m_color", &FinishTriggerData::color);
    t.Field("m_markerPresets", &FinishTriggerData::markerPresets);
    t.Field("m_overlapChecker", &FinishTriggerData::overlapChecker);
    t.Field("m_cylinderCollider", &FinishTriggerData::cylinderCollider);
    t.Field("m_cubeCollider", &FinishTriggerData::cubeCollider);
    t.Field("m_sphereCollider", &FinishTriggerData::sphereCollider);
    t.Field("m_cylinderMesh", &FinishTriggerData::cylinderMesh);
    t.Field("m_cubeMesh", &FinishTriggerData::cubeMesh);
    t.Field("m_sphereMesh", &FinishTriggerData::sphereMesh);
    t.Field("_currentMarker", &FinishTriggerData::currentMarker);
}

// ---- Checkpoints and restart areas

void CheckpointTriggerData::Describe(Type<CheckpointTriggerData>& t) {
    t.Name("CheckpointTriggerData").Base<BaseInspectableData>();
    t.Field("checkpointTrigger", &CheckpointTriggerData::checkpointTrigger);
}

void RestartTriggerData::ApplyPropertyChanges() {
    constexpr std::string_view kNames[] = {"Nothing", "Freeze", "Explode", "Break"};
    const auto named = std::ranges::find(kNames, triggerBehaviour);
    const int number = named != std::end(kNames) ? int(named - kNames) : WholeNumber(triggerBehaviour);
    if (restartTrigger) restartTrigger->triggerBehaviour = RestartTriggerBehaviour(number);
}

void RestartTriggerData::CreateControlsUI(SceneObject& parent) {
    DropdownProperty(*this, "Trigger Behaviour", "triggerBehaviour", {"Nothing", "Freeze", "Explode"}, parent);
}

void RestartTriggerData::Describe(Type<RestartTriggerData>& t) {
    t.Name("RestartTriggerData").Base<BaseInspectableData>();
    t.Field("triggerBehaviour", &RestartTriggerData::triggerBehaviour)
        .With(Saveable{"trigger_behaviour"},
              InspectableHelpAttribute{"What becomes of a truck that drives in, before it starts anew"});
    t.Field("restartTrigger", &RestartTriggerData::restartTrigger);
}

// ---- Score zones

void ScoreZoneData::OnTriggerEnter(Collider& other) {
    const Body* const body = other.AttachedBody();
    Transform& entered = body ? body->GetTransform() : other.GetTransform().Root();
    const TruckRoot* const truck = entered.Get<TruckRoot>(Where::Below);
    if (truck && truck->trickController) scored.Raise(WholeNumber(pointsKey), float(truck->trickController->score), entered);
}

void ScoreZoneData::CreateControlsUI(SceneObject& parent) {
    DropdownProperty(*this, "Points", "m_pointsKey", {"10", "25", "50", "100", "250", "500", "1000"}, parent);
}

void ScoreZoneData::Describe(Type<ScoreZoneData>& t) {
    t.Name("ScoreZoneData").Base<BaseInspectableData>();
    t.Field("m_pointsKey", &ScoreZoneData::pointsKey).With(Saveable{"points"});
}

}  // namespace game
