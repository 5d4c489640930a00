#pragma once

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {
class PositionHandle;

// Lends the level editor's handles for one object, anywhere. It sits on their template.
class MoveRotateObject final : public engine::Behaviour {
public:
    // They end when something else is selected, or nothing.
    static engine::Task<> SelectObject(engine::Ref<engine::SceneObject>);
    static engine::Task<> SelectRigidbody(engine::Ref<engine::Behaviour> onBody);  // which floats meanwhile

    void OnClose();
    static void Describe(engine::Type<MoveRotateObject>&);
};

// Marks an object that is moved by the tools for nodes.
class MovementControlsObjectLink final : public engine::Behaviour {
public:
    bool onDisableY = false;

    static void Describe(engine::Type<MovementControlsObjectLink>&);
};

class IMovementTools {
public:
    virtual ~IMovementTools() = default;
    virtual void OnSpecificToolActivated(bool) = 0;
};

class MovementToolVisibility final : public engine::Behaviour, public IMovementTools {
public:
    engine::Ref<PositionHandle> tool;

    void OnSpecificToolActivated(bool) override;
    static void Describe(engine::Type<MovementToolVisibility>&);
};

}  // namespace game
