#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// Shrinks a display of the sprite kit in windows that are narrower than the display.
class FitsWindow final : public engine::Behaviour {
public:
    float width = 2;                      // width of the window, if its height is 2
    engine::Ref<engine::Transform> veil;  // a part that covers the screen, and so keeps its size; may be missing

    void OnUpdate() override;
    static void Describe(engine::Type<FitsWindow>&);

private:
    float scale_ = 1;
};

}  // namespace game
