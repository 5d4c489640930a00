#include "game/levels/objects/zones/magnet.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "game/editor/gizmos/draw.h"
#include "game/editor/inspector/help.h"
#include "game/editor/play_mode.h"
#include "game/editor/viewport/selection.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/tools/gizmos.h"
#include "game/levels/objects/zones/holds.h"

namespace game {

void PhysicsMagnetData::OnAwake() {
    triggerCollider_ = &GetObject().GetOrAdd<BoxCollider>();
    triggerCollider_->SetTrigger(true);
    triggerCollider_->SetSize(zoneSize);
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &PhysicsMagnetData::OnPlayModeChanged);
}

void PhysicsMagnetData::OnEnableStateChanged(bool enabled) {
    if (enabled) return RegisterGizmo();
    UnregisterGizmo();
    affectedObjects_.Clear();
}

void PhysicsMagnetData::OnPlayModeChanged(bool playing) {
    if (!playing) affectedObjects_.Clear();
}

void PhysicsMagnetData::OnTriggerEnter(Collider& other) {
    Body* const body = Enabled() ? other.AttachedBody() : nullptr;
    auto* const arrived = body ? affectedObjects_.Enter(*body, other) : nullptr;
    if (arrived && affectGravity) arrived->hold = WithoutGravity(*body);
}

void PhysicsMagnetData::OnPhysics() {
    affectedObjects_.ForEach([this](Body& body) { ApplyMagnetForce(body); });
}

// ---- Forces

Vec3 PhysicsMagnetData::Flow() const { return GetTransform().Forward() * (reverseDirection ? -1.f : 1.f); }

Vec3 PhysicsMagnetData::GetNearestPointOnCenterLine(Vec3 point) const {
    const float half = std::abs(zoneSize.z) / 2;
    return GetTransform().PointToWorld({0, 0, std::clamp(GetTransform().PointToLocal(point).z, -half, half)});
}

void PhysicsMagnetData::ApplyMagnetForce(Body& body) const {
    if (magnetMode == MagnetMode::DirectionalFlow) return Carry(body);
    if (magnetMode != MagnetMode::Attract && magnetMode != MagnetMode::Repel) return;
    const Vec3 place = body.GetTransform().Position();
    if (magnetStrength <= 0 || !Bounds{{}, zoneSize / 2}.Contains(GetTransform().PointToLocal(place))) return;
    const Vec3 towards = Normalise(GetTransform().Position() - place);
    body.AddForce((magnetMode == MagnetMode::Attract ? towards : -towards) * magnetStrength, Push::Acceleration);
}

void PhysicsMagnetData::Carry(Body& body) const {
    const Vec3 flow = Flow(), place = body.GetTransform().Position(), fromLine = place - GetNearestPointOnCenterLine(place);
    const Vec3 way = Length(fromLine) > 0.1f ? Normalise(flow - Normalise(fromLine)) : flow;
    if (way == Vec3{}) return;
    body.AddForce(way * magnetStrength, Push::Acceleration);
    if (alignmentTorque > 0) Align(body, fromLine);
    if (assistBoost <= 0 || Length(body.Velocity()) >= minBoostSpeed) return;
    const float steepness = 1 + 1.5f * std::abs(flow.y);
    body.AddForce(flow * (assistBoost * steepness * std::max(magnetStrength, 1.f)), Push::Acceleration);
}

void PhysicsMagnetData::Align(Body& body, Vec3 fromLine) const {
    const Vec3 up = Normalise(fromLine);
    const Quat turn = Quat::Look(Flow(), up == Vec3{} ? Vec3::Up() : up) * Inverse(body.GetTransform().Rotation());
    const float degrees = DeltaAngle(0, 2 * std::acos(std::clamp(turn.w, -1.f, 1.f)) / kRadians);
    if (std::abs(degrees) <= 0.01f) return;
    const float torque = std::clamp(degrees, -90.f, 90.f) * alignmentTorque * float(Time::FixedStep());
    body.AddTorque(Normalise(Vec3{turn.x, turn.y, turn.z}) * torque);
}

// ---- In the editor

void PhysicsMagnetData::ApplyPropertyChanges() {
    if (triggerCollider_) triggerCollider_->SetSize(zoneSize);
}

