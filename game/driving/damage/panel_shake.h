#pragma once

#include <optional>

#include "engine/core/maths.h"
#include "game/driving/damage/give.h"

namespace game {

class DentedMesh;

// How a mesh moves without being dented: it sways and rattles in its material, and springs in as a whole.
class PanelShake {
public:
    explicit PanelShake(DentedMesh& mesh) : mesh_(mesh) {}

    void Arm();                     // what has been hit once hangs loosely, and shakes with the speed
    void BumpRattle(float amount);  // a blow nearby
    void StartCompression(engine::Vec3 worldPoint);
    void Touched(bool goesOn);  // something has begun or ceased to touch the panel

    bool Busy() const { return rattleArmed_ || compression_; }
    void OnUpdate();
    void OnPhysics();

private:
    void Flex();
    void RattleAlong();

    DentedMesh& mesh_;
    engine::Vec3 currentAngular_;
    bool rattleArmed_ = false;
    float crashRattleBoost_ = 0, lastRattleAmtSet_ = -1;
    Give spring_;
    std::optional<Give::Pose> compression_;  // how far the panel is pushed in; none: it is in its place
    double contactEnds_ = 0;
};

}  // namespace game
