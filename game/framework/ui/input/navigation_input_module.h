#pragma once

#include <string>

#include "engine/ui/canvas/input_module.h"
#include "engine/ui/canvas/watched.h"
#include "game/framework/ui/canvas_names.h"

namespace engine {
class Action;
}

namespace game {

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

    engine::SceneObject* GetCurrentFocusedObject() const { return currentFocusedObject_.Get(); }  // under the mouse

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

    canvas::Watched<std::string, std::string, std::string, std::string> names_;
    engine::Action *horizontal_ = nullptr, *vertical_ = nullptr, *submit_ = nullptr, *cancel_ = nullptr;

    double prevActionTime_ = 0;
    engine::Vec2 lastMoveVector_, lastMousePosition_, mousePosition_;
    int consecutiveMoveCount_ = 0;
    int64_t touchClickFrame_ = -1;
    engine::Ref<engine::SceneObject> currentFocusedObject_, lastSelected_;
};

// "[UI] Click /Menu/Race", if anything is selected.
void LogSelection(std::string_view what);

}  // namespace game
