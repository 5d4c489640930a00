#pragma once

#include <optional>

#include "engine/core/maths.h"
#include "engine/net/session/ids.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// Handles the other players' trucks in a waiting room: a truck that is still loading has a label, and a tap on a truck shows
// it from all sides.
class OthersTrucks {
public:
    static void ShowLoading(doc::Element& labels);  // call it each frame; it fills the element
    void ReadTaps();                                // call it in each frame in which nothing covers the room
    // Shows this player's truck, unless it is still loading or is the player's own
    static void InspectOf(engine::PlayerRef);

private:
    std::optional<engine::Vec2> Tapped();

    engine::Vec2 pressedAt_;
};

}  // namespace game
