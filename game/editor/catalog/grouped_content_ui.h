#pragma once

#include "engine/scene/behaviour.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// A section of a list: a header, and room for content below it.
class GroupedContentUI final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> headerRoot;
    engine::Ref<canvas::Label> name;
    engine::Ref<canvas::RectTransform> contentRoot;

    void SetHeaderEnabled(bool);

    static void Describe(engine::Type<GroupedContentUI>&);
};

}  // namespace game
