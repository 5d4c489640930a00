#pragma once

#include <string>

#include "engine/scene/behaviour.h"

namespace engine::ui::doc {
class Element;
}

namespace game {

// One area of a truck that the player can customise: its flag, its neon, its paint. It keeps its own values and makes its
// own controls; the garage only gives it room, and knows it by the name of its class. No truck has any so far.
class TruckReward : public engine::Behaviour {
public:
    virtual std::string DisplayName() const = 0;
    virtual void CreateControlsUI(engine::ui::doc::Element& parent) = 0;  // a locked one only says so
    virtual void FocusCamera() = 0;
    virtual void OnDefaultCameraMode() = 0;

    static void Describe(engine::Type<TruckReward>&);
};

// The area that can rock the truck on its springs.
class Reward_CustomSuspension : public TruckReward {
public:
    bool m_flexTestActive = false;
    virtual void ToggleSuspensionFlexTest() = 0;

    static void Describe(engine::Type<Reward_CustomSuspension>&);
};

}  // namespace game
