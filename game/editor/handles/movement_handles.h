#pragma once

#include "game/editor/handles/transform_handle.h"
#include "game/editor/placement/handle_snap_helper.h"
#include "game/editor/viewport/scene_raycaster.h"

namespace engine {
class Material;
}

namespace VYRGames::RuntimeEditor::Handles {

// Slides the selection at its height, or lifts it. Not available where the camera looks along that plane.
class PositionHandle final : public TransformHandle {
public:
    bool m_vertical = false;
    engine::WiredEvent<engine::Vec2> m_onScreenPointMove;

    bool Available() const override;

    static void Describe(engine::Type<PositionHandle>&);

private:
    Transformation::TransformationType TransformationType() const override {
        return Transformation::TransformationType::Position;
    }
    void OnDragBegun(engine::Vec2 position, Operation&, const engine::Camera&) override { m_handleScreenPos = position; }
    void ProcessDrag(engine::Vec2, Operation&, const engine::Camera&) override;

    engine::Vec2 m_handleScreenPos;  // of the last step
};

// Carries the selection over the surfaces of the level, upright, and joins the first object's snap points to others. Left
// Control reverses the snapping setting. Where an object would find no ground, all go back to where they were.
class RaycastMovementHandle final : public TransformHandle {
public:
    engine::Ref<SceneRaycaster> m_raycaster;
    engine::Ref<engine::Material> m_snappingGhostMaterial;  // shows where the objects would be, had they not snapped
    engine::Ref<RuntimeGizmos::SnapPointGizmos> m_snapGizmo;
    engine::WiredEvent<engine::Vec2> m_onRaycastMove;  // where a reticle belongs

    void OnLateUpdate() override;

    static void Describe(engine::Type<RaycastMovementHandle>&);

private:
    Transformation::TransformationType TransformationType() const override {
        return Transformation::TransformationType::Position;
    }
    void OnDragBegun(engine::Vec2, Operation&, const engine::Camera&) override;
    void ProcessDrag(engine::Vec2, Operation&, const engine::Camera&) override;
    void OnDragEnded() override;

    std::optional<engine::Hit> TryMultiRaycast(const engine::Camera&, engine::Vec2 screen, const Operation&) const;
    void Snap(const engine::Camera&);
    void DrawUnsnappedGhostObject(const engine::SceneObject&, engine::Camera&) const;

    engine::Vec2 m_handleStartScreenPos, m_objectStartScreenPos, m_recticleScreenPos;
    engine::Vec3 carriedBy_;  // the point of the first object that is put on the surface, as it stood
    std::vector<engine::Ref<engine::SceneObject>> dragged_;
    engine::Ref<SnapPointProvider> m_selectedSnapPointsOnDragStart;
    std::vector<SnapPointCache> m_otherSnapPointsOnDragStart;
    std::optional<SnappedData> snapped_;
};

}  // namespace VYRGames::RuntimeEditor::Handles
