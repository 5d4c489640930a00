#include "game/levels/objects/course/trigger_data.h"

#include <charconv>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/levels/objects/course/start_checks.h"
#include "game/levels/objects/course/triggers.h"
#include "game/levels/objects/data_component.h"

namespace game {

static int WholeNumber(std::string_view text) {  // 0: it is none
    int number = 0;
    const auto [end, failure] = std::from_chars(text.begin(), text.end(), number);
    return failure == std::errc() && end == text.end() ? number : 0;
}

// ---- The finish

void FinishTriggerData::ApplyPropertyChanges() {
    ApplyShape();
    if (!CheckArgument(m_markerPresets, "m_markerPresets", this)) return;
    m_markerPresets->ValidateKey(m_markerPresetKey, "none");
    if (std::exchange(_previousMarkerPresetKey, m_markerPresetKey) != m_markerPresetKey) PlaceMarker();
}

void FinishTriggerData::ApplyShape() const {
    static const Property _Color{"_Color"};
    const struct {
        std::string_view name;
        Collider* collider;
        Renderer* mesh;
    } shapes[] = {{"Cylinder", m_cylinderCollider.Get(), m_cylinderMesh.Get()},
                  {"Cube", m_cubeCollider.Get(), m_cubeMesh.Get()},
                  {"Sphere", m_sphereCollider.Get(), m_sphereMesh.Get()}};
    for (const auto& [name, collider, mesh] : shapes) {
        if (collider) collider->GetObject().SetActive(name == m_shape);
        if (name != m_shape) continue;
        if (m_overlapChecker) m_overlapChecker->SetFinishTriggerCollider(collider);
        if (mesh) MaterialPropertyBlockPool::Get(mesh)->Set(_Color, m_color.WithAlpha(m_opacity));
    }
}

void FinishTriggerData::PlaceMarker() {
    Destroy(std::exchange(_currentMarker, {}).Get());
    Transform& own = GetTransform();
    if (const auto* option = m_markerPresets->TryFind(m_markerPresetKey))
        _currentMarker = option->Data.InstantiatePrefab(own.Position(), own.Rotation(), &own);
}

void FinishTriggerData::CreateControlsUI(SceneObject& parent) {
    DropdownProperty(*this, "Shape", "m_shape", {"Cylinder", "Cube", "Sphere"}, parent);
    RangeProperty(*this, "Opacity", "m_opacity", 0, 1, parent);
    PresetProperty(*this, "Startline Preset", "m_markerPresetKey", m_markerPresets.Get(), parent);
}

void FinishTriggerData::Describe(Type<FinishTriggerData>& t) {
    t.Name("FinishTriggerData").Base<BaseInspectableData>();
    t.Field("m_shape", &FinishTriggerData::m_shape).With(Saveable{"finishTriggerType"});
    t.Field("m_opacity", &FinishTriggerData::m_opacity).With(Saveable{"opacity"});
    t.Field("m_markerPresetKey", &FinishTriggerData::m_markerPresetKey).With(Saveable{"StartLinePresets"});
    t.Field("m_color", &FinishTriggerData::m_color);
    t.Field("m_markerPresets", &FinishTriggerData::m_markerPresets);
    t.Field("m_overlapChecker", &FinishTriggerData::m_overlapChecker);
    t.Field("m_cylinderCollider", &FinishTriggerData::m_cylinderCollider);
    t.Field("m_cubeCollider", &FinishTriggerData::m_cubeCollider);
    t.Field("m_sphereCollider", &FinishTriggerData::m_sphereCollider);
    t.Field("m_cylinderMesh", &FinishTriggerData::m_cylinderMesh);
    t.Field("m_cubeMesh", &FinishTriggerData::m_cubeMesh);
    t.Field("m_sphereMesh", &FinishTriggerData::m_sphereMesh);
    t.Field("_currentMarker", &FinishTriggerData::_currentMarker);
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
    t.Field("triggerBehaviour", &RestartTriggerData::triggerBehaviour).With(Saveable{"trigger_behaviour"});
    t.Field("restartTrigger", &RestartTriggerData::restartTrigger);
}

// ---- Score zones

void ScoreZoneData::OnTriggerEnter(Collider& other) {
    const Body* const body = other.AttachedBody();
    Transform& entered = body ? body->GetTransform() : other.GetTransform().Root();
    const CarController* const truck = entered.Get<CarController>(Where::Below);
    if (truck && truck->trickController)
        Scored.Raise(WholeNumber(m_pointsKey), float(truck->trickController->Score), entered);
}

void ScoreZoneData::CreateControlsUI(SceneObject& parent) {
    DropdownProperty(*this, "Points", "m_pointsKey", {"10", "25", "50", "100", "250", "500", "1000"}, parent);
}

void ScoreZoneData::Describe(Type<ScoreZoneData>& t) {
    t.Name("ScoreZoneData").Base<BaseInspectableData>();
    t.Field("m_pointsKey", &ScoreZoneData::m_pointsKey).With(Saveable{"points"});
}

}  // namespace game
