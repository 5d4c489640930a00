#pragma once

#include <functional>
#include <optional>

#include "engine/render/camera.h"
#include "game/editor/gizmos/snap_point_gizmos.h"
#include "game/editor/placement/snap_points.h"

namespace game {

// The move and the turn that bring a dragged snap point onto another, face to face.
struct SnappedData {
    engine::Vec3 positionDelta, pivot;
    engine::Quat rotation;  // about the pivot, after the move

    void Apply(engine::Transform&) const;
    void Remove(engine::Transform&) const;
    engine::Mat4 Matrix() const { return engine::Mat4::Pose(pivot + rotation * (positionDelta - pivot), rotation); }
};

namespace HandleSnapHelper {

struct SnappingResult {
    const SnapPointProvider *selected, *target;
    int selectedNodeIndex, targetNodeIndex;
    engine::Vec3 selectedNodePoint, targetNodePoint;
    engine::Quat selectedNodeRotation;
    engine::Quat targetNodeRotation;  // the rotation that the dragged snap point takes over

    SnappedData Correction() const;
};

// The points of all providers that the filter accepts, as they stand now.
std::vector<SnapPointCache> CaptureProviders(const std::function<bool(const SnapPointProvider&)>& filter);

// The pair of a dragged point and another that lie nearest in the world and on the screen; none: no pair is within reach.
// Fills the gizmo anew with the other points that are near, the nearer the larger.
std::optional<SnappingResult> FindBestSnapPoint(const engine::Camera&, std::span<const SnapPointCache> others,
                                                const SnapPointProvider& selected, SnapPointGizmos&);

void AddVisualPointsForSelected(const engine::Camera&, SnapPointGizmos&, const SnapPointProvider& selected,
                                int activeIndex);  // -1: none has snapped

// Looks for matching points in one step of a drag, and if there are any, moves the dragged objects there.
std::optional<SnappedData> Snap(const engine::Camera&, std::span<const SnapPointCache> others,
                                const SnapPointProvider& selected, SnapPointGizmos&,
                                std::span<const engine::Ref<engine::SceneObject>> dragged);

}  // namespace HandleSnapHelper
}  // namespace game
