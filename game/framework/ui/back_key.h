#pragma once

#include <initializer_list>

#include "engine/input/key.h"

namespace game {

// Escape and similar keys, for screens that lie over a running game. A press counts when the key is released, and the pause
// menu doesn't react to it.
class BackKey {
public:
    // Ask once a frame. Not when the key has closed a dialog, ended a text, or closed what the caller knows to be open.
    bool Tapped(std::initializer_list<engine::Key>, bool hasMoreToClose = false);

private:
    bool wasFree_ = false, counts_ = false;
};

}  // namespace game
