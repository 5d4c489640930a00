#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/maths.h"

namespace game {

class DentedMesh;

// Ties a point to a few corners of one DamageTarget: a flag or a tarp follows the dents, and lets go with the metal.
struct BodyAnchor {
    int id = 0;  // only the target itself knows what this number means

    bool IsValid() const { return id != 0; }
};

struct AnchorPose {
    engine::Vec3 worldPosition;
    engine::Quat worldRotation;
    // localDrift and localDeltaRotation: how far the anchor has moved and turned since it was bound, in the mesh's space
    engine::Vec3 localDrift;
    engine::Quat localDeltaRotation;
    float stretch01 = 1;      // how far it is stretched: at 1, the anchor lets go
    float aliveFraction = 0;  // share of its corners that are still part of the mesh
    bool released = true;
};

// Keeps all anchors on one mesh.
class BodyAnchors {
public:
    explicit BodyAnchors(const DentedMesh& mesh) : mesh_(mesh) {}

    // an anchor that isn't valid means that the metal there is gone
    BodyAnchor Register(engine::Vec3 worldPoint, int samples, float releaseDistance);
    std::optional<AnchorPose> PoseOf(BodyAnchor);
    void Release(BodyAnchor anchor) { bindings_.erase(anchor.id); }

private:
    struct Binding {
        std::vector<uint32_t> corners;  // the nearest first
        engine::Vec3 restCentre;
        engine::Quat restFrame;
        float releaseDistance = 0;
        bool released = false;
    };
    engine::Quat FrameOf(std::span<const uint32_t> corners) const;

    const DentedMesh& mesh_;
    std::map<int, Binding> bindings_;
    int lastId_ = 0;
};

}  // namespace game
