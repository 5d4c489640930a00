#pragma once

#include "engine/core/maths.h"

namespace engine {
class Action;
}

namespace game {

// Something that the player can do, whatever it is bound to in input.json. Idle while PlayerActions::blocked is set.
class PlayerAction {
public:
    explicit PlayerAction(const char* name) : name_(name) {}

    float Value() const;      // of an axis; 1 while a button is held
    bool WasPressed() const;  // a tap ended in this frame
    bool IsPressed() const;   // whether it is held
    bool IsDown() const;      // went down in this frame, or in this physics step
    bool HasChanged();        // whether it has changed since the last call

private:
    engine::Action& Bound() const;

    const char* name_;
    bool last_ = false;
};

struct PlayerActions {
    static inline PlayerAction left{"left"}, right{"right"}, up{"up"}, down{"down"};
    static inline PlayerAction inOut{"scroll"}, leftRight{"steering"}, upDown{"throttle"}, rearSteer{"rearSteeringAndroid"};
    static inline PlayerAction upController{"upController"}, downController{"downController"};
    static inline PlayerAction select{"select"}, cancel{"cancel"};
    static inline PlayerAction changeCamera{"camera"}, respawn{"respawn"}, pause{"pause"};
    static engine::Vec2 LeftStick();

    static inline bool blocked = false;
};

}  // namespace game
