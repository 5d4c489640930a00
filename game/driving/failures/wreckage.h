#pragma once

#include <span>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Body;
}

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
    struct Place {
        engine::Vec3 centre;
        engine::Quat turn;
    };
    struct Motion {
        bool moved = false, turned = false;
    };
    Motion SinceLastLook(std::span<engine::Body* const>);
    bool Stays(std::span<engine::Body* const>);  // all of it together, though its parts may writhe
    bool LiesOnGround() const;                   // and not on what may drive off
    void BecomeScenery();

    std::vector<Place> last_;  // of each body: torn tyres are chains
    engine::Vec3 spot_;        // where it was when it last got anywhere
    float onSpot_ = 0;         // seconds since then
    double nextLook_ = 0;
    float age_ = 0, still_ = 0;  // seconds
    float lostBelow_ = 0;
    bool settled_ = false;
};

}  // namespace game
