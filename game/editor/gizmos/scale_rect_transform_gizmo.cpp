#include "game/editor/gizmos/scale_rect_transform_gizmo.h"

#include "engine/types/type.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Handles {

using namespace TransformGizmoInternal;

void ScaleRectTransformGizmo::UpdateGizmo() {
    const SceneObject* object = Selection::FirstSelectedAncestor();
    if (!object) return;
    const UnalignedBounds bounds(object);
    const Axes axes = Axes::Local(object->GetTransform());
    const Vec3 centre = bounds.GetCenter();
    for (int i = 0; i < kHandleCount; i++) {
        const Vec3 side = i == kCenter ? Vec3{} : Axes::World()[i / 2] * (i % 2 ? 1 : -1);
        m_handles[i].position = bounds.toWorld.Point(bounds.box.centre + bounds.box.half * side);
        m_handles[i].geometry.clear();
    }

    const float half = m_boxSize * GetDistanceMultiplier(centre) / 2;
    AddQuads(centre - axes[0] * half, centre + axes[0] * half, axes[1], axes[2], half, m_handles[kCenter].geometry);
    for (int face = 0; face < kCenter; face++) {
        if (!IsShown(face)) continue;
        Handle& handle = m_handles[face];
        if (!IsTransforming()) handle.visualOffset = VisualOffset(handle.position);
        const Vec3 outwards = Normalise(handle.position - centre), shown = handle.position + outwards * handle.visualOffset;
        const Vec3 d1 = axes[face / 2 + 1], d2 = axes[face / 2 + 2];
        const float size = GetDistanceMultiplier(handle.position);
        if (handle.visualOffset > 0.1f)
            AddQuads(handle.position, shown, d1, d2, size * Style().HandleWidth, handle.geometry);
        AddQuads(shown, shown + outwards * (size * m_boxSize), d1, d2, size * m_boxSize / 2, handle.geometry);
    }
}

bool ScaleRectTransformGizmo::IsShown(int face) const {
    if (IsTransforming()) return face == m_currentHandle;
    const Vec3 eye = ViewCam().GetTransform().Position();
    const int negative = face & ~1;
    const bool positiveIsNearer =
        Distance(eye, m_handles[negative + 1].position) < Distance(eye, m_handles[negative].position);
    return face == negative + positiveIsNearer;
}

float ScaleRectTransformGizmo::VisualOffset(Vec3 face) const {
    constexpr float kFacingDegrees = 20;  // a face that looks at the camera cannot move away from the middle
    const Vec3 centre = m_handles[kCenter].position, outwards = Normalise(face - centre);
    const Vec2 middle = Flat(ViewCam().ToScreen(centre)), apart = Flat(ViewCam().ToScreen(face)) - middle;
    const float wanted = std::max(m_radius * Screen::Dpi(), 0.1f);
    const float weight = (1 - Clamp01(Length(apart) / wanted)) *
                         Clamp01(Angle(outwards, -ViewCam().GetTransform().Forward()) / kFacingDegrees);
    const Vec3 farEnough =
        Geometry::ClosestPointsOnTwoLines({centre, outwards}, ViewCam().RayAt(middle + Normalise(apart) * wanted)).first;
    return std::max(Dot(farEnough - face, outwards), 0.f) * weight;
}

void ScaleRectTransformGizmo::RenderGizmo() const {
    for (int i = kCenter; i >= 0; i--)
        DrawQuads(m_handles[i].geometry, ResolveHandleColor(AxisAt(i / 2), AxisAt(i / 2) == CurrentAxis()));
}

TransformGizmo::Axis ScaleRectTransformGizmo::UpdateFromPointer(const Ray& ray) {
    m_currentHandle = -1;
    float nearest = 1;  // in reaches
    for (int i = 0; i < kHandleCount; i++) {
        const float reach = (m_minSelectedDistanceCheck + m_boxSize) * GetDistanceMultiplier(m_handles[i].position);
        if (const float distance = DistanceToLine(m_handles[i].geometry, ray) / reach; distance < nearest)
            nearest = distance, m_currentHandle = i;
    }
    return m_currentHandle < 0 ? Axis::None : AxisAt(m_currentHandle / 2);
}

void ScaleRectTransformGizmo::OnStartGizmoDrag() {
    std::ranges::transform(m_handles, m_handlePositionsOnDrag.begin(), &Handle::position);
    m_dragPointerOffset = PointerPos() - Flat(ViewCam().ToScreen(m_handles[m_currentHandle].position));
}

std::optional<float> ScaleRectTransformGizmo::Ratio() const {
    const Transform& eye = ViewCam().GetTransform();
    const Vec3 grabbed = m_handlePositionsOnDrag[m_currentHandle], centre = m_handlePositionsOnDrag[kCenter];
    const auto pointer =
        Geometry::LinePlaneIntersect(ViewCam().RayAt(PointerPos() - m_dragPointerOffset), grabbed, eye.Forward());
    if (!pointer) return {};
    if (m_currentHandle == kCenter)
        return 1 + Dot(eye.Right(), *pointer - centre) / (Style().HandleLength * GetDistanceMultiplier(Pivot()));

    const Vec3 extent = (grabbed - centre) * 2;
    if (Normalise(extent) == Vec3{}) return {};  // flat this way
    return 1 + Dot(*pointer - grabbed, extent) / Dot(extent, extent);
}

void ScaleRectTransformGizmo::HandleApplyTransformation(Transformation::TransformOperation& operation) {
    const std::optional<float> ratio = Ratio();
    if (!ratio) return;
    const bool all = m_currentHandle == kCenter;
    const Vec3 scaled = all ? Vec3::One() : Axes::World()[m_currentHandle / 2];
    const Vec3 factor = Vec3::One() + scaled * (Stepped(*ratio, m_increment) - 1);
    const Vec3 anchor = m_handlePositionsOnDrag[all ? kNegativeY : m_currentHandle ^ 1];
    for (const Item& item : operation.Items()) {
        item.Untransform();
        Transformation::TransformationUtils::ScaleAround(item.GetTransform(), anchor,
                                                         m_transformHelper->GetLocalScale(item, factor));
    }
    operation.NotifyTransformationModified();
}

void ScaleRectTransformGizmo::Describe(Type<ScaleRectTransformGizmo>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.ScaleRectTransformGizmo").Base<TransformGizmo>();
    t.Field("m_boxSize", &ScaleRectTransformGizmo::m_boxSize);
    t.Field("m_radius", &ScaleRectTransformGizmo::m_radius);
    t.Field("m_increment", &ScaleRectTransformGizmo::m_increment);
}

}  // namespace VYRGames::RuntimeEditor::Handles
