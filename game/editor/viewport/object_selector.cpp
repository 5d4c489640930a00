#include "game/editor/viewport/object_selector.h"

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/viewport/pixel_perfect_selection.h"
#include "game/editor/viewport/pointer.h"

using namespace engine;

namespace game {
namespace {

constexpr double kLongestClick = 0.5, kLongestTap = 0.2, kLongestHold = 1;  // seconds
constexpr float kMouseSlack = 0.002f, kTouchSlack = 0.01f;                  // shares of the screen

}  // namespace

void ObjectSelector::BecomeCurrent() {
    if (currentSelector_ && CurrentSelector() != this) {
        Log::Error("Another object selector already exists. This object will not be assigned as the current selector.",
                   this);
        return;
    }
    currentSelector_ = this;
    onSelectorChanged.Raise();
}

void ObjectSelector::OnDisable() {
    if (CurrentSelector() != this) return;
    currentSelector_ = nullptr;
    onSelectorChanged.Raise();
}

void ObjectSelector::OnUpdate() {
    if (CurrentSelector() != this || IsSelectionLocked() ||
        InputConsumption::IsInputBeingConsumed(PointerDescription::MouseLeft) ||
        InputConsumption::IsInputBeingConsumed(PointerDescription::Touch0)) {
        mousePress_ = touchPress_ = std::nullopt;  // another tool has taken the press, so its end isn't a click here
        return;
    }
    const std::optional<Click> click = ProcessMouse().or_else([&] { return ProcessTouch(); });
    if (!click || !IsOnScreen(click->at)) return;
    mousePress_ = touchPress_ = std::nullopt;
    SelectAtScreenPos(TruncateToInt(click->at.x), TruncateToInt(click->at.y), click->append);
}

std::optional<ObjectSelector::Click> ObjectSelector::ProcessMouse() {
    const Vec2 at = Input::MousePosition();
    if (Input::Pressed(Key::MouseLeft)) mousePress_ = Press{Time::Unscaled(), ToViewport(at)};
    if (mousePress_ && (Distance(ToViewport(at), mousePress_->viewportPoint) > kMouseSlack || IsOverUi(at)))
        mousePress_.reset();
    if (!mousePress_ || !Input::Released(Key::MouseLeft)) return {};
    if (Time::Unscaled() - std::exchange(mousePress_, {})->time > kLongestClick) return {};
    return Click{at, IsControlHeld()};
}

std::optional<ObjectSelector::Click> ObjectSelector::ProcessTouch() {
    const Touch* touch = FindFinger(0);
    if (!touch) return {};
    if (touch->phase == TouchPhase::Began) touchPress_ = Press{Time::Unscaled(), ToViewport(touch->position)};
    if (touchPress_ && (touch->phase == TouchPhase::Cancelled || IsOverUi(touch->position) ||
                        Distance(ToViewport(touch->position), touchPress_->viewportPoint) > kTouchSlack))
        touchPress_.reset();
    if (!touchPress_ || touch->phase != TouchPhase::Ended) return {};
    const double held = Time::Unscaled() - std::exchange(touchPress_, {})->time;
    if (held > kLongestHold) return {};
    return Click{touch->position, held > kLongestTap};
}

void ObjectSelector::SelectAtScreenPos(int x, int y, bool append) {
    SceneObject* object = nullptr;
    if (Renderer* renderer = PixelPerfectSelection::GetRendererAtScreenPoint(x, y))
        object =
            objectResolver ? objectResolver->ResolveSelectedObject(*renderer) : &renderer->GetTransform().Root().GetObject();
    Select(object, append && !disallowAppend);
}

void ObjectSelector::Select(SceneObject* object, bool append) {
    struct Changing {
        ~Changing() { invokingSelectionChange_ = false; }
    } changing;
    invokingSelectionChange_ = true;

    SelectionSet& set = GetSelectionSetOrFallback(selectionSet);
    if (!object || !append) set.SelectObject(object);
    else if (set.IsSelected(object)) set.RemoveFromSelection(object);
    else set.AddToSelection(object);
}

void SelectableObjectResolver::Describe(Type<SelectableObjectResolver>& t) {
    t.Name("VYRGames.RuntimeEditor.SelectableObjectResolver").Base<Behaviour>();
}

SceneObject* SelectableEntityResolver::ResolveSelectedObject(Renderer& renderer) const {
    const auto* entity = renderer.Get<RuntimeEntityBase>(Where::Above);
    return entity ? &entity->GetObject() : nullptr;
}

void SelectableEntityResolver::Describe(Type<SelectableEntityResolver>& t) {
    t.Name("VYRGames.RuntimeEditor.SelectableEntityResolver").Base<SelectableObjectResolver>();
}

void ObjectSelector::Describe(Type<ObjectSelector>& t) {
    t.Name("VYRGames.RuntimeEditor.ObjectSelector").Base<Behaviour>();
    t.Field("m_selectionSet", &ObjectSelector::selectionSet);
    t.Field("m_objectResolver", &ObjectSelector::objectResolver);
    t.Field("m_disallowAppend", &ObjectSelector::disallowAppend);
}

}  // namespace game
