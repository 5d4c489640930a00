#pragma once

#include <initializer_list>

#include "engine/input/key.h"

namespace game {

// Escape and the like, for what lies over a running game. It counts when it is let go, and the pause menu hears nothing of it.
class BackKey {
public:
    bool Tapped(std::initializer_list<engine::Key>);  // ask once a frame. Not when it has closed a dialog, or ended a text

private:
    bool wasFree_ = false, counts_ = false;
};

}  // namespace game
