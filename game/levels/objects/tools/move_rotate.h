#pragma once

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {

// Lends the level editor's handles for one object, anywhere. It sits on their template.
class MoveRotateObject final : public engine::Behaviour {
public:
    // They end when something else is selected, or nothing.
    static engine::Task<> SelectObject(engine::Ref<engine::SceneObject>);
    static engine::Task<> SelectRigidbody(engine::Ref<engine::Behaviour> onBody);  // which floats meanwhile

    void OnClose();
    static void Describe(engine::Type<MoveRotateObject>&);
};

}  // namespace game
