#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// What an action of a TruckBody is wired to. While it is on, the particle systems below it emit, and its lamps are there and
// go round.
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
