#pragma once

#include <array>
#include <optional>

#include "game/qa/benches/tyre_bench.h"

namespace engine {
class Body;
}

namespace game {

// Drops a rigid axle on two soft tyres. For as long as it lives, all physics runs in steps of 2 ms.
class AxleDropTest final : public TyreBench {
public:
    float track = 2.9f, dropHeight = 0.5f;  // metres
    float axleMass = 4000;
    Vec3 releaseEuler{0, 0, 8};

    void OnStart() override;
    void OnPhysics() override;
    void OnUpdate() override;
    void OnGui() override;
    void OnDestroy() override;

    static void Describe(engine::Type<AxleDropTest>&);

private:
    TyreLattice::HubState Hub(std::size_t wheel) const;

    std::array<TyreLattice, 2> wheels_;
    engine::Ref<engine::Body> axle_;
    std::optional<double> stepBefore_;
    std::string readout_;
};

}  // namespace game
