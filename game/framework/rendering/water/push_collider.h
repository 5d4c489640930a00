#pragma once

#include "engine/core/event.h"
#include "engine/physics/body.h"
#include "game/framework/rendering/water/water.h"

namespace game {

// A part of an object that notices when it is in water. It puts its object on the layer "Push", which collides with nothing
// else.
class PushCollider : public engine::Behaviour {
public:
    // The water is nullptr if the object has entered another kind of zone. The body is the nearest one above
    engine::Event<Water*, engine::Body*> onPushEnter;
    engine::Event<> onPushExit, collidersCleared;

    bool InWater() const { return bool(water_); }
    float Depth() const;
    void OnClearColliders();  // the collider was removed from the water's list without leaving the water

    void OnAwake() override;
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider&) override;
    static void Describe(engine::Type<PushCollider>&);

private:
    engine::Ref<Water> water_;
};

// Makes waves without a collider, by a renderer with the material "Water/Push" on its object.
class PushWaterCollider final : public PushCollider {
public:
    void OnRespawn();

    void OnAwake() override;
    static void Describe(engine::Type<PushWaterCollider>&);
};

}  // namespace game
