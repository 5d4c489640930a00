#pragma once

#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/handlers.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/gizmos/rotation_angle_gizmo.h"

namespace game {

// Beside a row of the tree.
class ObjectTreeDoubleClickHandler final : public engine::Behaviour, public engine::ui::canvas::PointerClickHandler {
public:
    float doubleClickThreshold = 0.5f;  // seconds
    engine::WiredEvent<RuntimeEntityBase*> onDoubleClick;

    void OnPointerClick(engine::ui::canvas::PointerEvent&) override;

    static void Describe(engine::Type<ObjectTreeDoubleClickHandler>&);

private:
    double lastClickTime_ = -1;
};

// Beside a rotation handle: while that is dragged, shows around the pivot how far it has turned.
class RotationAngleGizmoController final : public engine::Behaviour {
public:
    engine::Ref<RotationAngleGizmo> gizmo;

    void SetAngles(float a0, float a1);
    void SetDragging(bool);

    void OnAwake() override;

    static void Describe(engine::Type<RotationAngleGizmoController>&);

private:
    void OnDragEnded() { SetDragging(false); }
    void PlaceGizmo();
};

}  // namespace game
