#include "game/editor/gizmos/transform_gizmo.h"

#include "engine/types/type.h"
#include "game/editor/viewport/selection.h"
#include "game/editor/viewport/view_camera.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Handles {

using namespace Transformation;
using namespace TransformGizmoInternal;

void TransformGizmo::OnAwake() {
    static Ref<TransformGizmoStyling> usual;
    if (!m_style && !usual) usual = new TransformGizmoStyling;
    if (!m_style) m_style = usual;
    Camera::AfterDraw.Add(this, &TransformGizmo::RenderGizmoToScreen);
}

void TransformGizmo::OnUpdate() {
    const bool pressed = UpdateInput();
    if (!m_isTransforming) Hover(pressed);
    else if (m_pointerActive) ContinueDrag();
    else EndDrag(false);
}

// The camera and the objects may have moved since OnUpdate.
void TransformGizmo::OnLateUpdate() {
    if (!m_isTransforming) m_hasSelection = EvaluateGizmoPosition();
    if (m_hasSelection && m_viewCamera) UpdateGizmo();
}

void TransformGizmo::OnDisable() {
    if (m_isTransforming) EndDrag(true);
    m_pointerActive = m_hasSelection = false;
}

bool TransformGizmo::UpdateInput() {
    const Touch* finger = FindFinger(0);
    if (m_pointerActive) {
        const bool isMouse = m_pointerDescription.IsMousePointer();
        m_pointerActive = isMouse ? Input::Held(Key::MouseLeft) : finger != nullptr;
        if (m_pointerActive) {
            m_pointerPos = isMouse ? Input::MousePosition() : finger->position;
            m_pointerDelta = isMouse ? Input::MouseDelta() : finger->delta;
        }
        return false;
    }

    const bool clicked = Input::Pressed(Key::MouseLeft), touched = finger && finger->phase == TouchPhase::Began;
    m_pointerDescription = touched ? PointerDescription::Touch0 : PointerDescription::MouseLeft;
    m_pointerPos = touched ? finger->position : Input::MousePosition();
    m_pointerDelta = {};
    m_pointerActive =
        (clicked || touched) && !IsOverUi(m_pointerPos) && !InputConsumption::IsInputBeingConsumed(m_pointerDescription);
    return m_pointerActive;
}

void TransformGizmo::Hover(bool pressed) {
    const bool points = m_pointerActive || (Input::MousePresent() && !IsOverUi(m_pointerPos));
    const bool canHit = m_hasSelection && m_viewCamera && points && IsOnScreen(m_pointerPos);
    m_currentAxis = canHit ? UpdateFromPointer(ViewCam().RayAt(m_pointerPos)) : Axis::None;
    if (!pressed || m_currentAxis == Axis::None) return;
    if (!InputConsumption::TryConsumeInputForPointer(m_pointerDescription, m_consumeInputToken)) return;

    m_isTransforming = true;
    m_transformHelper->StartDragEvent(TransformableSelection::GetSelection(TransformationType()));
    OnStartGizmoDrag();
}

void TransformGizmo::ContinueDrag() {
    if (!m_viewCamera || ViewCamera::Active() != m_viewCamera.Get()) m_transformHelper->EndDrag(true);
    if (TransformOperation* operation = m_transformHelper->DragOperation()) HandleApplyTransformation(*operation);
}

void TransformGizmo::EndDrag(bool cancelled) {
    m_isTransforming = false;
    m_currentAxis = Axis::None;
    m_consumeInputToken.UnlockInput();
    ResetTransformingState();
    if (m_transformHelper) m_transformHelper->EndDrag(cancelled);
}

bool TransformGizmo::EvaluateGizmoPosition() {
    m_viewCamera = ViewCamera::Active();
    const SceneObject* first = Selection::FirstSelectedAncestor();
    if (!first || !m_viewCamera) return false;

    TransformableSelection::GetSelection(items_, TransformationType());
    const SceneObject& reference = items_.empty() ? *first : *items_.front().target;
    m_pivot = UseCenterPivot() ? TransformationUtils::GetCenterPoint(Selection::SelectedAncestors())
                               : TransformationUtils::GetPivotPoint(reference);
    m_axes = UseGlobalAxes() ? Axes::World() : Axes::Local(reference.GetTransform());
    m_onGizmoPositionUpdate.Raise(m_pivot);
    return true;
}

