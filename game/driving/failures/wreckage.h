#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

// What has fallen off for good. It comes to rest, turns into scenery that takes no part in physics any more, and makes room
// for newer pieces in the end.
class Wreckage final : public engine::Behaviour {
public:
    static inline std::size_t most = 60;       // of all pieces together: the oldest goes
    static constexpr float kSceneryAfter = 5;  // seconds without motion

    bool Settled() const { return settled_; }

    void OnAwake() override;
    void OnPhysics() override;
    void OnDestroy() override;

    static void Describe(engine::Type<Wreckage>&);

private:
    bool LiesOnGround() const;  // and not on what may drive off
    void BecomeScenery();

    engine::Vec3 lastPosition_;
    engine::Quat lastRotation_;
    double nextLook_ = 0;
    float still_ = 0;  // seconds
    float lostBelow_ = 0;
    bool settled_ = false;
};

}  // namespace game
