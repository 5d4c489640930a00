#pragma once

#include "engine/assets/data_asset.h"
#include "engine/core/turns.h"
#include "engine/render/camera.h"
#include "game/editor/gizmos/gizmo_geometry.h"
#include "game/editor/handles/input_settings.h"
#include "game/editor/transformation/transform_tools_helper.h"
#include "game/editor/viewport/pointer.h"

namespace game {

// Lengths are shares of the gizmo's distance from the camera.
class TransformGizmoStyling final : public engine::DataAsset {
public:
    engine::Colour32 colorX{255, 0, 0, 204}, colorY{0, 255, 0, 204}, colorZ{0, 0, 255, 204}, colorAll{178, 178, 178, 204};
    engine::Colour32 colorSelected{255, 255, 0, 204}, colorHovered{255, 191, 0, 204};
    float handleWidth = 0.003f, handleLength = 0.25f;

    static void Describe(engine::Type<TransformGizmoStyling>&);
};

// A thing to grab, drawn at the pivot of the selection and always of one size on the screen. This class has the pointer and
// the drag; those below it have the shape, and what a drag does. Disabling it cancels a drag.
class TransformGizmo : public engine::Behaviour {
public:
    enum class Axis { None, X, Y, Z, Any };

    engine::Ref<TransformGizmoStyling> style;  // none: the defaults
    engine::Ref<TransformToolsHelper> transformHelper;
    float minSelectedDistanceCheck = 0.01f;  // how far the pointer may be off and still hit
    float sizeMultiplier = 1;
    engine::WiredEvent<engine::Vec3> onGizmoPositionUpdate;

    bool IsTransforming() const { return isTransforming_; }
    engine::Vec3 Pivot() const { return pivot_; }                // stays where it is during a drag
    float GetDistanceMultiplier(engine::Vec3 worldPivot) const;  // the factor that turns the style's lengths into metres

    // These mirror the selected objects about their own pivots, as one undo step.
    void MirrorX() { Mirror({-1, 1, 1}); }
    void MirrorZ() { Mirror({1, 1, -1}); }

    void OnAwake() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDisable() override;

    static constexpr int kOrder = engine::Order::kGrips;
    static void Describe(engine::Type<TransformGizmo>&);

protected:
    using Points = game::Points;
    using AxisVectors = std::array<Points, 3>;
    using Item = TransformationItem;

    virtual game::TransformationType TransformationType() const = 0;
    virtual void UpdateGizmo() = 0;  // builds the shape
    virtual void RenderGizmo() const = 0;
    virtual Axis UpdateFromPointer(const engine::Ray&) = 0;  // the handle under the pointer
    virtual void OnStartGizmoDrag() {}
    virtual void HandleApplyTransformation(TransformOperation&) = 0;  // called in each frame of a drag
    virtual void ResetTransformingState() {}

    static bool UseCenterPivot() { return InputSettings::TransformFromCenterPoint(); }
    static bool UseGlobalAxes() { return InputSettings::TransformInWorldSpace(); }
    static constexpr Axis AxisAt(int index) { return Axis(index + 1); }
    static constexpr int IndexOf(Axis axis) { return int(axis) - 1; }
    static Axis NearestAxis(const AxisVectors&, float (*measure)(std::span<const engine::Vec3>, const engine::Ray&),
                            const engine::Ray&, float threshold);  // if several are equally near, it returns the first

    const TransformGizmoStyling& Style() const { return *style; }
    const Axes& GizmoAxes() const { return axes_; }
    Axis CurrentAxis() const { return currentAxis_; }  // the axis that is hovered or dragged
    float Reach(float size) const { return (minSelectedDistanceCheck + size) * GetDistanceMultiplier(pivot_); }
    float Stepped(float value, float increment) const;  // rounds to steps while the player asks for them
    engine::Colour ResolveHandleColor(Axis, bool isCurrentHandle) const;

    const engine::Camera& ViewCam() const { return *viewCamera_; }
    engine::Vec3 TowardsCamera() const;  // the direction from the pivot to the camera, with length 1
    engine::Vec2 PointerPos() const { return pointerPos_; }
    engine::Vec2 PointerDelta() const { return pointerDelta_; }
    PointerDescription CurrentInputPointer() const { return pointerDescription_; }
    // Where the pointer meets the plane through the pivot; none: it doesn't
    std::optional<engine::Vec3> PointerOnPlane(engine::Vec3 normal) const;

private:
    bool UpdateInput();  // true: the pointer went down now
    void Hover(bool pressed);
    void ContinueDrag();
    void EndDrag(bool cancelled);
    bool EvaluateGizmoPosition();  // places the gizmo at the selection. False: nothing is selected, or there is no camera
    void RenderGizmoToScreen(engine::Camera&);
    void Mirror(engine::Vec3 signs);

    engine::Ref<engine::Camera> viewCamera_;  // during a drag, the camera with which it began
    TransformationItems items_;
    Axes axes_;
    engine::Vec3 pivot_;
    Axis currentAxis_ = Axis::None;
    bool hasSelection_ = false, isTransforming_ = false, pointerActive_ = false;
    engine::Vec2 pointerPos_, pointerDelta_;
    PointerDescription pointerDescription_;
    PointerToken consumeInputToken_;
};

}  // namespace game
