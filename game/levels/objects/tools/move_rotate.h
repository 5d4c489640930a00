#pragma once

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {

// Lends the level editor's handles for one object, anywhere. It sits on their template.
class MoveRotateObject final : public engine::Behaviour {
public:
    // The task ends when something else is selected, or nothing.
    static engine::Task<> SelectObject(engine::Ref<engine::SceneObject>);
    static engine::Task<> SelectRigidbody(engine::Ref<engine::Behaviour> onBody);  // the object floats in the meantime

    void OnClose();
    static void Describe(engine::Type<MoveRotateObject>&);
};

}  // namespace game