void PhysicsMagnetData::CreateControlsUI(SceneObject& parent) {
    EnumProperty(*this, "Magnet Mode", "m_magnetMode", parent);
    RangeProperty(*this, "Magnet Strength", "m_magnetStrength", 0, 100, parent);
    RangeProperty(*this, "Alignment Torque", "m_alignmentTorque", 0, 100, parent);
    RangeProperty(*this, "Assist Boost", "m_assistBoost", 0, 10, parent);
    RangeProperty(*this, "Min Boost Speed", "m_minBoostSpeed", 20, 50, parent);
    ToggleProperty(*this, "Affect Gravity", "m_affectGravity", parent);
}

void PhysicsMagnetData::OnDrawGizmo() {
    if (!triggerCollider_ || !Selection::IsSelected(&GetObject())) return;
    const Transform& zone = GetTransform();
    DrawGuideBox(zone, triggerCollider_->Centre(), triggerCollider_->Size());
    Draw::color = kGizmoYellow;
    Draw::Line3D(zone.PointToWorld({0, 0, -zoneSize.z / 2}), zone.PointToWorld({0, 0, zoneSize.z / 2}));

    if (magnetMode == MagnetMode::DirectionalFlow) {
        Draw::color = {0, 1, 1};
        const Vec3 flow = Flow(), side = Normalise(Cross(flow, Vec3::Up()));
        for (const float along : {-0.3f, 0.f, 0.3f}) {
            const Vec3 tip = zone.PointToWorld({0, 0, along * zoneSize.z}) + flow * 2;
            for (const Vec3 stroke : {flow * 2, (flow + side) / 2, (flow - side) / 2}) Draw::Line3D(tip, tip - stroke);
        }
        return;
    }
    Draw::color = magnetMode == MagnetMode::Repel ? Colour{1, 0, 0, 0.8f} : Colour{0, 0, 1, 0.8f};
    for (float degrees = 0; degrees < 360; degrees += 45) {
        const Vec3 spoke{std::cos(degrees * kRadians), std::sin(degrees * kRadians), 0};
        Draw::Line3D(zone.Position(), zone.PointToWorld(spoke * zoneSize * 0.4f));
    }
}

void Describe(Type<MagnetMode>& t) {
    using enum MagnetMode;
    t.Name("VYRGames.RuntimeEditor.MagnetMode");
    t.Value("Attract", Attract).Value("Repel", Repel).Value("DirectionalFlow", DirectionalFlow);
}

void PhysicsMagnetData::Describe(Type<PhysicsMagnetData>& t) {
    t.Name("VYRGames.RuntimeEditor.PhysicsMagnetData").Base<BaseInspectableData>();
    t.Field("m_magnetMode", &PhysicsMagnetData::magnetMode).With(Saveable{"magnetMode"});
    t.Field("m_magnetStrength", &PhysicsMagnetData::magnetStrength)
        .With(Saveable{"magnetStrength"}, InspectableHelpAttribute{"How hard it pulls, pushes or carries"});
    t.Field("m_alignmentTorque", &PhysicsMagnetData::alignmentTorque)
        .With(Saveable{"alignmentTorque"},
              InspectableHelpAttribute{"Turns trucks along the flow, with their wheels to its middle"});
    t.Field("m_assistBoost", &PhysicsMagnetData::assistBoost)
        .With(Saveable{"assistBoost"}, InspectableHelpAttribute{"Pushes slow trucks on, in a flow"});
    t.Field("m_minBoostSpeed", &PhysicsMagnetData::minBoostSpeed)
        .With(Saveable{"minBoostSpeed"},
              InspectableHelpAttribute{"Only those that are slower than this are pushed on (m/s)"});
    t.Field("m_affectGravity", &PhysicsMagnetData::affectGravity).With(Saveable{"affectGravity"});
    t.Field("m_reverseDirection", &PhysicsMagnetData::reverseDirection).With(Saveable{"reverseDirection"});
    t.Field("m_showDebugGizmos", &PhysicsMagnetData::showDebugGizmos).With(Saveable{"showDebugGizmos"});
    t.Field("m_zoneSize", &PhysicsMagnetData::zoneSize).With(Saveable{"zoneSize"});
}

}  // namespace game
