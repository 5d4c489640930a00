#include "game/levels/objects/zones/gravity_zone.h"

#include "engine/physics/body.h"
#include "game/editor/gizmos/draw.h"
#include "game/editor/inspector/help.h"
#include "game/editor/viewport/selection.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/zones/holds.h"

namespace game {

constexpr Colour WeightlessColor{0.4f, 0.8f, 1}, NormalColor{0.6f, 0.35f, 0.95f}, HeavyColor{0.9f, 0.2f, 0.35f};

static Vec3 Along(GravityZoneData::GravityDirection direction) {
    switch (direction) {
        using enum GravityZoneData::GravityDirection;
        case Up: return Vec3::Up();
        case Forward: return Vec3::Forward();
        case Back: return -Vec3::Forward();
        case Left: return -Vec3::Right();
        case Right: return Vec3::Right();
        default: return -Vec3::Up();
    }
}

Vec3 GravityZoneData::GravityAcceleration() const {
    return GetTransform().DirectionToWorld(Along(direction)) * (strength * Earth);
}

void GravityZoneData::OnTriggerEnter(Collider& other) {
    Body* const body = other.AttachedBody();
    if (!Enabled() || !body || body->Kinematic()) return;
    if (auto* arrived = tracked_.Enter(*body, other)) arrived->hold = WithoutGravity(*body);
}

void GravityZoneData::OnPhysics() {
    tracked_.ForEach([pull = GravityAcceleration()](Body& body) { body.AddForce(pull, Push::Acceleration); });
}

void GravityZoneData::OnEnableStateChanged(bool enabled) {
    if (enabled) return RegisterGizmo();
    UnregisterGizmo();
    tracked_.Clear();
}

void GravityZoneData::ApplyPropertyChanges() {
    static const Property _Color{"_Color"};
    const Colour tint =
        strength <= 1 ? Lerp(WeightlessColor, NormalColor, strength) : Lerp(NormalColor, HeavyColor, (strength - 1) / 2);
    if (visual) MaterialPropertyBlockPool::Get(visual.Get())->Set(_Color, tint.WithAlpha(0.35f));
}

void GravityZoneData::CreateControlsUI(SceneObject& parent) {
    EnumProperty(*this, "Direction", "m_direction", parent);
    RangeProperty(*this, "Strength", "m_strength", MinStrength, MaxStrength, parent);
}

// An arrow through the middle.
void GravityZoneData::OnDrawGizmo() {
    if (!Selection::IsSelected(&GetObject())) return;
    const Transform& zone = GetTransform();
    const Vec3 way = strength > 0 ? Normalise(GravityAcceleration()) : -zone.Up(), scale = zone.WorldScale();
    const float length = 0.6f * std::max({scale.x, scale.y, scale.z});
    const Vec3 tip = zone.Position() + way * (length / 2);
    Vec3 side = Normalise(Cross(way, zone.Forward()));
    if (side == Vec3{}) side = Normalise(Cross(way, zone.Right()));

    Draw::color = NormalColor;
    Draw::Line3D(tip - way * length, tip);
    for (const Vec3 stroke : {side - way, -side - way}) Draw::Line3D(tip, tip + stroke * (0.2f * length));
}

void Describe(Type<GravityZoneData::GravityDirection>& t) {
    using enum GravityZoneData::GravityDirection;
    t.Name("GravityZoneData+GravityDirection").Value("Down", Down).Value("Up", Up).Value("Forward", Forward);
    t.Value("Back", Back).Value("Left", Left).Value("Right", Right);
}

void GravityZoneData::Describe(Type<GravityZoneData>& t) {
    t.Name("GravityZoneData").Base<BaseInspectableData>();
    t.Field("m_direction", &GravityZoneData::direction).With(Saveable{"direction"});
    t.Field("m_strength", &GravityZoneData::strength)
        .With(Saveable{"strength"}, InspectableHelpAttribute{"1 is the usual weight, and 0 none"});
    t.Field("m_visual", &GravityZoneData::visual);
}

}  // namespace game
