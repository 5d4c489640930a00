#include "game/editor/viewport/box_object_selector.h"

#include "engine/render/immediate.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/gizmos/gizmo_geometry.h"
#include "game/editor/viewport/object_selector.h"
#include "game/editor/viewport/view_camera.h"

using namespace engine;

namespace game {
namespace {

bool AnyOwnRendererTouchesFrustum(const Camera& camera, const RuntimeEditableEntity& entity, const Mat4& frustum) {
    return std::ranges::any_of(entity.GetAll<Renderer>(Where::Below), [&](const Renderer* renderer) {
        if (!renderer->Enabled() || !(camera.Mask() >> renderer->GetObject().Layer() & 1)) return false;
        if (!ViewCamera::Touches(frustum, renderer->WorldBounds()) ||
            renderer->Get<RuntimeEntityBase>(Where::Above) != &entity)
            return false;
        return !dynamic_cast<const MeshRenderer*>(renderer) ||
               ViewCamera::Touches(frustum * renderer->GetTransform().LocalToWorld(), renderer->LocalBounds());
    });
}

}  // namespace

void BoxObjectSelector::AddEntitiesTouchingScreenRect(const Rect& area, std::vector<SceneObject*>& output) {
    const Camera* camera = ViewCamera::Active();
    if (!camera) return;
    const Mat4 frustum = ViewCamera::PickMatrix(*camera, area) * camera->Projection() * camera->View();
    for (const RuntimeEditableEntity* entity : Find::All<RuntimeEditableEntity>())
        if (entity->IsSelectable() && AnyOwnRendererTouchesFrustum(*camera, *entity, frustum))
            output.push_back(&entity->GetObject());
}

Rect BoxObjectSelector::Drag::Area() const {
    const Vec2 span = selectionEnd - selectionStart;
    return {std::min(selectionStart.x, selectionEnd.x), std::min(selectionStart.y, selectionEnd.y), std::abs(span.x),
            std::abs(span.y)};
}

void BoxObjectSelector::OnAwake() { Camera::afterDraw.Add(this, &BoxObjectSelector::DrawOutline); }

void BoxObjectSelector::OnEnable() {
    if (ObjectSelector::IsSelectionLocked()) return SetEnabled(false);
    mouseToken_ = PointerToken::Create(PointerDescription::MouseLeft);
    touchToken_ = PointerToken::Create(PointerDescription::Touch0);
    GetSelectionSetOrFallback(selectionSet).ClearSelection();
    onSelectionStart.Raise();
}

void BoxObjectSelector::OnDisable() {
    drag_.reset();
    mouseToken_.UnlockInput();
    touchToken_.UnlockInput();
    onSelectionEnd.Raise();
}

void BoxObjectSelector::OnUpdate() {
    if (!drag_) TryBegin();
    if (!drag_ || Follow()) return;
    SelectAtRect(drag_->Area());
    SetEnabled(false);
}

void BoxObjectSelector::SelectAtRect(const Rect& area) {
    if (area.width < 1 || area.height < 1) return;
    std::vector<SceneObject*> touched;
    AddEntitiesTouchingScreenRect(area, touched);
    GetSelectionSetOrFallback(selectionSet).SelectObjects(touched);
}

void BoxObjectSelector::TryBegin() {
    const auto begin = [&](Vec2 at, bool isTouch, PointerToken& token, PointerDescription pointer) {
        // Another tool may have been using the pointer when this one was enabled
        if (!token.IsActive()) token = PointerToken::Create(pointer);
        if (token.IsActive() && !IsOverUi(at)) drag_ = Drag{at, at, isTouch};
    };
    if (const Touch* touch = FindFinger(0); touch && touch->phase == TouchPhase::Began)
        begin(touch->position, true, touchToken_, PointerDescription::Touch0);
    else if (Input::Pressed(Key::MouseLeft))
        begin(Input::MousePosition(), false, mouseToken_, PointerDescription::MouseLeft);
}

bool BoxObjectSelector::Follow() {
    if (!drag_->isUsingTouch) {
        drag_->selectionEnd = Input::MousePosition();
        return Input::Held(Key::MouseLeft);
    }
    const Touch* touch = FindFinger(0);
    if (touch) drag_->selectionEnd = touch->position;
    return touch && !HasLifted(*touch);
}

void BoxObjectSelector::DrawOutline(Camera& camera) {
    if (!drag_ || &camera != ViewCamera::Active()) return;
    const Vec2 a = drag_->selectionStart, b = drag_->selectionEnd;
    const Vec3 corners[] = {{a.x, a.y, 0}, {a.x, b.y, 0}, {b.x, b.y, 0}, {b.x, a.y, 0}};
    Immediate lines(Immediate::Lines, LineMaterial(), 0, Immediate::Pixels);
    for (int i = 0; i < 4; i++) lines.Point(corners[i]), lines.Point(corners[(i + 1) % 4]);
}

void BoxObjectSelector::Describe(Type<BoxObjectSelector>& t) {
    t.Name("VYRGames.RuntimeEditor.BoxObjectSelector").Base<Behaviour>();
    t.Field("m_selectionSet", &BoxObjectSelector::selectionSet);
    t.Field("m_onSelectionStart", &BoxObjectSelector::onSelectionStart);
    t.Field("m_onSelectionEnd", &BoxObjectSelector::onSelectionEnd);
}

}  // namespace game
