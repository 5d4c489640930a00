#pragma once

#include "engine/scene/behaviour.h"
#include "game/editor/names.h"
#include "game/framework/ui/canvas_names.h"

namespace VYRGames::RuntimeEditor {

// A section of a list: a header, and room for content below it.
class GroupedContentUI final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> m_headerRoot;
    engine::Ref<canvas::Label> m_name;
    engine::Ref<canvas::RectTransform> ContentRoot;

    void SetHeaderEnabled(bool);

    static void Describe(engine::Type<GroupedContentUI>&);
};

}  // namespace VYRGames::RuntimeEditor
