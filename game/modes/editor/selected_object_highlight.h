#pragma once

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/scene_object.h"

namespace game {

// Draws a line around what is selected, while it is enabled.
class SelectedObjectHighlightSetup final : public engine::Behaviour {
public:
    int outlineColorChannel = 0;

    void OnEnable() override;
    void OnDisable() override;

    static void Describe(engine::Type<SelectedObjectHighlightSetup>&);

private:
    void Show(engine::SceneObject&, bool selected) const;
    void ShowAll(bool) const;

    engine::Subscription changed_;
};

}  // namespace game
