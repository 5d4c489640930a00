#pragma once

#include "engine/scene/behaviour.h"

namespace game {

class DamageController;

// A component on the chassis of a truck: tells the controller what the truck runs into and slides along.
class DamageBody final : public engine::Behaviour {
public:
    engine::Ref<DamageController> damageController;
    uint32_t ignoreLayer = 0;  // bits of layers whose contacts mean nothing

    void OnAwake() override;
    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionStay(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;

    static void Describe(engine::Type<DamageBody>&);

private:
    bool Ignores(const engine::Collision&) const;
    bool IsSelf(const engine::Collision&) const;

    int pieceLayer_ = 0, groundLayer_ = 0;
};

// Added to the bodies that carry the wheels: tells whether they touch something.
class DamageWheel final : public engine::Behaviour {
public:
    engine::Ref<DamageController> damageController;
    bool front = false;

    void OnAwake() override;
    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;

    static void Describe(engine::Type<DamageWheel>&);

private:
    int pieceLayer_ = -1;
};

}  // namespace game
