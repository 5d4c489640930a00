#pragma once

#include <memory>

#include "engine/core/event.h"
#include "engine/input/device.h"
#include "game/framework/ui/input/hands.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// For screens that need a finger, such as maps: stick, cross, arrows or W, A, S and D move a cursor, and A, Return or the
// space bar touches. On screens where keys do something else, only the pad works. It stops while a dialog has the keys. For
// screens with buttons only, use MoveFocusByKeys.
class StickPointer {
public:
    // The cursor lies right below what covers the screen. It is shown once it is moved, from the middle of `first`.
    StickPointer(doc::Ptr<doc::Element> cursor, doc::Ptr<doc::Element> first, Hands::Sticks = Hands::Sticks::All);
    StickPointer(const StickPointer&) = delete;
    ~StickPointer();

    void MoveBy(Hands::Sticks which) { sticks_ = which; }

private:
    void BeginFrame();
    void Press(bool down);
    void Show(bool);

    doc::Ptr<doc::Element> cursor_, first_;
    Hands::Sticks sticks_;
    doc::Listener returnStops_{};
    engine::Subscription beginFrame_;
    std::shared_ptr<engine::Touchscreen> finger_;
    engine::Vec2 at_;  // the cursor's place in pixels
    float moved_ = 0;  // for how many seconds the cursor has been moving; it gets faster
    bool isDown_ = false, isShown_ = false;
    // True until the keys were released once: a player who opens a map may still be driving
    bool wasHeld_ = true, wasMoved_ = true;
};

}  // namespace game
