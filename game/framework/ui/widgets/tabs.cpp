#include "game/framework/ui/widgets/tabs.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/layout.h"

using namespace engine;

namespace game {

void ResponsiveTabBar::OnAwake() {
    for (const Transform* child : GetTransform().Children()) {
        auto* toggle = child->Get<canvas::Toggle>();
        auto* layout = child->Get<canvas::LayoutElement>();
        if (!child->GetObject().ActiveSelf() || !toggle || !layout) continue;
        const Transform* label = child->Find("LabelOff");
        tabs_.push_back({toggle, layout, label ? &label->GetObject() : nullptr, layout->preferred.x, layout->least.x});
    }
}
// The layout notices by itself whether a width has changed.
void ResponsiveTabBar::OnLateUpdate() {
    for (const Tab& tab : tabs_) {
        if (!tab.toggle) continue;
        const bool isOn = tab.toggle->On();
        tab.layout->preferred.x = isOn ? tab.fullPreferredWidth : compactTabWidth;
        tab.layout->least.x = isOn ? tab.fullMinWidth : compactTabWidth;
        if (!isOn && tab.labelOff) tab.labelOff->SetActive(false);
    }
}

void SelectableTab::OnPointerDown(canvas::PointerEvent& event) {
    Selectable::OnPointerDown(event);
    active_ = true;
}
void SelectableTab::OnDeselect(canvas::EventData& data) {
    Selectable::OnDeselect(data);
    if (auto* image = dynamic_cast<canvas::Image*>(target.Get())) image->overrideSprite = active_ ? selectedSprite : nullptr;
}

void ToggleSwap::OnLateUpdate() {
    if (shownOn_ != On()) Show(CurrentState(), false);
}
void ToggleSwap::Show(State state, bool instant) {
    if (!GetObject().ActiveInHierarchy()) return;
    shownOn_ = On();
    if (transition != Transition::Colours && transition != Transition::Sprites) return Toggle::Show(state, instant);
    const Ref<canvas::Graphic> own = target, visible = On() ? mark : target, hidden = On() ? target : mark;
    if (visible) visible->SetEnabled(true);
    if (hidden) hidden->SetEnabled(false);
    if (transition == Transition::Colours) {
        if (state == State::Normal && On()) state = State::Highlighted;
        // Hides the graphic at once, so that it fades in next time
        if (hidden) hidden->Fade(colours.normal.WithAlpha(0), 0, true);
    }
    target = visible;
    Toggle::Show(state, instant);
    target = own;
}

void ToggleTracker::EnableLastToggle() {
    if (const auto toggle = lastToggle_ ? lastToggle_ : defaultToggle) toggle->Set(true);
}

// Not when it wakes: the toggles below wake later.
void ToggleDetectAllOff::OnStart() {
    group_ = Get<canvas::ToggleGroup>();
    isAnyToggleOn_ = group_ && group_->AnyOn();
}
void ToggleDetectAllOff::OnLateUpdate() {
    if (!group_) return Destroy(this);
    const bool isAnyOn = group_->AnyOn();
    if (std::exchange(isAnyToggleOn_, isAnyOn) != isAnyOn) onAnyToggleOnStateChanged.Raise(isAnyOn);
}

// ---- Names in scenes and templates

void ResponsiveTabBar::Describe(Type<ResponsiveTabBar>& t) {
    t.Name("VYRFramework.ResponsiveTabBar").Base<Behaviour>();
    t.Field("m_compactTabWidth", &ResponsiveTabBar::compactTabWidth);
}
void SelectableTab::Describe(Type<SelectableTab>& t) {
    t.Name("VYRFramework.SelectableTab").Base<Selectable>();
    t.Field("selectedSprite", &SelectableTab::selectedSprite);
}
void ToggleSwap::Describe(Type<ToggleSwap>& t) { t.Name("VYRFramework.ToggleSwap").Base<Toggle>(); }
void ToggleTracker::Describe(Type<ToggleTracker>& t) {
    t.Name("VYRFramework.ToggleTracker").Base<Behaviour>();
    t.Field("m_defaultToggle", &ToggleTracker::defaultToggle);
    t.Method("NotifyToggleActivated", &ToggleTracker::NotifyToggleActivated);
    t.Method("EnableLastToggle", &ToggleTracker::EnableLastToggle);
}
void ToggleDetectAllOff::Describe(Type<ToggleDetectAllOff>& t) {
    t.Name("VYRFramework.ToggleDetectAllOff").Base<Behaviour>();
    t.Field("m_onAnyToggleOnStateChanged", &ToggleDetectAllOff::onAnyToggleOnStateChanged);
}

}  // namespace game
