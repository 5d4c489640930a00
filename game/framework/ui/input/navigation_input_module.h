#pragma once

#include <string>

#include "engine/ui/canvas/input_module.h"
#include "engine/ui/canvas/watched.h"
#include "game/framework/ui/canvas_names.h"

namespace engine {
class Action;
}

namespace VYRFramework {

// Hears in every frame of the pointers that are over its own object, moving or not.
struct IPointerHoverHandler {
    virtual void OnPointerHover(canvas::PointerEvent&) = 0;
};

// The game's way from pointers, keys and pads to canvases. Beyond the engine's: it sends hovers, lets fingers click once a
// frame, leaves clicks and drags in the log, and finds the selection again when a move comes after it was lost.
class NavigationInputModule : public canvas::PointerInputModule {
public:
    std::string horizontalAxis = "Horizontal", verticalAxis = "Vertical", submitButton = "Submit", cancelButton = "Cancel";
    float inputActionsPerSecond = 10;  // moves, while an axis is held
    float repeatDelay = 0.5f;          // seconds before the second move
    bool forceModuleActive = false;

    engine::SceneObject* GetCurrentFocusedObject() const { return m_CurrentFocusedObject.Get(); }  // under the mouse

    bool Supported() const override { return forceModuleActive || PointerInputModule::Supported(); }
    bool ShouldActivate() const override;
    void Activate() override;
    void Deactivate() override;
    void Refresh() override;

    static void Describe(engine::Type<NavigationInputModule>&);

protected:
    void ProcessMove(canvas::PointerEvent&) override;
    Ending Release(canvas::PointerEvent&) override;
    void Navigate() override;

private:
    engine::Vec2 RawMove() const;
    bool IsMoveDue(engine::Vec2 move) const;
    bool SendMove();  // whether a handler used it
    void SelectAgain(canvas::Direction);

    canvas::Watched<std::string, std::string, std::string, std::string> names;
    engine::Action *horizontal = nullptr, *vertical = nullptr, *submit = nullptr, *cancel = nullptr;

    double m_PrevActionTime = 0;
    engine::Vec2 m_LastMoveVector, m_LastMousePosition, m_MousePosition;
    int m_ConsecutiveMoveCount = 0;
    int64_t touchClickFrame = -1;
    engine::Ref<engine::SceneObject> m_CurrentFocusedObject, lastSelected;
};

// "[UI] Click /Menu/Race", if anything is selected.
void LogSelection(std::string_view what);

}  // namespace VYRFramework
