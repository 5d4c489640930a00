#pragma once

#include <array>
#include <optional>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

class Wheel;

// How a damaged wheel's tyre sits on its hub. Several failures may turn it at once, and turns do not commute: so none
// turns it directly. The pose is built anew from the one at rest, which it has again exactly when the last one lets go.
class TyrePose final : public engine::Behaviour {
public:
    enum Cause { BentAxle, BentHub, Seized, Flapping, Loose, kCauses };
    struct Offset {
        engine::Vec3 angles;  // degrees, about the axes of the hub, which steers but does not spin: x is the axle
        float lift = 0;       // metres
    };

    static TyrePose* Of(Wheel&);  // nullptr: it has no tyre to show
    void Set(Cause, std::optional<Offset>);

    void OnLateUpdate() override { Build(); }

    static void Describe(engine::Type<TyrePose>&);

private:
    void Build();

    std::array<std::optional<Offset>, kCauses> offsets_;
    engine::Vec3 restPosition_;
    engine::Quat restRotation_;
};

// A component on a tyre that moves it for one reason, such as a bent rim, until it is destroyed.
class TyreMover : public engine::Behaviour {
public:
    void OnDestroy() override;

    static void Describe(engine::Type<TyreMover>&);

protected:
    void Begin(Wheel&, TyrePose::Cause);
    void Show(TyrePose::Offset offset) const { pose_->Set(cause_, offset); }
    float Spin() const;  // rad/s, without the direction

    engine::Ref<Wheel> wheel_;

private:
    engine::Ref<TyrePose> pose_;
    TyrePose::Cause cause_ = TyrePose::Loose;
};

// A spring on a wheel's mount, swung by all that shakes the truck.
struct Sway {
    float stiffness, damping, response;
    engine::Vec2 angles = {}, speed = {};  // degrees; a second

    // Velocity, acceleration and position in the last step. The acceleration is in the mount's coordinates.
    engine::Vec3 velocity = {}, acceleration = {};
    std::optional<engine::Vec3> position = {};

    void Step(const engine::Transform& mount, float seconds);  // moves the spring on by one step. A respawn doesn't swing it
};

}  // namespace game
