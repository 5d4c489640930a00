#pragma once

#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/handlers.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/gizmos/rotation_angle_gizmo.h"

namespace game {

// Stands beside a row of the object tree, and reports double clicks on it.
class ObjectTreeDoubleClickHandler final : public engine::Behaviour, public engine::ui::canvas::PointerClickHandler {
public:
    float doubleClickThreshold = 0.5f;  // seconds
    engine::WiredEvent<RuntimeEntityBase*> onDoubleClick;

    void OnPointerClick(engine::ui::canvas::PointerEvent&) override;

    static void Describe(engine::Type<ObjectTreeDoubleClickHandler>&);

private:
    double lastClickTime_ = -1;
};

// Stands beside a rotation handle. While that is dragged, it shows around the pivot how far the object has turned.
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
