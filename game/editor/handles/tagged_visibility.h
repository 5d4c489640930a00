#pragma once

#include <string>
#include <vector>

#include "game/editor/handles/selection_handle.h"

// These show or hide the first object with a tag, so that a template can refer to something elsewhere in the scene.
namespace game {

// A button with an icon for each state of the object.
class SceneObjectVisibilityToggleHandle final : public SelectionHandleBase {
public:
    std::string targetTag;
    engine::Ref<engine::SceneObject> iconVisible, iconHidden;

    void OnAwake() override;
    void OnEnable() override;

    static void Describe(engine::Type<SceneObjectVisibilityToggleHandle>&);

protected:
    void OnPressed() override;

private:
    void RefreshIcons() const;

    engine::Ref<engine::SceneObject> target_;
};

// Hides the object once none of the sources is active any more. Whoever needs it again shows it.
class HideTagWhileSourcesInactive final : public engine::Behaviour {
public:
    std::string targetTag;
    std::vector<engine::Ref<engine::SceneObject>> sources;

    void OnAwake() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<HideTagWhileSourcesInactive>&);

private:
    engine::Ref<engine::SceneObject> target_;
};

}  // namespace game
