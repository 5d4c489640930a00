#pragma once

#include "engine/core/maths.h"

namespace engine {
class Action;
}

namespace game {

// Something that the player can do, whatever it is bound to in input.json. Idle while PlayerActions::Blocked is set.
class PlayerAction {
public:
    explicit PlayerAction(const char* name) : name(name) {}

    float Value() const;      // of an axis; 1 while a button is held
    bool WasPressed() const;  // a tap ended in this frame
    bool IsPressed() const;   // held
    bool IsDown() const;      // went down in this frame, or in this physics step
    bool HasChanged();        // since the last call

private:
    engine::Action& Bound() const;

    const char* name;
    bool last = false;
};

struct PlayerActions {
    static inline PlayerAction Left{"left"}, Right{"right"}, Up{"up"}, Down{"down"};
    static inline PlayerAction InOut{"scroll"}, LeftRight{"steering"}, UpDown{"throttle"}, RearSteer{"rearSteeringAndroid"};
    static inline PlayerAction UpController{"upController"}, DownController{"downController"};
    static inline PlayerAction Select{"select"}, Cancel{"cancel"};
    static inline PlayerAction ChangeCamera{"camera"}, Respawn{"respawn"}, Pause{"pause"};
    static engine::Vec2 LeftStick();

    static inline bool Blocked = false;
};

}  // namespace game
