#include "game/modes/roam/event_objects.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/physics/collider.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/racingline/flat.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

// Paint that glows a little, so that it can be seen from afar.
static Material& MakePaint() {
    Material& paint = Assets::Load<Material>("Primitives/worn")->Copy();
    paint.SetKeyword("_EMISSION", true);
    return paint;
}
static void Paint(Material& paint, Colour colour) {
    static const Property _Color{"_Color"}, _EmissionColor{"_EmissionColor"};
    paint.Set(_Color, colour.WithAlpha(1));
    paint.Set(_EmissionColor, (colour * 0.35f).WithAlpha(1));
}

static SceneObject& MakeShape(const char* primitive, std::string name, Transform& parent, Material& paint, Vec3 size,
                              float y) {
    SceneObject& shape = Assets::Instantiate(primitive, &parent);
    shape.SetName(std::move(name));
    shape.GetTransform().SetLocalPose(Vec3::Up() * y, {});
    shape.GetTransform().SetLocalScale(size);
    shape.Get<Renderer>()->SetSharedMaterial(&paint);
    return shape;
}

// ---- Zones

void NetworkEventZone::Configure(Vec3 centre, float newRadius, float height, Colour colour, bool disc) {
    if (!IsMine()) return;
    center = centre;
    radius = newRadius;
    platformHeight = height;
    discPlatform = disc;
    colorPacked = PackColor(colour);
}

void NetworkEventZone::Relocate(Vec3 centre, int newSegment) {
    if (IsMine()) center = centre, segment = newSegment;
}
void NetworkEventZone::SetRadius(float newRadius) {
    if (IsMine()) radius = newRadius;
}
bool NetworkEventZone::Contains(Vec3 point) const { return FlatDistance(point, center) <= radius; }

uint32_t NetworkEventZone::PackColor(Colour colour) {
    const Colour32 c(colour);
    return uint32_t(c.r) << 24 | uint32_t(c.g) << 16 | uint32_t(c.b) << 8 | c.a;
}
Colour NetworkEventZone::ZoneColour() const {
    const uint32_t c = colorPacked;
    return Colour32(uint8_t(c >> 24), uint8_t(c >> 16), uint8_t(c >> 8), uint8_t(c));
}

void NetworkEventZone::OnSpawned() { GetTransform().SetPosition(center); }

void NetworkEventZone::OnUpdate() {
    if (!Network()) return;
    GetTransform().SetPosition(center);
    if (appliedHeight_ != platformHeight || appliedDisc_ != discPlatform || (platform_ && !Near(appliedRadius_, radius)))
        ApplyPlatform();
}

// Makes the deck of the zone. It reaches a little beyond the zone, and its top is at the zone's height.
void NetworkEventZone::ApplyPlatform() {
    constexpr float kBeyond = 2.2f;
    const bool wanted = platformHeight > 0.01f, disc = discPlatform;
    if (platform_ && (!wanted || disc != appliedDisc_)) Destroy(std::exchange(platform_, nullptr).Get());
    appliedHeight_ = platformHeight, appliedDisc_ = disc, appliedRadius_ = radius;
    if (!wanted) return;
    const float across = kBeyond * radius;
    if (!paint_) paint_ = &MakePaint();
    Paint(*paint_, ZoneColour());
    if (!platform_)
        platform_ = disc ? &MakeShape("Primitives/Cylinder", "ZoneDisc", GetTransform(), *paint_, Vec3::One(), -0.5f)
                         : &MakeShape("Primitives/Cube", "ZonePlatform", GetTransform(), *paint_, Vec3::One(), -0.2f);
    platform_->GetTransform().SetLocalScale(disc ? Vec3{across, 0.5f, across} : Vec3{across, 0.4f, across});
}

void NetworkEventZone::OnDestroy() { Destroy(paint_.Get()); }

void NetworkEventZone::Describe(Type<NetworkEventZone>& t) {
    t.Name("MultiplayerFusion.NetworkEventZone").Base<NetworkBehaviour>();
}

// ---- Props

static constexpr float kCarryHeight = 3.5f, kFollowSharpness = 12;  // metres above the truck; a second

