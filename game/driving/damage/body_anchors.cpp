#include "game/driving/damage/body_anchors.h"

#include <algorithm>

#include "engine/scene/transform.h"
#include "game/driving/damage/dented_mesh.h"

using namespace engine;

namespace game {

static constexpr float AnchorDamageReleaseFraction = 0.85f;

static float Squared(Vec3 v) { return Dot(v, v); }

// The orientation of the triangle between the first three of these corners that still exist.
Quat BodyAnchors::FrameOf(std::span<const uint32_t> corners) const {
    Vec3 points[3];
    int found = 0;
    for (uint32_t corner : corners)
        if (found < 3 && !mesh_.destroyed[corner]) points[found++] = mesh_.vertices[corner];
    const Vec3 along = points[1] - points[0], across = Cross(along, points[2] - points[0]);
    if (found < 3 || Squared(along) < 1e-8f || Squared(across) < 1e-8f) return {};
    return Quat::Look(Normalise(across), Normalise(along));
}

BodyAnchor BodyAnchors::Register(Vec3 worldPoint, int samples, float releaseDistance) {
    Binding binding;
    binding.corners = mesh_.NearestBodyVertices(mesh_.Place().PointToLocal(worldPoint), std::size_t(std::max(samples, 1)));
    if (binding.corners.empty()) return {};
    for (uint32_t corner : binding.corners) binding.restCentre += mesh_.oldVertices[corner] / float(binding.corners.size());
    binding.restFrame = FrameOf(binding.corners);
    binding.releaseDistance = releaseDistance > 0.0001f ? releaseDistance : 0.2f;
    bindings_[++lastId_] = std::move(binding);
    return {lastId_};
}

std::optional<AnchorPose> BodyAnchors::PoseOf(BodyAnchor anchor) {
    const auto found = bindings_.find(anchor.id);
    if (found == bindings_.end()) return {};
    Binding& binding = found->second;
    Vec3 sum;
    float alive = 0, torment = 0;
    for (uint32_t corner : binding.corners) {
        if (mesh_.destroyed[corner]) continue;
        sum += mesh_.vertices[corner];
        torment += mesh_.damage[corner];
        alive++;
    }
    AnchorPose pose;
    if (alive == 0) {
        binding.released = true;
        return pose;
    }
    const Quat frame = FrameOf(binding.corners);
    const float maxDamage = mesh_.settings.maxDamage;
    pose.aliveFraction = alive / float(binding.corners.size());
    pose.localDrift = sum / alive - binding.restCentre;
    pose.localDeltaRotation = frame * Inverse(binding.restFrame);
    pose.stretch01 = Clamp01(Length(pose.localDrift) / binding.releaseDistance);
    pose.worldPosition = mesh_.Place().PointToWorld(sum / alive);
    pose.worldRotation = mesh_.Place().Rotation() * frame;
    binding.released |= Length(pose.localDrift) > binding.releaseDistance;
    binding.released |= maxDamage > 0 && torment / alive / maxDamage >= AnchorDamageReleaseFraction;
    pose.released = binding.released;
    return pose;
}

}  // namespace game
