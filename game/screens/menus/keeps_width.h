#pragma once

#include "engine/scene/behaviour.h"
#include "engine/types/type.h"

namespace game {

// For a menu's camera. On a screen that is narrower than `leastAspect`, the picture gets higher, and shows as much from side to
// side: a truck keeps its bonnet in half a desktop. Add it after the game's own camera, if there is one on the object.
class KeepsWidth final : public engine::Behaviour {
public:
    float leastAspect = 1.4f;  // width by height; at this one, the longest trucks still fit

    void OnAwake() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<KeepsWidth>&);

private:
    float fieldOfView_ = 0;  // on wider screens
};

}  // namespace game
