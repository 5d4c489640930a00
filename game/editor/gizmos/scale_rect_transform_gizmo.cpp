#include "game/editor/gizmos/scale_rect_transform_gizmo.h"

#include "engine/types/type.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace game {

void ScaleRectTransformGizmo::UpdateGizmo() {
    const SceneObject* object = Selection::FirstSelectedAncestor();
    if (!object) return;
    const UnalignedBounds bounds(object);
    const Axes axes = Axes::Local(object->GetTransform());
    const Vec3 centre = bounds.GetCenter();
    for (int i = 0; i < kHandleCount; i++) {
        const Vec3 side = i == kCenter ? Vec3{} : Axes::World()[i / 2] * (i % 2 ? 1 : -1);
        handles_[i].position = bounds.toWorld.Point(bounds.box.centre + bounds.box.half * side);
        handles_[i].geometry.clear();
    }

    const float half = boxSize * GetDistanceMultiplier(centre) / 2;
    AddQuads(centre - axes[0] * half, centre + axes[0] * half, axes[1], axes[2], half, handles_[kCenter].geometry);
    for (int face = 0; face < kCenter; face++) {
        if (!IsShown(face)) continue;
        Handle& handle = handles_[face];
        if (!IsTransforming()) handle.visualOffset = VisualOffset(handle.position);
        const Vec3 outwards = Normalise(handle.position - centre), shown = handle.position + outwards * handle.visualOffset;
        const Vec3 d1 = axes[face / 2 + 1], d2 = axes[face / 2 + 2];
        const float size = GetDistanceMultiplier(handle.position);
        if (handle.visualOffset > 0.1f)
            AddQuads(handle.position, shown, d1, d2, size * Style().handleWidth, handle.geometry);
        AddQuads(shown, shown + outwards * (size * boxSize), d1, d2, size * boxSize / 2, handle.geometry);
    }
}

bool ScaleRectTransformGizmo::IsShown(int face) const {
    if (IsTransforming()) return face == currentHandle_;
    const Vec3 eye = ViewCam().GetTransform().Position();
    const int negative = face & ~1;
    const bool positiveIsNearer =
        Distance(eye, handles_[negative + 1].position) < Distance(eye, handles_[negative].position);
    return face == negative + positiveIsNearer;
}

float ScaleRectTransformGizmo::VisualOffset(Vec3 face) const {
    constexpr float kFacingDegrees = 20;  // a face that looks at the camera cannot move away from the middle
    const Vec3 centre = handles_[kCenter].position, outwards = Normalise(face - centre);
    const Vec2 middle = Flat(ViewCam().ToScreen(centre)), apart = Flat(ViewCam().ToScreen(face)) - middle;
    const float wanted = std::max(radius * Screen::Dpi(), 0.1f);
    const float weight = (1 - Clamp01(Length(apart) / wanted)) *
                         Clamp01(Angle(outwards, -ViewCam().GetTransform().Forward()) / kFacingDegrees);
    const Vec3 farEnough =
        Geometry::ClosestPointsOnTwoLines({centre, outwards}, ViewCam().RayAt(middle + Normalise(apart) * wanted)).first;
    return std::max(Dot(farEnough - face, outwards), 0.f) * weight;
}

void ScaleRectTransformGizmo::RenderGizmo() const {
    for (int i = kCenter; i >= 0; i--)
        DrawQuads(handles_[i].geometry, ResolveHandleColor(AxisAt(i / 2), AxisAt(i / 2) == CurrentAxis()));
}

TransformGizmo::Axis ScaleRectTransformGizmo::UpdateFromPointer(const Ray& ray) {
    currentHandle_ = -1;
    float nearest = 1;  // 1: as far from a handle as it can be grabbed
    for (int i = 0; i < kHandleCount; i++) {
        const float reach = (minSelectedDistanceCheck + boxSize) * GetDistanceMultiplier(handles_[i].position);
        if (const float distance = DistanceToLine(handles_[i].geometry, ray) / reach; distance < nearest)
            nearest = distance, currentHandle_ = i;
    }
    return currentHandle_ < 0 ? Axis::None : AxisAt(currentHandle_ / 2);
}

void ScaleRectTransformGizmo::OnStartGizmoDrag() {
    std::ranges::transform(handles_, handlePositionsOnDrag_.begin(), &Handle::position);
    dragPointerOffset_ = PointerPos() - Flat(ViewCam().ToScreen(handles_[currentHandle_].position));
}

std::optional<float> ScaleRectTransformGizmo::Ratio() const {
    const Transform& eye = ViewCam().GetTransform();
    const Vec3 grabbed = handlePositionsOnDrag_[currentHandle_], centre = handlePositionsOnDrag_[kCenter];
    const auto pointer =
        Geometry::LinePlaneIntersect(ViewCam().RayAt(PointerPos() - dragPointerOffset_), grabbed, eye.Forward());
    if (!pointer) return {};
    if (currentHandle_ == kCenter)
        return 1 + Dot(eye.Right(), *pointer - centre) / (Style().handleLength * GetDistanceMultiplier(Pivot()));

    const Vec3 extent = (grabbed - centre) * 2;
    if (Normalise(extent) == Vec3{}) return {};  // the object is flat in this direction
    return 1 + Dot(*pointer - grabbed, extent) / Dot(extent, extent);
}

void ScaleRectTransformGizmo::HandleApplyTransformation(TransformOperation& operation) {
    const std::optional<float> ratio = Ratio();
    if (!ratio) return;
    const bool all = currentHandle_ == kCenter;
    const Vec3 scaled = all ? Vec3::One() : Axes::World()[currentHandle_ / 2];
    const Vec3 factor = Vec3::One() + scaled * (Stepped(*ratio, increment) - 1);
    const Vec3 anchor = handlePositionsOnDrag_[all ? kNegativeY : currentHandle_ ^ 1];
    for (const Item& item : operation.Items()) {
        item.Untransform();
        TransformationUtils::ScaleAround(item.GetTransform(), anchor, transformHelper->GetLocalScale(item, factor));
    }
    operation.NotifyTransformationModified();
}

void ScaleRectTransformGizmo::Describe(Type<ScaleRectTransformGizmo>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.ScaleRectTransformGizmo").Base<TransformGizmo>();
    t.Field("m_boxSize", &ScaleRectTransformGizmo::boxSize);
    t.Field("m_radius", &ScaleRectTransformGizmo::radius);
    t.Field("m_increment", &ScaleRectTransformGizmo::increment);
}

}  // namespace game
