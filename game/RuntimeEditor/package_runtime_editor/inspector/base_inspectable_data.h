#pragma once

#include "engine/scene/behaviour.h"
#include "game/RuntimeEditor/package_runtime_editor/saving/serialization_helper.h"

namespace game {

// A component of a level object whose saved values a level's maker can change. There is no inspector to do that in yet.
class BaseInspectableData : public engine::Behaviour, public ISaveableComponentData {
public:
    virtual void ApplyPropertyChanges() {}  // makes the scene follow the values

    void OnEnable() override { ApplyPropertyChanges(); }
    void OnDataLoaded() override { ApplyPropertyChanges(); }

    static void Describe(engine::Type<BaseInspectableData>&);
};

}  // namespace game
