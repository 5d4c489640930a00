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

namespace VYRGames::RuntimeEditor {
namespace {

constexpr double kLongestClick = 0.5, kLongestTap = 0.2, kLongestHold = 1;  // seconds
constexpr float kMouseSlack = 0.002f, kTouchSlack = 0.01f;                  // shares of the screen

}  // namespace

void ObjectSelector::BecomeCurrent() {
    if (s_currentSelector && CurrentSelector() != this) {
        Log::Error("Another object selector already exists. This object will not be assigned as the current selector.",
                   this);
        return;
    }
    s_currentSelector = this;
    OnSelectorChanged.Raise();
}

void ObjectSelector::OnDisable() {
    if (CurrentSelector() != this) return;
    s_currentSelector = nullptr;
    OnSelectorChanged.Raise();
}

void ObjectSelector::OnUpdate() {
    if (CurrentSelector() != this || IsSelectionLocked() ||
        InputConsumption::IsInputBeingConsumed(PointerDescription::MouseLeft) ||
        InputConsumption::IsInputBeingConsumed(PointerDescription::Touch0)) {
        m_mousePress = m_touchPress = std::nullopt;  // the press is another tool's, and so is its end
        return;
    }
    const std::optional<Click> click = ProcessMouse().or_else([&] { return ProcessTouch(); });
    if (!click || !IsOnScreen(click->at)) return;
    m_mousePress = m_touchPress = std::nullopt;
    SelectAtScreenPos(TruncateToInt(click->at.x), TruncateToInt(click->at.y), click->append);
}

std::optional<ObjectSelector::Click> ObjectSelector::ProcessMouse() {
    const Vec2 at = Input::MousePosition();
    if (Input::Pressed(Key::MouseLeft)) m_mousePress = Press{Time::Unscaled(), ToViewport(at)};
    if (m_mousePress && (Distance(ToViewport(at), m_mousePress->viewportPoint) > kMouseSlack || IsOverUi(at)))
        m_mousePress.reset();
    if (!m_mousePress || !Input::Released(Key::MouseLeft)) return {};
    if (Time::Unscaled() - std::exchange(m_mousePress, {})->time > kLongestClick) return {};
    return Click{at, IsControlHeld()};
}

std::optional<ObjectSelector::Click> ObjectSelector::ProcessTouch() {
    const Touch* touch = FindFinger(0);
    if (!touch) return {};
    if (touch->phase == TouchPhase::Began) m_touchPress = Press{Time::Unscaled(), ToViewport(touch->position)};
    if (m_touchPress && (touch->phase == TouchPhase::Cancelled || IsOverUi(touch->position) ||
                         Distance(ToViewport(touch->position), m_touchPress->viewportPoint) > kTouchSlack))
        m_touchPress.reset();
    if (!m_touchPress || touch->phase != TouchPhase::Ended) return {};
    const double held = Time::Unscaled() - std::exchange(m_touchPress, {})->time;
    if (held > kLongestHold) return {};
    return Click{touch->position, held > kLongestTap};
}

void ObjectSelector::SelectAtScreenPos(int x, int y, bool append) {
    SceneObject* object = nullptr;
    if (Renderer* renderer = PixelPerfectSelection::GetRendererAtScreenPoint(x, y))
        object = m_objectResolver ? m_objectResolver->ResolveSelectedObject(*renderer)
                                  : &renderer->GetTransform().Root().GetObject();
    Select(object, append && !m_disallowAppend);
}

void ObjectSelector::Select(SceneObject* object, bool append) {
    struct Changing {
        ~Changing() { s_invokingSelectionChange = false; }
    } changing;
    s_invokingSelectionChange = true;

    SelectionSet& set = GetSelectionSetOrFallback(m_selectionSet);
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
    t.Field("m_selectionSet", &ObjectSelector::m_selectionSet);
    t.Field("m_objectResolver", &ObjectSelector::m_objectResolver);
    t.Field("m_disallowAppend", &ObjectSelector::m_disallowAppend);
}

}  // namespace VYRGames::RuntimeEditor
