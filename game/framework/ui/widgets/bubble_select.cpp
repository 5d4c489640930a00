#include "game/framework/ui/widgets/bubble_select.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/input/raycasters.h"

using namespace engine;

namespace game {

void BubbleSelect::OnAwake() {
    for (const Transform* child : GetTransform().Children())
        if (auto* button = child->Get<canvas::Button>()) Adopt(*button);
    SetBubbleCount(std::max(itemCount_, int(bubbles_.size())));
}

// ---- The number of bubbles

void BubbleSelect::Adopt(canvas::Button& bubble) {
    const int index = int(bubbles_.size());
    bubbles_.push_back(&bubble);
    bubble.clicked.RemoveAll();
    bubble.clicked
        .Add([self = Ref(this), index] {
            if (self) self->ClickBubble(index);
        })
        .Forget();
    bubble.transition = canvas::Selectable::Transition::Sprites;
    bubble.interactable = index != selectedIndex_;
    Style(index);
}

void BubbleSelect::SetBubbleCount(int count) {
    itemCount_ = std::max(count, 0);
    for (; int(bubbles_.size()) > itemCount_; bubbles_.pop_back()) Destroy(&bubbles_.back()->GetObject());
    while (int(bubbles_.size()) < itemCount_) {
        SceneObject& object = SceneObject::Create("Bubble", &GetTransform());
        object.Add<canvas::Image>();
        Adopt(object.Add<canvas::Button>());
    }
}

// ---- The selected bubble

void BubbleSelect::SetSelected(int index) {
    canvas::Button& chosen = *bubbles_.at(std::size_t(index));
    selectedIndex_ = index;
    for (const auto& bubble : bubbles_) bubble->interactable = bubble.Get() != &chosen;
}
void BubbleSelect::ClickBubble(int index) {
    SetSelected(index);
    onBubbleClicked.Raise(index);
}
void BubbleSelect::SetBubblesEnabled(bool enabled) {
    for (const auto& bubble : bubbles_) bubble->SetEnabled(enabled);
}

// ---- Looks of bubbles

void BubbleSelect::SetBubbleStyling(int index, const BubbleStyling& styling) {
    if (!overrideStyles_.emplace(index, styling).second) throw ArgumentError("That bubble has a styling already.", "index");
    Style(index);
}
void BubbleSelect::RemoveBubbleStyling(int index) {
    overrideStyles_.erase(index);
    Style(index);
}
void BubbleSelect::RemoveAllBubbleStyling() {
    overrideStyles_.clear();
    UpdateStyling();
}
void BubbleSelect::UpdateStyling() {
    for (int index = 0; index < int(bubbles_.size()); index++) Style(index);
}

void BubbleSelect::Style(int index) {
    BubbleStyling styling = defaultBubbleStyling;
    if (const auto own = overrideStyles_.find(index); own != overrideStyles_.end()) {
        for (const auto sprite :
             {&BubbleStyling::inactive, &BubbleStyling::active, &BubbleStyling::hover, &BubbleStyling::pressed})
            if (own->second.*sprite) styling.*sprite = own->second.*sprite;
        if (own->second.tint) styling.tint = own->second.tint;
    }
    ApplyStyling(*bubbles_.at(std::size_t(index)), styling);
}

void BubbleSelect::ApplyStyling(canvas::Button& bubble, const BubbleStyling& styling) {
    auto& image = bubble.GetObject().GetOrAdd<canvas::Image>();
    image.sprite = styling.inactive;
    image.colour = styling.tint.value_or(Colour::White());
    if (!bubble.interactable) image.overrideSprite = styling.active;
    bubble.sprites = {
        .highlighted = styling.hover, .pressed = styling.pressed, .selected = styling.hover, .disabled = styling.active};
    bubble.GetObject().GetOrAdd<canvas::LayoutElement>().preferred = {width, height};
}

void BubbleSelectCollider2D::ApplyStyling(canvas::Button& bubble, const BubbleStyling& styling) {
    BubbleSelect::ApplyStyling(bubble, styling);
    bubble.GetObject().GetOrAdd<ButtonCollider2D>().findClosest = findClosest;
    bubble.Get<BoxCollider2D>()->size = {width + 2 * colliderPaddingHorizontal, height + 2 * colliderPaddingVertical};
}

// ---- Names in scenes and templates

void BubbleSelect::BubbleStyling::Describe(Type<BubbleStyling>& t) {
    t.Name("VYRFramework.BubbleSelect+BubbleStyling");
    t.Field("inactive", &BubbleStyling::inactive);
    t.Field("active", &BubbleStyling::active);
    t.Field("hover", &BubbleStyling::hover);
    t.Field("pressed", &BubbleStyling::pressed);
    t.Field("tint", &BubbleStyling::tint);
}
void BubbleSelect::Describe(Type<BubbleSelect>& t) {
    t.Name("VYRFramework.BubbleSelect").Base<HorizontalGroup>();
    t.Field("defaultBubbleStyling", &BubbleSelect::defaultBubbleStyling);
    t.Field("itemCount", &BubbleSelect::itemCount_);
    t.Field("height", &BubbleSelect::height);
    t.Field("width", &BubbleSelect::width);
    t.Field("selectedIndex", &BubbleSelect::selectedIndex_);
}
void BubbleSelectCollider2D::Describe(Type<BubbleSelectCollider2D>& t) {
    t.Name("VYRFramework.BubbleSelectCollider2D").Base<BubbleSelect>();
    t.Field("colliderPaddingHorizontal", &BubbleSelectCollider2D::colliderPaddingHorizontal);
    t.Field("colliderPaddingVertical", &BubbleSelectCollider2D::colliderPaddingVertical);
    t.Field("findClosest", &BubbleSelectCollider2D::findClosest);
}

}  // namespace game
