#include "game/framework/ui/widgets/touch_widgets.h"

#include "engine/input/screen.h"
#include "engine/render/camera.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/input/raycasters.h"

using namespace engine;

namespace game {

// ---- The directional pad

void ButtonDPad::OnEnable() {
    RectAreaRegistry::Register(*Get<canvas::RectTransform>());
    shownLeft_ = shownRight_ = offColor;
    for (const auto& arrow : {left, right})
        if (arrow) {
            arrow->raycasts = false;
            arrow->Fade(offColor, 0, true);
        }
}
void ButtonDPad::OnDisable() { RectAreaRegistry::Unregister(*Get<canvas::RectTransform>()); }

void ButtonDPad::OnPointerHover(canvas::PointerEvent& event) {
    if (!interactable || (requireDownState && (event.rawPressed.Get() != &GetObject()))) return;
    const auto& area = *Get<canvas::RectTransform>();
    const auto at = area.ToLocal(event.position, EventCameraOf(*this));
    const Rect local = area.Local();
    const Vec2 now{at && local.width > 0 ? (at->x - local.Centre().x) / (local.width / 2) : 0, 0};
    if (!Near(std::exchange(axis_, now), now)) onValueChanged.Raise(axis_);
}
void ButtonDPad::OnPointerExit(canvas::PointerEvent&) {
    axis_ = {};
    onValueChanged.Raise(axis_);
}

void ButtonDPad::OnUpdate() {
    if (!left || !right) return;
    ShowArrow(*left, shownLeft_, axis_.x < 0);
    ShowArrow(*right, shownRight_, axis_.x > 0);
}
void ButtonDPad::ShowArrow(canvas::Image& arrow, Colour& shown, bool isOn) const {
    const Colour wanted = !interactable ? disabledColor : isOn ? onColor : offColor;
    if (std::exchange(shown, wanted) != wanted) arrow.Fade(wanted, interactable ? fadeDuration : 0, true);
}

// ---- Dragging a button

void ButtonDraggable::OnBeginDrag(canvas::PointerEvent& event) {
    localDragStart_ = Rectangle().ToLocal(event.pressPosition, event.pressHit.camera.Get()).value_or(Vec2());
}
void ButtonDraggable::OnDrag(canvas::PointerEvent& event) {
    MoveUnder(localDragStart_, event.position, event.pressHit.camera.Get());
    Confine(event.pressHit.camera.Get());
}

void ButtonDraggable::MoveUnder(Vec2 local, Vec2 screen, Camera* camera) {
    const auto at = Rectangle().ToLocal(screen, camera);
    if (at) GetTransform().SetPosition(GetTransform().PointToWorld({at->x - local.x, at->y - local.y, 0}));
}

// A button that is larger than its bounds lies at their left or lower edge.
void ButtonDraggable::Confine(Camera* camera) {
    const Vec2 screen{float(Screen::Width()), float(Screen::Height())};
    const auto corners = Rectangle().Corners();
    const Vec2 under = viewportBounds.Min() * screen - ScreenPointOf(corners[0], camera),
               over = viewportBounds.Max() * screen - ScreenPointOf(corners[2], camera);
    const Vec2 back{std::max(std::min(over.x, 0.f), under.x), std::max(std::min(over.y, 0.f), under.y)};
    MoveUnder({}, ScreenPointOf(GetTransform().Position(), camera) + back, camera);
}

// ---- Swipes

void SwipeInputZone::OnDrag(canvas::PointerEvent& event) {
    if (!listener_ || !tracking_) return;
    const auto& zone = *Get<canvas::RectTransform>();
    if (!zone.Contains(event.position, event.pressHit.camera.Get())) return Abandon();
    currentSwipe_ += event.delta;
    if (horizontal && std::abs(currentSwipe_.x) > horizontalThreshold * zone.Local().width / 100)
        std::exchange(currentSwipe_, {}).x < 0 ? listener_->Right() : listener_->Left();
    if (vertical && std::abs(currentSwipe_.y) > verticalThreshold * zone.Local().height / 100)
        std::exchange(currentSwipe_, {}).y < 0 ? listener_->Up() : listener_->Down();
}

// ---- Names in scenes and templates

void ButtonDPad::Describe(Type<ButtonDPad>& t) {
    t.Name("VYRFramework.ButtonDPad").Base<Behaviour>();
    t.Field("onColor", &ButtonDPad::onColor);
    t.Field("offColor", &ButtonDPad::offColor);
    t.Field("disabledColor", &ButtonDPad::disabledColor);
    t.Field("fadeDuration", &ButtonDPad::fadeDuration);
    t.Field("requireDownState", &ButtonDPad::requireDownState);
    t.Field("left", &ButtonDPad::left);
    t.Field("right", &ButtonDPad::right);
    t.Field("interactable", &ButtonDPad::interactable);
    t.Field("onValueChanged", &ButtonDPad::onValueChanged);
}
void ButtonDraggable::Describe(Type<ButtonDraggable>& t) {
    t.Name("VYRFramework.ButtonDraggable").Base<ButtonExtended>();
    t.Field("viewportBounds", &ButtonDraggable::viewportBounds);
}
void SwipeInputZone::Describe(Type<SwipeInputZone>& t) {
    t.Name("VYRFramework.SwipeInputZone").Base<Behaviour>();
    t.Field("horizontal", &SwipeInputZone::horizontal);
    t.Field("horizontalThreshold", &SwipeInputZone::horizontalThreshold);
    t.Field("vertical", &SwipeInputZone::vertical);
    t.Field("verticalThreshold", &SwipeInputZone::verticalThreshold);
}

}  // namespace game
