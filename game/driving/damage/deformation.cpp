// The dent itself, and how it comes to be seen.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/crumple.h"
#include "game/driving/damage/crush_collider.h"
#include "game/driving/damage/damage_target.h"

using namespace engine;

namespace game {

static constexpr float kStill = 1e-10f;  // a square: less is no move

static bool IsSound(Vec3 v) { return std::isfinite(Dot(v, v)); }

// How strongly something acts at a distance: 1 at the middle, nothing any more at the square of the radius.
namespace {
struct Falloff {
    Falloff(float radius, float toWorld) : perMetre(toWorld / (radius * toWorld * radius * toWorld)), reach(1.5f * radius) {}
    float At(float distance) const { return Clamp01(1 - distance * perMetre); }

    float perMetre, reach;
};
}  // namespace

bool DamageTarget::DeformMesh(const Hit& asked, DentMode how) {
    // Hits come from files and from other players, too.
    const Vec3 all[] = {asked.position, asked.direction, asked.normal, asked.velocity, {asked.power, 0, 0}};
    if (!std::ranges::all_of(all, IsSound) || !Prepare()) return false;
    Hit hit = asked;
    if (Dot(hit.direction, hit.direction) > 1) hit.direction = Normalise(hit.direction);
    hit.childId = childId;
    if (!how.destroyPieces) {
        hits.push_back(hit);
        OnHitRecorded.Raise(hit);
    }

    _deformSeq++;
    const bool dented = DentCorners(hit, how);
    const Falloff dent(deformRadius, _toWorld);
    const Vec3 push = hit.direction * (std::clamp(hit.power, 0.f, maxSingleForce) * _toLocal);
    const float floor = stopAtLowestPoint ? lowestPoint + stopAtLowestPointOffset : -kInfinity;
    for (const auto& solid : solids)
        solid->Press(GetTransform(), {hit.position, push, dent.perMetre, dent.reach, maxDeform * _toLocal, floor});
    const bool tore = usePieces && (!suppressStructuralDamage || ReplayClock >= 0) && Tear(hit, how);
    UpdateSeamAnchors(tore);
    FallAwayWhenDue();

    animating = true;
    animationBypassed = how.bypassAnimation;
    if (flexMaterial && body) _rattleArmed = true;
    SetEnabled(true);
    if (dented || tore) OnDeformed.Raise();
    return dented;
}

bool DamageTarget::DentCorners(const Hit& hit, DentMode how) {
    const float force = std::clamp(hit.power, 0.f, maxSingleForce), signedForce = how.reverse ? -force : force;
    const Falloff dent(deformRadius, _toWorld), wear(decalRadius, _toWorld), flex(flexRadius, _toWorld);
    const CrumpledDent crumpled(hit.position, hit.direction, deformRadius);
    const float floor = lowestPoint + stopAtLowestPointOffset;
    const float reach = std::max(1.25f * dent.reach, useFlex ? flex.reach : 0);
    bool didDamage = false;

    for (std::size_t i = 0; i < oldVertices.size(); i++) {
        const Vec3 away = oldVertices[i] - hit.position;
        const float squared = Dot(away, away);
        if (squared > reach * reach) continue;
        const float distance = std::sqrt(squared);
        Colour& colour = colors[i];
        if (useFlex && distance <= flex.reach) colour.b -= flex.At(distance) * signedForce * 10;
        (chassisDamage ? colour.a : colour.g) -= wear.At(distance) * signedForce * 5;
        swapColours = true;

        if (distance > dent.reach || deform[i] >= maxDeform) continue;
        const float amount = std::clamp(dent.At(distance) * force * colour.r, 0.f, maxDeform - deform[i]);
        if (amount <= 0) continue;
        totalDamage[i] = true;
        deform[i] += amount;
        const Vec3 before = vertices[i];
        if (!stopAtLowestPoint || oldVertices[i].y > floor) {
            vertices[i] += crumpled.Offset(oldVertices[i], amount * _toLocal);
            if (stopAtLowestPoint)
                vertices[i].y = std::min(std::max(vertices[i].y, CrushedHeight(oldVertices[i], floor)), oldVertices[i].y);
        }
        const Vec3 moved = vertices[i] - before;
        if (Dot(moved, moved) <= kStill) continue;
        animateVerticeAdded[i] = didDamage = true;
        if (BurstSpring && !how.bypassAnimation) vertVelocity[i] += hit.direction * (amount * BurstImpulse * _toLocal);
    }
    return didDamage;
}

// Brings what is shown closer to the dented shape.
void DamageTarget::UpdateAnimation() {
    animating = false;
    const float seconds = std::min(Time::Delta(), 0.033f);
    const float damping = std::exp(-std::max(SpringDamping, 0.f) * seconds);
    const float ease = 1 - std::exp(-std::max(crushEaseRate, 0.01f) * Time::Delta());
    for (std::size_t i = 0; i < vertices.size(); i++) {
        if (!animateVerticeAdded[i]) continue;
        animateVerticeAdded[i] = MoveCorner(i, seconds, damping, ease);
        if (animateVerticeAdded[i]) animating = true;
    }
    if (!solids.empty() && solids[0]->EaseSurface(_colliderRidden ? ease : 1)) animating = true;
    Upload();
}

bool DamageTarget::MoveCorner(std::size_t i, float seconds, float damping, float ease) {
    const Vec3 left = vertices[i] - currentVertices[i];
    if (!animationBypassed && BurstSpring && !_colliderRidden) {
        Vec3& velocity = vertVelocity[i];
        velocity = (velocity + left * (SpringStiffness * seconds)) * damping;
        currentVertices[i] += velocity * seconds;
        if (Dot(left, left) >= 1e-8f || Dot(velocity, velocity) >= 1e-8f) return true;
    } else if (!animationBypassed) {
        const float step = _colliderRidden ? Length(left) * ease : Time::Delta() * std::max(animateSpeed, 1.f);
        currentVertices[i] = MoveTowards(currentVertices[i], vertices[i], step);
        if (!Near(currentVertices[i], vertices[i])) return true;
    }
    currentVertices[i] = vertices[i];
    vertVelocity[i] = {};
    return false;
}

void DamageTarget::Upload() {
    MeshData& data = mesh->Edit(Channels::Points | Channels::Normals);
    data.points = currentVertices;
    shading.Turn(currentVertices, data.normals);
    if (!animating) mesh->RecalculateBox();
    if (trianglesChanged) mesh->Edit(Channels::Indices).indices = torn.Left();
    trianglesChanged = false;
    if (!swapColours || painted) return;
    swapColours = false;
    std::vector<Colour32>& shown = mesh->Edit(Channels::Colours).colours;
    shown.resize(colors.size());
    std::ranges::transform(colors, shown.begin(), [](Colour c) { return Colour32(c); });
}

}  // namespace game
