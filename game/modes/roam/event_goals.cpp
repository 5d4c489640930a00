#include "game/modes/roam/event_goals.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "engine/assets/assets.h"
#include "engine/render/lines.h"
#include "engine/render/material.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/label.h"
#include "game/driving/racingline/flat.h"

using namespace engine;

namespace game {

// ---- Waypoints

void NetworkEventWaypoint::Configure(float newRadius, int newIndex, Vec3 direction) {
    if (IsMine()) radius = newRadius, index = newIndex, gateDir = direction;
}
bool NetworkEventWaypoint::Reached(Vec3 point) const { return FlatDistance(point, GetTransform().Position()) <= radius; }

LineRenderer& NetworkEventWaypoint::AddLine(const char* name) {
    auto& line = SceneObject::Create(name, &GetTransform()).Add<LineRenderer>();
    line.inWorld = false;
    line.SetSharedMaterial(Assets::Load<Material>("Sprites/Default"));
    line.SetCastShadows(Shadows::Off);
    return line;
}

void NetworkEventWaypoint::OnUpdate() {
    if (!Network()) return;
    if (!ring_) {
        ring_ = &AddLine("WaypointRing");
        ring_->loop = true;
        ring_->look = {.width = Curve::Constant(0.55f), .colours = {{{kEventGoalColour, 0}}, {{0.5f, 0}}}, .caps = 2};
        LineRenderer& beam = AddLine("WaypointBeam");
        beam.look = {
            .width = Curve::Linear(0, 1.6f, 1, 0.45f), .colours = {{{kEventGoalColour, 0}}, {{0.4f, 0}, {0, 1}}}, .caps = 4};
        beam.SetPoints(std::array{Vec3::Up() * 0.2f, Vec3::Up() * 16});
    }
    if (const float r = std::max(radius.Get(), 2.f); !Near(r, drawnRadius_)) {
        std::array<Vec3, 48> points;
        for (std::size_t i = 0; i < points.size(); i++) {
            const float angle = float(i) / float(points.size()) * 2 * std::numbers::pi_v<float>;
            points[i] = {r * std::cos(angle), 0.4f, r * std::sin(angle)};
        }
        ring_->SetPoints(points);
        drawnRadius_ = r;
    }
    if (!hasGate_ && gateFlag && radius > 0.5f && Length(gateDir.Get()) > 0.03f) BuildGate();
}

void NetworkEventWaypoint::BuildGate() {
    hasGate_ = true;
    const Vec3 ahead = Normalise(gateDir.Get()), side = Normalise(Cross(Vec3::Up(), ahead));
    for (const float at : {radius.Get(), -radius.Get()}) {
        Transform& flag = Instantiate(*gateFlag, &GetTransform()).GetTransform();
        flag.SetLocalPose(side * at, Quat::Look(ahead));
        flag.SetLocalScale(flag.LocalScale() * gateFlagScale);
    }
}

void NetworkEventWaypoint::Describe(Type<NetworkEventWaypoint>& t) {
    t.Name("MultiplayerFusion.NetworkEventWaypoint").Base<NetworkBehaviour>();
    t.Field("gateFlag", &NetworkEventWaypoint::gateFlag);
    t.Field("gateFlagScale", &NetworkEventWaypoint::gateFlagScale);
}

// ---- Collectibles

std::string_view NetworkEventCollectible::Letter() const {
    static constexpr std::string_view kLetters[] = {"", "K", "R", "B"};
    return kLetters[std::size_t(kind.Get()) % std::size(kLetters)];
}
int NetworkEventCollectible::LetterBit() const { return Letter().empty() ? 0 : 1 << (int(kind.Get()) - 1); }

void NetworkEventCollectible::Configure(CollectibleKind newKind, float newRadius) {
    if (IsMine()) kind = newKind, radius = newRadius;
}
bool NetworkEventCollectible::TryCollect() {
    if (IsMine()) collected = true;
    return IsMine();
}
void NetworkEventCollectible::Respawn() {
    if (IsMine()) collected = false;
}
bool NetworkEventCollectible::Touched(Vec3 point) const {
    return !collected && Distance(point, GetTransform().Position()) <= radius;
}

void NetworkEventCollectible::OnUpdate() {
    if (!Network()) return;
    if (!written_ && !Letter().empty())
        if (auto* const label = Get<ui::sprite::Label>(Where::Below, Inactive::Include))
            label->Set(Letter()), written_ = true;
    if (std::exchange(shown_, !collected) == !collected) return;
    for (Transform* const part : GetTransform().Children()) part->GetObject().SetActive(shown_);
}

void NetworkEventCollectible::Describe(Type<NetworkEventCollectible>& t) {
    t.Name("MultiplayerFusion.NetworkEventCollectible").Base<NetworkBehaviour>();
}

}  // namespace game
