#pragma once

#include <optional>

#include "engine/core/shapes.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection_components.h"

namespace game {

// When it is enabled, the next drag draws a rectangle, and all entities that it touches are selected. Then it disables
// itself.
class BoxObjectSelector final : public engine::Behaviour {
public:
    engine::Ref<SelectionSetProxy> selectionSet;  // none: the main selection
    engine::WiredEvent<> onSelectionStart, onSelectionEnd;

    // Judges by the boxes of what each entity draws itself, as these stand in the world. Hidden ones count too.
    static void AddEntitiesTouchingScreenRect(const engine::Rect&, std::vector<engine::SceneObject*>& output);

    void OnAwake() override;
    void OnEnable() override;
    void OnUpdate() override;
    void OnDisable() override;

    static void Describe(engine::Type<BoxObjectSelector>&);

private:
    struct Drag {
        engine::Vec2 selectionStart, selectionEnd;
        bool isUsingTouch;

        engine::Rect Area() const;
    };

    void TryBegin();
    bool Follow();  // false: the pointer has let go
    void SelectAtRect(const engine::Rect&);
    void DrawOutline(engine::Camera&);

    std::optional<Drag> drag_;
    PointerToken mouseToken_, touchToken_;
};

}  // namespace game
