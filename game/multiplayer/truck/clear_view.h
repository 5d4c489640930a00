#pragma once

#include <vector>

#include "engine/core/event.h"
#include "engine/core/object.h"

namespace engine {
class Camera;
class Renderer;
}  // namespace engine

namespace game {

// In a crowd the player's camera may end up inside another truck, or behind one. While this lives, such a truck is left out of
// the picture.
class ClearView {
public:
    ClearView();
    ~ClearView() { Show(); }

private:
    void Hide(engine::Camera&);
    void Show();

    std::vector<engine::Ref<engine::Renderer>> hidden_;  // hidden while one picture is drawn
    engine::Subscription before_, after_;
};

}  // namespace game
