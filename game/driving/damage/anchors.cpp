// What sits on a mesh that dents.
#include <algorithm>

#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"

using namespace engine;

namespace game {

static constexpr float AnchorDamageReleaseFraction = 0.85f;

static float Squared(Vec3 v) { return Dot(v, v); }

std::vector<uint32_t> DamageTarget::NearestBodyVertices(Vec3 point, std::size_t most) const {
    std::vector<uint32_t> nearest;
    const auto away = [&](uint32_t i) { return Squared(vertices[i] - point); };
    for (uint32_t i = 0; i < vertices.size(); i++) {
        if (destroyed[i] || (nearest.size() == most && away(i) >= away(nearest.back()))) continue;
        nearest.insert(std::ranges::upper_bound(nearest, away(i), {}, away), i);
        if (nearest.size() > most) nearest.pop_back();
    }
    return nearest;
}

// How the first three of these corners that are still there lie to each other.
Quat DamageTarget::FrameOf(std::span<const uint32_t> corners) const {
    Vec3 points[3];
    int found = 0;
    for (uint32_t corner : corners)
        if (found < 3 && !destroyed[corner]) points[found++] = vertices[corner];
    const Vec3 along = points[1] - points[0], across = Cross(along, points[2] - points[0]);
    if (found < 3 || Squared(along) < 1e-8f || Squared(across) < 1e-8f) return {};
    return Quat::Look(Normalise(across), Normalise(along));
}

BodyAnchor DamageTarget::RegisterAnchor(Vec3 worldPoint, int samples, float releaseDistance) {
    if (!Prepare()) return {};
    AnchorBinding binding;
    binding.verts = NearestBodyVertices(GetTransform().PointToLocal(worldPoint), std::size_t(std::max(samples, 1)));
    if (binding.verts.empty()) return {};
    for (uint32_t corner : binding.verts) binding.restCentroidLocal += oldVertices[corner] / float(binding.verts.size());
    binding.restFrameLocal = FrameOf(binding.verts);
    binding.releaseDist = releaseDistance > 0.0001f ? releaseDistance : 0.2f;
    _bodyAnchors[++_nextAnchorId] = std::move(binding);
    return {_nextAnchorId};
}

std::optional<AnchorPose> DamageTarget::TryGetAnchor(BodyAnchor anchor) {
    const auto found = _bodyAnchors.find(anchor.Id);
    if (found == _bodyAnchors.end()) return {};
    AnchorBinding& binding = found->second;
    Vec3 sum;
    float alive = 0, torment = 0;
    for (uint32_t corner : binding.verts) {
        if (destroyed[corner]) continue;
        sum += vertices[corner];
        torment += damage[corner];
        alive++;
    }
    AnchorPose pose;
    if (alive == 0) {
        binding.released = true;
        return pose;
    }
    const Quat frame = FrameOf(binding.verts);
    pose.aliveFraction = alive / float(binding.verts.size());
    pose.localDrift = sum / alive - binding.restCentroidLocal;
    pose.localDeltaRotation = frame * Inverse(binding.restFrameLocal);
    pose.stretch01 = Clamp01(Length(pose.localDrift) / binding.releaseDist);
    pose.worldPosition = GetTransform().PointToWorld(sum / alive);
    pose.worldRotation = GetTransform().Rotation() * frame;
    binding.released |= Length(pose.localDrift) > binding.releaseDist;
    binding.released |= maxDamage > 0 && torment / alive / maxDamage >= AnchorDamageReleaseFraction;
    pose.released = binding.released;
    return pose;
}

bool DamageTarget::IsOverDestroyedRegion(Vec3 worldPoint, float radius) const {
    const Vec3 point = GetTransform().PointToLocal(worldPoint);
    bool overHole = false;
    for (std::size_t i = 0; i < vertices.size(); i++) {
        if (Squared((destroyed[i] ? oldVertices[i] : vertices[i]) - point) > radius * radius) continue;
        if (!destroyed[i]) return false;
        overHole = true;
    }
    return overHole;
}

std::optional<float> DamageTarget::TryNearestVertexDistanceSqr(Vec3 worldPoint) {
    if (!Prepare()) return {};
    const Vec3 point = GetTransform().PointToLocal(worldPoint);
    const std::vector<uint32_t> nearest = NearestBodyVertices(point, 1);
    if (nearest.empty()) return {};
    return Squared(vertices[nearest[0]] - point);
}

}  // namespace game
