#pragma once

#include <memory>
#include <vector>

#include "engine/scene/behaviour.h"
#include "engine/ui/doc/element.h"

namespace game {

// While this lives the game's own cameras, canvases and documents are off, and its sprite menus take no input.
// What lies below the two objects stays.
class HiddenGameUi {
public:
    HiddenGameUi(const engine::SceneObject& keptUi, const engine::SceneObject& keptCamera);
    HiddenGameUi(const HiddenGameUi&) = delete;
    ~HiddenGameUi();

private:
    struct HiddenDocument {
        std::shared_ptr<engine::ui::doc::Element> root;
        engine::ui::doc::Given<engine::ui::doc::Display> display;
    };

    std::vector<engine::Ref<engine::Behaviour>> hiddenBehaviours_;
    std::vector<HiddenDocument> hiddenDocuments_;
};

}  // namespace game