void TransformGizmo::RenderGizmoToScreen(Camera& camera) {
    if (m_hasSelection && &camera == m_viewCamera.Get()) RenderGizmo();
}

float TransformGizmo::GetDistanceMultiplier(Vec3 point) const {
    const Transform& eye = ViewCam().GetTransform();
    const float distance =
        ViewCam().HalfHeight() > 0 ? 2 * ViewCam().HalfHeight() : Dot(point - eye.Position(), eye.Forward());
    return std::max(std::abs(distance * m_sizeMultiplier), 0.01f);
}

Vec3 TransformGizmo::TowardsCamera() const {
    const Transform& eye = ViewCam().GetTransform();
    return ViewCam().HalfHeight() > 0 ? -eye.Forward() : Normalise(eye.Position() - m_pivot);
}

std::optional<Vec3> TransformGizmo::PointerOnPlane(Vec3 normal) const {
    const Ray ray = ViewCam().RayAt(m_pointerPos);
    const std::optional<Vec3> point = Geometry::LinePlaneIntersect(ray, m_pivot, normal);
    return point && Dot(*point - ray.origin, ray.direction) > 0 ? point : std::nullopt;  // beyond the horizon it lies behind
}

TransformGizmo::Axis TransformGizmo::NearestAxis(const AxisVectors& handles,
                                                 float (*measure)(std::span<const Vec3>, const Ray&), const Ray& ray,
                                                 float threshold) {
    const std::array distances{measure(handles[0], ray), measure(handles[1], ray), measure(handles[2], ray)};
    const auto nearest = std::ranges::min_element(distances);
    return *nearest <= threshold ? AxisAt(int(nearest - distances.begin())) : Axis::None;
}

float TransformGizmo::Stepped(float value, float increment) const {
    return m_transformHelper->IsIncrementing() ? StepTo(value, increment) : value;
}

Colour TransformGizmo::ResolveHandleColor(Axis axis, bool isCurrentHandle) const {
    if (isCurrentHandle) return m_isTransforming ? Style().ColorSelected : Style().ColorHovered;
    const Colour32 colours[] = {{}, Style().ColorX, Style().ColorY, Style().ColorZ, Style().ColorAll};
    return colours[int(axis)];
}

void TransformGizmo::Mirror(Vec3 signs) {
    m_transformHelper->TransformSelection(Transformation::TransformationType::Scale,
                                          [&](const Item& item) { item.SetScaleAboutPivot(item.state.scale * signs); });
}

void TransformGizmo::Describe(Type<TransformGizmo>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.TransformGizmo").Base<Behaviour>();
    t.Field("m_style", &TransformGizmo::m_style);
    t.Field("m_transformHelper", &TransformGizmo::m_transformHelper);
    t.Field("m_minSelectedDistanceCheck", &TransformGizmo::m_minSelectedDistanceCheck);
    t.Field("m_sizeMultiplier", &TransformGizmo::m_sizeMultiplier);
    t.Field("m_onGizmoPositionUpdate", &TransformGizmo::m_onGizmoPositionUpdate);
    t.Method("MirrorX", &TransformGizmo::MirrorX);
    t.Method("MirrorZ", &TransformGizmo::MirrorZ);
}

void TransformGizmoStyling::Describe(Type<TransformGizmoStyling>& t) {
    using Style = TransformGizmoStyling;
    t.Name("VYRGames.RuntimeEditor.Handles.TransformGizmoStyling").Base<DataAsset>();
    t.Field("m_colorX", &Style::ColorX);
    t.Field("m_colorY", &Style::ColorY);
    t.Field("m_colorZ", &Style::ColorZ);
    t.Field("m_colorAll", &Style::ColorAll);
    t.Field("m_colorSelected", &Style::ColorSelected);
    t.Field("m_colorHovered", &Style::ColorHovered);
    t.Field("m_handleWidth", &Style::HandleWidth);
    t.Field("m_handleLength", &Style::HandleLength);
}

}  // namespace VYRGames::RuntimeEditor::Handles
