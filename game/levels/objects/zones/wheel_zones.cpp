#include "game/levels/objects/zones/wheel_zones.h"

#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheels.h"
#include "game/editor/inspector/help.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/zones/holds.h"

namespace game {

static Wheels* TryGetWheels(const Collider& collider) {
    const TruckRoot* const truck = TruckOf(collider);
    return truck ? truck->wheels.Get() : nullptr;
}

// ---- Grip

void GripZoneData::OnTriggerEnter(Collider& other) {
    Wheels* const wheels = Enabled() ? TryGetWheels(other) : nullptr;
    if (!wheels) return;
    if (auto* arrived = trucks_.Enter(*wheels, other)) arrived->hold = WithGrip(*wheels, grip);
}

void GripZoneData::OnEnableStateChanged(bool enabled) {
    if (!enabled) trucks_.Clear();
}

void GripZoneData::ApplyPropertyChanges() {
    constexpr Colour SlipperyColor{0.3f, 0.7f, 1}, NeutralColor{0.8f, 0.8f, 0.8f}, GrippyColor{1, 0.45f, 0.2f};
    static const Property _Color{"_Color"};
    const Colour tint = grip < 1 ? Lerp(SlipperyColor, NeutralColor, (grip - MinGrip) / (1 - MinGrip))
                                 : Lerp(NeutralColor, GrippyColor, grip - 1);
    if (visual) MaterialPropertyBlockPool::Get(visual.Get())->Set(_Color, tint.WithAlpha(0.4f));
}

void GripZoneData::CreateControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Grip", "m_grip", MinGrip, MaxGrip, parent);
}

void GripZoneData::Describe(Type<GripZoneData>& t) {
    t.Name("GripZoneData").Base<BaseInspectableData>();
    t.Field("m_grip", &GripZoneData::grip)
        .With(Saveable{"grip"}, InspectableHelpAttribute{"Below 1 it is slippery; above 1 tyres hold better"});
    t.Field("m_visual", &GripZoneData::visual);
}

// ---- Loops

void LoopAssistZone::OnTriggerEnter(Collider& other) {
    Wheels* const wheels = Enabled() ? TryGetWheels(other) : nullptr;
    if (!wheels) return;
    if (auto* arrived = trucks_.Enter(*wheels, other)) arrived->hold = WithLoopAssist(*wheels, strength);
}

void LoopAssistZone::Describe(Type<LoopAssistZone>& t) {
    t.Name("LoopAssistZone").Base<Behaviour>();
    t.Field("m_strength", &LoopAssistZone::strength);
}

void LoopAssistZoneData::ApplyPropertyChanges() {
    if (zone) zone->strength = strength;
}

void LoopAssistZoneData::CreateControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Strength", "m_strength", MinStrength, MaxStrength, parent);
}

void LoopAssistZoneData::Describe(Type<LoopAssistZoneData>& t) {
    t.Name("LoopAssistZoneData").Base<BaseInspectableData>();
    t.Field("m_strength", &LoopAssistZoneData::strength)
        .With(Saveable{"strength"},
              InspectableHelpAttribute{"Presses trucks onto steep ground, so that they get round a loop"});
    t.Field("m_zone", &LoopAssistZoneData::zone);
}

Vec3 LoopSpline::EvaluatePosition(float t) const {
    if (controlPoints.empty()) return GetTransform().Position();
    const std::size_t i = std::size_t(std::max(TruncateToInt(t), 0));
    if (i + 1 >= controlPoints.size()) return controlPoints.back()->Position();
    return Lerp(controlPoints[i]->Position(), controlPoints[i + 1]->Position(), t - float(i));
}

float LoopSpline::GetNearestPoint(Vec3 position, int samplesPerSegment) const {
    if (samplesPerSegment < 1) return 0;
    float best = 0, least = kInfinity;
    for (int sample = 0; sample <= (int(controlPoints.size()) - 1) * samplesPerSegment; sample++) {
        const float t = float(sample) / float(samplesPerSegment), distance = Distance(EvaluatePosition(t), position);
        if (distance < least) least = distance, best = t;
    }
    return best;
}

void LoopSpline::Describe(Type<LoopSpline>& t) {
    t.Name("LoopSpline").Base<Behaviour>();
    t.Field("controlPoints", &LoopSpline::controlPoints);
}

}  // namespace game
