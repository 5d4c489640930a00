#pragma once

#include <span>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Body;
}

namespace game {

// Looks after parts that have fallen off for good. They come to rest, then become scenery without physics, and disappear
// when newer pieces need the room.
class Wreckage final : public engine::Behaviour {
public:
    static inline std::size_t most = 60;       // limit for all pieces together. The oldest one goes
    static constexpr float kSceneryAfter = 5;  // seconds without motion after which wrecks become scenery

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
    bool LiesStill(std::span<engine::Body* const>);
    Motion SinceLastLook(std::span<engine::Body* const>);
    bool StaysInPlace(std::span<engine::Body* const>);  // the wreck as a whole, even if its pieces move
    float Patience() const;                             // 1 at first, and twice as much after ten seconds
    bool LiesOnGround() const;                          // false if it lies on something that may drive off
    void BecomeScenery();

    std::vector<Place> last_;  // by body, since torn tyres are chains of several
    engine::Vec3 spot_;        // where the wreck was when it last moved on
    float onSpot_ = 0;         // seconds since then
    double nextLook_ = 0;
    float age_ = 0, still_ = 0;  // seconds
    float lostBelow_ = 0;
    bool settled_ = false;
};

}  // namespace game
