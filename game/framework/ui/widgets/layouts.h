#pragma once

#include <functional>

#include "engine/core/event.h"
#include "engine/ui/canvas/layout.h"
#include "game/framework/ui/canvas_names.h"

// Ways to place and size things beyond the engine's.
namespace game {

// Places its children with equal gaps between them and at both ends. They keep their widths.
class HorizontalDistributedLayoutGroup final : public canvas::HorizontalGroup {
public:
    void OnAwake() override;
    void SetX() override;
    static void Describe(engine::Type<HorizontalDistributedLayoutGroup>&);
};

// Makes its object as high as its children need.
class VerticalLayoutGroupResize final : public canvas::VerticalGroup {
public:
    void SetY() override;
    static void Describe(engine::Type<VerticalLayoutGroupResize>&);
};

// Puts each child, active or not, into the middle of its slice of an arc. Degrees, anticlockwise from the right.
class RadialMenuLayout final : public canvas::LayoutGroup {
public:
    float radius = 0, startOffset = 0, angleRange = 0;
    bool rotate = false;  // true: also turns the children, by their angle on the arc plus rotationOffset
    float rotationOffset = 0;

    void SetX() override;
    static void Describe(engine::Type<RadialMenuLayout>&);

private:
    bool Changed() override { return seen_.Changed(radius, startOffset, angleRange, rotate, rotationOffset); }

    canvas::Watched<float, float, float, bool, float> seen_;
};

// Keeps its rotation in the world, however its parents turn.
class RotationCounterAnchor final : public engine::Behaviour {
public:
    engine::Vec3 rotation;

    void OnUpdate() override;
    static void Describe(engine::Type<RotationCounterAnchor>&);
};

class ConstrainedContentSizeFitter final : public canvas::ContentFitter {
public:
    engine::Vec2 min{-engine::kInfinity, -engine::kInfinity}, max{engine::kInfinity, engine::kInfinity};

    void SetX() override;
    void SetY() override;
    static void Describe(engine::Type<ConstrainedContentSizeFitter>&);
};

// Gives the grid on its object square cells that fill a line exactly, as near to a size as that allows.
class DynamicGridLayoutSizer final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<canvas::GridGroup>;

    float targetSize = 100;
    bool lockedConstraint = true;  // the grid may have any number of columns

    static float CellEdge(float room, float target, float spacing);

    void OnAwake() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<DynamicGridLayoutSizer>&);

private:
    void OnResized() { needsToRecalculateCellSize_ |= ActiveAndEnabled(); }

    bool needsToRecalculateCellSize_ = true;
};

// A panel that reaches from one marker down to another.
class MinMaxPanel final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<canvas::RectTransform>;

    engine::Ref<canvas::RectTransform> min, max;

    void Resize();

    void OnEnable() override { Resize(); }
    void OnLateUpdate() override { Resize(); }
    static void Describe(engine::Type<MinMaxPanel>&);
};

// Shows an object of the scene in its rectangle, as large as fits. For canvases that a camera sees.
class ItemDisplayPanel final : public canvas::LayoutGroup {
public:
    engine::SceneObject* DisplayItem() const { return displayItem_.Get(); }
    void SetDisplayItem(engine::SceneObject* item) { displayItem_ = item, RecalculateBounds(); }
    float InnerPadding() const { return innerPadding_; }  // share of the panel that the item can fill
    void SetInnerPadding(float share) { innerPadding_ = share, RecalculateBounds(); }
    engine::Quat ItemRotation() const { return itemRotation_; }
    void SetItemRotation(engine::Quat turn) { itemRotation_ = turn, RecalculateBounds(); }
    engine::Vec3 ItemOffset() const { return itemOffset_; }  // only its depth has an effect
    void SetItemOffset(engine::Vec3 offset) { itemOffset_ = offset, RecalculateBounds(); }

    void RecalculateBounds();

    void OnAwake() override;
    void OnEnable() override;
    void OnStart() override { RecalculateBounds(); }
    void OnDestroy() override;
    static void Describe(engine::Type<ItemDisplayPanel>&);

private:
    engine::Transform& PlacePositioner();

    engine::Ref<canvas::RectTransform> positioner_;
    engine::Ref<engine::SceneObject> displayItem_;
    float innerPadding_ = 1;
    engine::Quat itemRotation_;
    engine::Vec3 itemOffset_;
};

namespace CanvasUtility {
void ExecuteOnWillRenderCanvas(std::function<void()>);  // runs the function once, when this frame's layout is final
}

}  // namespace game
