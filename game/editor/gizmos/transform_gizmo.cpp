#include "game/editor/gizmos/transform_gizmo.h"

#include "engine/types/type.h"
#include "game/editor/viewport/selection.h"
#include "game/editor/viewport/view_camera.h"

using namespace engine;

namespace game {

void TransformGizmo::OnAwake() {
    static Ref<TransformGizmoStyling> usual;
    if (!style && !usual) usual = new TransformGizmoStyling;
    if (!style) style = usual;
    Camera::afterDraw.Add(this, &TransformGizmo::RenderGizmoToScreen);
}

void TransformGizmo::OnUpdate() {
    const bool pressed = UpdateInput();
    if (!isTransforming_) Hover(pressed);
    else if (pointerActive_) ContinueDrag();
    else EndDrag(false);
}

// The camera and the objects may have moved since OnUpdate.
void TransformGizmo::OnLateUpdate() {
    if (!isTransforming_) hasSelection_ = EvaluateGizmoPosition();
    if (hasSelection_ && viewCamera_) UpdateGizmo();
}

void TransformGizmo::OnDisable() {
    if (isTransforming_) EndDrag(true);
    pointerActive_ = hasSelection_ = false;
}

bool TransformGizmo::UpdateInput() {
    const Touch* finger = FindFinger(0);
    if (pointerActive_) {
        const bool isMouse = pointerDescription_.IsMousePointer();
        pointerActive_ = isMouse ? Input::Held(Key::MouseLeft) : finger != nullptr;
        if (pointerActive_) {
            pointerPos_ = isMouse ? Input::MousePosition() : finger->position;
            pointerDelta_ = isMouse ? Input::MouseDelta() : finger->delta;
        }
        return false;
    }

    const bool clicked = Input::Pressed(Key::MouseLeft), touched = finger && finger->phase == TouchPhase::Began;
    pointerDescription_ = touched ? PointerDescription::Touch0 : PointerDescription::MouseLeft;
    pointerPos_ = touched ? finger->position : Input::MousePosition();
    pointerDelta_ = {};
    pointerActive_ =
        (clicked || touched) && !IsOverUi(pointerPos_) && !InputConsumption::IsInputBeingConsumed(pointerDescription_);
    return pointerActive_;
}

void TransformGizmo::Hover(bool pressed) {
    const bool points = pointerActive_ || (Input::MousePresent() && !IsOverUi(pointerPos_));
    const bool canHit = hasSelection_ && viewCamera_ && points && IsOnScreen(pointerPos_);
    currentAxis_ = canHit ? UpdateFromPointer(ViewCam().RayAt(pointerPos_)) : Axis::None;
    if (!pressed || currentAxis_ == Axis::None) return;
    if (!InputConsumption::TryConsumeInputForPointer(pointerDescription_, consumeInputToken_)) return;

    isTransforming_ = true;
    transformHelper->StartDragEvent(TransformableSelection::GetSelection(TransformationType()));
    OnStartGizmoDrag();
}

void TransformGizmo::ContinueDrag() {
    if (!viewCamera_ || ViewCamera::Active() != viewCamera_.Get()) transformHelper->EndDrag(true);
    if (TransformOperation* operation = transformHelper->DragOperation()) HandleApplyTransformation(*operation);
}

void TransformGizmo::EndDrag(bool cancelled) {
    isTransforming_ = false;
    currentAxis_ = Axis::None;
    consumeInputToken_.UnlockInput();
    ResetTransformingState();
    if (transformHelper) transformHelper->EndDrag(cancelled);
}

bool TransformGizmo::EvaluateGizmoPosition() {
    viewCamera_ = ViewCamera::Active();
    const SceneObject* first = Selection::FirstSelectedAncestor();
    if (!first || !viewCamera_) return false;

    TransformableSelection::GetSelection(items_, TransformationType());
    const SceneObject& reference = items_.empty() ? *first : *items_.front().target;
    pivot_ = UseCenterPivot() ? TransformationUtils::GetCenterPoint(Selection::SelectedAncestors())
                              : TransformationUtils::GetPivotPoint(reference);
    axes_ = UseGlobalAxes() ? Axes::World() : Axes::Local(reference.GetTransform());
    onGizmoPositionUpdate.Raise(pivot_);
    return true;
}

void TransformGizmo::RenderGizmoToScreen(Camera& camera) {
    if (hasSelection_ && &camera == viewCamera_.Get()) RenderGizmo();
}

float TransformGizmo::GetDistanceMultiplier(Vec3 point) const {
    const Transform& eye = ViewCam().GetTransform();
    const float distance =
        ViewCam().HalfHeight() > 0 ? 2 * ViewCam().HalfHeight() : Dot(point - eye.Position(), eye.Forward());
    return std::max(std::abs(distance * sizeMultiplier), 0.01f);
}

Vec3 TransformGizmo::TowardsCamera() const {
    const Transform& eye = ViewCam().GetTransform();
    return ViewCam().HalfHeight() > 0 ? -eye.Forward() : Normalise(eye.Position() - pivot_);
}

std::optional<Vec3> TransformGizmo::PointerOnPlane(Vec3 normal) const {
    const Ray ray = ViewCam().RayAt(pointerPos_);
    const std::optional<Vec3> point = Geometry::LinePlaneIntersect(ray, pivot_, normal);
    // Beyond the horizon, the point would be behind the camera
    return point && Dot(*point - ray.origin, ray.direction) > 0 ? point : std::nullopt;
}

TransformGizmo::Axis TransformGizmo::NearestAxis(const AxisVectors& handles,
                                                 float (*measure)(std::span<const Vec3>, const Ray&), const Ray& ray,
                                                 float threshold) {
    const std::array distances{measure(handles[0], ray), measure(handles[1], ray), measure(handles[2], ray)};
    const auto nearest = std::ranges::min_element(distances);
    return *nearest <= threshold ? AxisAt(int(nearest - distances.begin())) : Axis::None;
}

float TransformGizmo::Stepped(float value, float increment) const {
    return transformHelper->IsIncrementing() ? StepTo(value, increment) : value;
}

Colour TransformGizmo::ResolveHandleColor(Axis axis, bool isCurrentHandle) const {
    if (isCurrentHandle) return isTransforming_ ? Style().colorSelected : Style().colorHovered;
    const Colour32 colours[] = {{}, Style().colorX, Style().colorY, Style().colorZ, Style().colorAll};
    return colours[int(axis)];
}

void TransformGizmo::Mirror(Vec3 signs) {
    transformHelper->TransformSelection(game::TransformationType::Scale,
                                        [&](const Item& item) { item.SetScaleAboutPivot(item.state.scale * signs); });
}

void TransformGizmo::Describe(Type<TransformGizmo>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.TransformGizmo").Base<Behaviour>();
    t.Field("m_style", &TransformGizmo::style);
    t.Field("m_transformHelper", &TransformGizmo::transformHelper);
    t.Field("m_minSelectedDistanceCheck", &TransformGizmo::minSelectedDistanceCheck);
    t.Field("m_sizeMultiplier", &TransformGizmo::sizeMultiplier);
    t.Field("m_onGizmoPositionUpdate", &TransformGizmo::onGizmoPositionUpdate);
    t.Method("MirrorX", &TransformGizmo::MirrorX);
    t.Method("MirrorZ", &TransformGizmo::MirrorZ);
}

void TransformGizmoStyling::Describe(Type<TransformGizmoStyling>& t) {
    using Style = TransformGizmoStyling;
    t.Name("VYRGames.RuntimeEditor.Handles.TransformGizmoStyling").Base<DataAsset>();
    t.Field("m_colorX", &Style::colorX);
    t.Field("m_colorY", &Style::colorY);
    t.Field("m_colorZ", &Style::colorZ);
    t.Field("m_colorAll", &Style::colorAll);
    t.Field("m_colorSelected", &Style::colorSelected);
    t.Field("m_colorHovered", &Style::colorHovered);
    t.Field("m_handleWidth", &Style::handleWidth);
    t.Field("m_handleLength", &Style::handleLength);
}

}  // namespace game
