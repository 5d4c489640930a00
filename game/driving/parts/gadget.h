#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// Belongs to an action of a TruckBody. While the action is on, the particle systems below this object emit, and its lamps
// shine and turn.
class Gadget final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> lamps;
    float turnSpeed = 540;  // degrees a second

    void Switch(bool on);

    void OnStart() override { Switch(isOn_); }
    void OnUpdate() override;

    static void Describe(engine::Type<Gadget>&);

private:
    bool isOn_ = false;
};

}  // namespace game
