#pragma once

#include <array>

#include "game/driving/surfaces/surface.h"

namespace engine {
class MeshCollider;
struct Hit;
}  // namespace engine

namespace game {

// The ground of an arena, painted in three layers (see Ground.shader): tells wheels which one they are on. A layer is what
// the name of its picture says, and its dust has the picture's colour.
class LayeredGround final : public engine::Behaviour, public ISurface {
public:
    SurfaceData GetSurfaceData(engine::Vec3 point) const override;
    SurfaceData SurfaceAt(const engine::Hit&) const;  // the surface at the place that a ray has hit

    void OnAwake() override;

    static void Describe(engine::Type<LayeredGround>&);

private:
    engine::Ref<engine::MeshCollider> shape_;
    std::array<SurfaceData, 3> layers_;
};

}  // namespace game
