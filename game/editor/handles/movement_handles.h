#pragma once

#include "game/editor/handles/transform_handle.h"
#include "game/editor/placement/handle_snap_helper.h"
#include "game/editor/viewport/scene_raycaster.h"

namespace engine {
class Material;
}

namespace game {

// Slides the selection at its height, or lifts it. Not available where the camera looks along that plane.
class PositionHandle final : public TransformHandle {
public:
    bool vertical = false;
    engine::WiredEvent<engine::Vec2> onScreenPointMove;

    bool Available() const override;

    static void Describe(engine::Type<PositionHandle>&);

private:
    game::TransformationType TransformationType() const override { return game::TransformationType::Position; }
    void OnDragBegun(engine::Vec2 position, Operation&, const engine::Camera&) override { handleScreenPos_ = position; }
    void ProcessDrag(engine::Vec2, Operation&, const engine::Camera&) override;

    engine::Vec2 handleScreenPos_;  // where the handle was in the last step
};

// Carries the selection over the surfaces of the level, upright, and joins the first object's snap points to others. Left
// Control reverses the snapping setting. Where an object would find no ground, all go back to where they were.
class RaycastMovementHandle final : public TransformHandle {
public:
    engine::Ref<SceneRaycaster> raycaster;
    engine::Ref<engine::Material> snappingGhostMaterial;  // shows where the objects would be, had they not snapped
    engine::Ref<SnapPointGizmos> snapGizmo;
    engine::WiredEvent<engine::Vec2> onRaycastMove;  // raised with the place for the reticle

    void OnLateUpdate() override;

    static void Describe(engine::Type<RaycastMovementHandle>&);

private:
    game::TransformationType TransformationType() const override { return game::TransformationType::Position; }
    void OnDragBegun(engine::Vec2, Operation&, const engine::Camera&) override;
    void ProcessDrag(engine::Vec2, Operation&, const engine::Camera&) override;
    void OnDragEnded() override;

    std::optional<engine::Hit> TryMultiRaycast(const engine::Camera&, engine::Vec2 screen, const Operation&) const;
    void Snap(const engine::Camera&);
    void DrawUnsnappedGhostObject(const engine::SceneObject&, engine::Camera&) const;

    engine::Vec2 handleStartScreenPos_, objectStartScreenPos_, recticleScreenPos_;
    engine::Vec3 carriedBy_;  // the point of the first object that is put on the surface, as it was when the drag began
    std::vector<engine::Ref<engine::SceneObject>> dragged_;
    engine::Ref<SnapPointProvider> selectedSnapPointsOnDragStart_;
    std::vector<SnapPointCache> otherSnapPointsOnDragStart_;
    std::optional<SnappedData> snapped_;
};

}  // namespace game