void NetworkEventProp::Configure(EventPropKind newKind, EventRole newRole, float newRadius, bool newSolid) {
    if (!IsMine()) return;
    kind = newKind;
    role = newRole;
    radius = newRadius;
    solid = newSolid;
    position = GetTransform().Position();
}

void NetworkEventProp::MoveTo(Vec3 where, float newYaw) {
    if (!IsMine()) return;
    carrier = NetworkId();
    position = where;
    yaw = newYaw;
}

void NetworkEventProp::AttachTo(const NetworkTruck* truck) {
    if (IsMine() && truck && truck->Network()) carrier = truck->Network()->Id();
}
void NetworkEventProp::Drop() { Drop(GetTransform().Position()); }
void NetworkEventProp::Drop(Vec3 where) {
    if (IsMine()) position = where, carrier = NetworkId();
}
void NetworkEventProp::SetHidden(bool now) {
    if (IsMine() && hidden != now) hidden = now;
}

bool NetworkEventProp::Touches(Vec3 point, float extra) const {
    return !hidden && FlatDistance(point, GetTransform().Position()) <= radius + extra;
}

void NetworkEventProp::OnSpawned() {
    if (IsMine()) position = GetTransform().Position();
    else GetTransform().SetPosition(position);
}

void NetworkEventProp::OnUpdate() {
    if (!Network()) return;
    const NetworkObject* const truck = carrier.Get() ? Network()->Session().Find(carrier) : nullptr;
    const Vec3 target = truck ? truck->GetTransform().Position() + Vec3::Up() * kCarryHeight : position.Get();
    const Vec3 now = GetTransform().Position();
    GetTransform().SetPose(Lerp(now, target, 1 - std::exp(-kFollowSharpness * Time::Delta())),
                           Quat::AngleAxis(yaw, Vec3::Up()));
    if (plainShape) BuildShape();
    if (const bool shown = plainShape && !hidden; shape_ && shape_->ActiveSelf() != shown) shape_->SetActive(shown);
}

void NetworkEventProp::BuildShape() {
    if (builtKind_ != int(kind.Get()) || builtSolid_ != solid || !Near(builtRadius_, radius)) {
        Destroy(shape_.Get());
        builtKind_ = int(kind.Get()), builtSolid_ = solid, builtRadius_ = radius;
        if (!paint_) paint_ = &MakePaint();
        const float r = std::max(radius.Get(), 0.5f);
        const struct {
            const char* primitive;
            Vec3 size;
            float y;
        } shape = [&]() -> decltype(shape) {
            switch (kind) {
                case EventPropKind::Flag: return {"Primitives/Capsule", {0.4f, 1.5f * r, 0.4f}, 1.5f * r};
                case EventPropKind::Crate: return {"Primitives/Cube", Vec3::One() * 1.4f * r, 0.7f * r};
                case EventPropKind::Hazard: return {"Primitives/Cylinder", {2 * r, 0.6f, 2 * r}, 0.6f};
                case EventPropKind::Pillar: return {"Primitives/Cylinder", {r, 4, r}, 4};
                default: return {"Primitives/Sphere", Vec3::One() * 1.2f * r, r};
            }
        }();
        shape_ = &MakeShape(shape.primitive, "EventPropVisual", GetTransform(), *paint_, shape.size, shape.y);
        if (Collider* const collider = shape_->Get<Collider>(); collider && !builtSolid_) Destroy(collider);
        paintedRole_ = -1;
    }
    if (std::exchange(paintedRole_, int(role.Get())) != int(role.Get())) Paint(*paint_, EventPalette::Of(role));
}

void NetworkEventProp::OnDestroy() { Destroy(paint_.Get()); }

void NetworkEventProp::Describe(Type<NetworkEventProp>& t) {
    t.Name("MultiplayerFusion.NetworkEventProp").Base<NetworkBehaviour>();
}

// ---- Templates

static const SceneObject* LoadTemplate(const char* path) {
    const SceneObject* const found = Assets::Load<SceneObject>(path);
    if (!found) Log::Warning(std::string("[FreeroamEvents] There is no template ") + path);
    return found;
}
const SceneObject* FreeroamEventPrefabs::Zone() { return LoadTemplate("Events/NetworkEventZone"); }
const SceneObject* FreeroamEventPrefabs::Prop() { return LoadTemplate("Events/NetworkEventProp"); }

}  // namespace game
