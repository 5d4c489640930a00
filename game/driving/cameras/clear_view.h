#pragma once

#include <vector>

#include "engine/core/event.h"
#include "engine/core/object.h"

namespace engine {
class Camera;
class Renderer;
}  // namespace engine

namespace game {

// In a crowd the player's camera may end up inside a truck, or behind one. While this lives, such a truck opens up before the
// one that the camera watches, which always stays whole.
class ClearView {
public:
    ClearView();
    ~ClearView() { Forget(); }

private:
    void Mark(engine::Camera&);
    void Forget();

    std::vector<engine::Ref<engine::Renderer>> marked_;  // while one picture is drawn
    engine::Subscription before_, after_;
};

}  // namespace game
