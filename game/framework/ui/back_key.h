#pragma once

#include <initializer_list>

#include "engine/input/key.h"

namespace game {

// Escape and the like, for what lies over a running game. It counts when it is let go, and the pause menu hears nothing of it.
class BackKey {
public:
    // Ask once a frame. Not when the key has closed a dialog, ended a text, or closed what the caller knows to be open.
    bool Tapped(std::initializer_list<engine::Key>, bool hasMoreToClose = false);

private:
    bool wasFree_ = false, counts_ = false;
};

}  // namespace game
