#pragma once

#include <optional>

#include "engine/core/maths.h"
#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"

namespace game {

// Films the truck of the TruckPosePreview from its side into a texture, with a transparent background. It exists as long as
// its object.
class TruckLivePreviewRenderer final : public engine::Behaviour {
public:
    static constexpr float OrbitMaxDeg = 45, OrbitLerpSeconds = 0.5f;

    static TruckLivePreviewRenderer& Begin(engine::Transform& truck, int width, int height);

    engine::Ref<engine::RenderTexture> target;
    engine::Vec2 pivotBias;  // moves the picture's middle right and up, in radii of the truck

    engine::Vec2 Orbit() const { return orbit_; }  // yaw and pitch, degrees
    void AdjustOrbit(float yaw, float pitch);
    void ResetOrbit();                       // turns gradually back to the first view, and forgets the pivot
    void SetOrbitPivot(engine::Vec3 point);  // the camera looks at this point from now on, from the same distance as before
    void ClearOrbitPivot() { pivot_.reset(); }

    void OnLateUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kAfterOthers;  // after the components that pose the truck
    static void Describe(engine::Type<TruckLivePreviewRenderer>&);

private:
    struct Pivot {
        engine::Vec3 point;
        float distance;  // metres for a distance multiplier of 1
    };
    engine::Task<void> EaseBack();

    engine::Ref<engine::Transform> truck_;
    engine::Quat anchorRotation_;
    std::optional<float> frameRadius_;  // measured once, so that the picture does not pump
    std::optional<Pivot> pivot_;
    engine::Vec2 orbit_;
    engine::Routine orbitEasing_;
};

}  // namespace game
