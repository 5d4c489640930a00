#include "game/framework/ui/lists/snap_effects.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

// ---- The list that drives the effects

void ScrollRectSnapTransition::TransitionData::Apply(float amount) {
    transitionValue = amount;
    for (const auto& [owner, effect] : transitions)
        if (owner) effect->Transition(amount);
}

void ScrollRectSnapTransition::ForceUpdateTransitions() {
    itemTransitions_.clear();
    for (const Transform* item : Items()) {
        TransitionData& data = itemTransitions_.emplace_back();
        for (ITransitionable* effect : item->GetAll<ITransitionable>(Where::Below))
            data.transitions.emplace_back(dynamic_cast<Component*>(effect), effect);
        data.Apply(0);
    }
}

float ScrollRectSnapTransition::AmountFor(const Transform& item) const {
    if (onlyTransitionOnFocus && !hasSelection_ && !hover_) return 0;
    if (affectAll || Items().size() == 1) return 1;
    const Vec3 gap = Items()[0]->Position() - Items()[1]->Position();
    const float spacing = std::abs(horizontal ? gap.x : gap.y), fade = spacing * transitionFalloff;
    const float beyond = Distance(item.Position(), viewport->GetTransform().Position()) - spacing * (transitionRange - 1);
    return beyond <= 0 ? 1 : beyond < fade ? 1 - beyond / fade : 0;
}

void ScrollRectSnapTransition::OnLateUpdate() {
    ScrollRectSnap::OnLateUpdate();
    if (itemTransitions_.size() != Items().size()) ForceUpdateTransitions();
    float largest = 0;
    bool anyChanged = false;
    for (std::size_t i = 0; i < itemTransitions_.size(); i++) {
        const float amount = AmountFor(*Items()[i]);
        largest = std::max(largest, amount);
        if (amount == itemTransitions_[i].transitionValue) continue;
        itemTransitions_[i].Apply(amount);
        anyChanged |= !itemTransitions_[i].transitions.empty();
    }
    if (anyChanged) onTransitionValueChanged.Raise(largest);
}

// ---- Scrollbar and mirror

void ScrollRectSnapScrollbar::OnPointerDown(canvas::PointerEvent& event) {
    Scrollbar::OnPointerDown(event);
    snap->SetAsDragged(true);
}
void ScrollRectSnapScrollbar::OnDrag(canvas::PointerEvent& event) {
    Scrollbar::OnDrag(event);
    snap->SetAsDragged(true);
}
void ScrollRectSnapScrollbar::OnPointerUp(canvas::PointerEvent& event) {
    Scrollbar::OnPointerUp(event);
    snap->SetAsDragged(false);
}

void ScrollRectMirror::OnAwake() {
    if (source) source->changed.Add(this, &ScrollRectMirror::OnValueChanged);  // the subscription ends with this object
}
void ScrollRectMirror::OnValueChanged(Vec2 position) {
    if (mirror) mirror->SetPosition({Clamp01(position.x), Clamp01(position.y)});
}

// ---- Effects

void DisplacementTransition::SetUp(canvas::RectTransform* moved, Vec2 offset) {
    item = moved;
    transitionOffset = offset;
    if (moved) anchorOrigin_ = moved->Anchored();
}
void DisplacementTransition::Transition(float amount) {
    if (item) item->SetAnchored(anchorOrigin_ + transitionOffset * Clamp01(amount));
}

void TransformDisplacementTransition::BeginTransition(Transform& moved, Vec3 start, Vec3 offset) {
    item = &moved;
    startLocation = start;
    transitionOffset = offset;
}
void TransformDisplacementTransition::BeginTransition(Transform& moved, Vec3 offset) {
    BeginTransition(moved, moved.LocalPosition(), offset);
}
void TransformDisplacementTransition::Transition(float amount) {
    if (item) item->SetLocalPosition(startLocation + transitionOffset * Clamp01(amount));
}

ItemBarTransition& ItemBarTransition::Create(Transform& holder, Transform& item, Vec3 position, Vec3 offset, Vec3 scale,
                                             float factor) {
    auto& effect = holder.GetObject().Add<ItemBarTransition>();
    effect.BeginTransition(item, position, offset);
    effect.initialItemScale = scale;
    effect.scaleOffset = scale * factor;
    effect.hasInitialized_ = true;
    return effect;
}
void ItemBarTransition::Initialize() {
    if (!autoInitialize || std::exchange(hasInitialized_, true)) return;
    initialItemScale = GetTransform().LocalScale();
    startLocation = GetTransform().LocalPosition();
}
void ItemBarTransition::Transition(float amount) {
    Initialize();
    TransformDisplacementTransition::Transition(amount);
    if (item) item->SetLocalScale(Lerp(initialItemScale, scaleOffset, amount));
}

// ---- Names in scenes and templates

void ScrollRectSnapTransition::Describe(Type<ScrollRectSnapTransition>& t) {
    t.Name("VYRFramework.ScrollRectSnapTransition").Base<ScrollRectSnap>();
    t.Field("affectAll", &ScrollRectSnapTransition::affectAll);
    t.Field("onlyTransitionOnFocus", &ScrollRectSnapTransition::onlyTransitionOnFocus);
    t.Field("transitionRange", &ScrollRectSnapTransition::transitionRange);
    t.Field("transitionFalloff", &ScrollRectSnapTransition::transitionFalloff);
}
void ScrollRectSnapScrollbar::Describe(Type<ScrollRectSnapScrollbar>& t) {
    t.Name("VYRFramework.ScrollRectSnapScrollbar").Base<Scrollbar>();
    t.Field("snap", &ScrollRectSnapScrollbar::snap);
}
void ScrollRectMirror::Describe(Type<ScrollRectMirror>& t) {
    t.Name("VYRFramework.ScrollRectMirror").Base<Behaviour>();
    t.Field("source", &ScrollRectMirror::source);
    t.Field("mirror", &ScrollRectMirror::mirror);
}
void DisplacementTransition::Describe(Type<DisplacementTransition>& t) {
    t.Name("VYRFramework.DisplacementTransition").Base<Behaviour>();
    t.Field("transitionOffset", &DisplacementTransition::transitionOffset);
    t.Field("item", &DisplacementTransition::item);
}
void TransformDisplacementTransition::Describe(Type<TransformDisplacementTransition>& t) {
    t.Name("VYRFramework.TransformDisplacementTransition").Base<Behaviour>();
    t.Field("startLocation", &TransformDisplacementTransition::startLocation);
    t.Field("transitionOffset", &TransformDisplacementTransition::transitionOffset);
    t.Field("item", &TransformDisplacementTransition::item);
}
void ItemBarTransition::Describe(Type<ItemBarTransition>& t) {
    t.Name("VYRFramework.ItemBarTransition").Base<TransformDisplacementTransition>();
    t.Field("autoInitialize", &ItemBarTransition::autoInitialize);
    t.Field("initialItemScale", &ItemBarTransition::initialItemScale);
    t.Field("scaleOffset", &ItemBarTransition::scaleOffset);
}

}  // namespace game
