#include "game/framework/ui/widgets/image_buttons.h"

#include <fmt/format.h>

#include "engine/render/texture.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void ButtonMixedTransition::Show(State state, bool instant) {
    if (!GetObject().ActiveInHierarchy()) return;
    const Transition own = transition;
    for (const auto& [isWanted, kind] :
         {std::pair(colourTintEnabled, Transition::Colours), std::pair(spriteSwapEnabled, Transition::Sprites),
          std::pair(animationEnabled, Transition::Animation)}) {
        transition = kind;
        if (isWanted) Selectable::Show(state, instant);
    }
    transition = own;
}

void DirectionalImageButton::SetDirection(Direction now) {
    direction_ = now;
    // In the order of the enumeration
    const Ref<canvas::Image> images[] = {defaultImage, left, right, top, bottom, front, back};
    for (const auto& image : images)
        if (image) image->GetObject().SetActive(false);
    const auto& chosen = images[std::size_t(now) < std::size(images) ? int(now) : 0];
    chosen->GetObject().SetActive(true);
    target = chosen;
    if (now == Direction::None) Show(State::Normal, false);
}

Sprite* DirectionalImage::GetSprite(Direction wanted) const {
    const Ref<Sprite> sprites[] = {nullptr, left, right, top, bottom, front, back};
    if (std::size_t(wanted) >= std::size(sprites))
        throw ArgumentError(fmt::format("Passed in a non valid direction ({0})", int(wanted)));
    return sprites[int(wanted)].Get();
}
void DirectionalImage::SetDirection(Direction now) {
    overrideSprite = GetSprite(now);
    direction_ = now;
}

// ---- Names in scenes and templates

template <class T> static void DescribeSides(Type<T>& t) {
    t.Field("left", &T::left);
    t.Field("right", &T::right);
    t.Field("top", &T::top);
    t.Field("bottom", &T::bottom);
    t.Field("front", &T::front);
    t.Field("back", &T::back);
    t.Property("Direction", &T::GetDirection, &T::SetDirection);
}

void ButtonMixedTransition::Describe(Type<ButtonMixedTransition>& t) {
    t.Name("VYRFramework.ButtonMixedTransition").Base<ButtonExtended>();
    t.Field("colourTintEnabled", &ButtonMixedTransition::colourTintEnabled);
    t.Field("spriteSwapEnabled", &ButtonMixedTransition::spriteSwapEnabled);
    t.Field("animationEnabled", &ButtonMixedTransition::animationEnabled);
}
void Describe(Type<Direction>& t) {
    using enum Direction;
    t.Name("VYRFramework.Direction").Value("None", None).Value("Left", Left).Value("Right", Right);
    t.Value("Top", Top).Value("Bottom", Bottom).Value("Front", Front).Value("Back", Back);
}
void DirectionalImageButton::Describe(Type<DirectionalImageButton>& t) {
    t.Name("VYRFramework.DirectionalImageButton").Base<ButtonExtended>();
    t.Field("defaultImage", &DirectionalImageButton::defaultImage);
    DescribeSides(t);
}
void DirectionalImage::Describe(Type<DirectionalImage>& t) {
    t.Name("VYRFramework.DirectionalImage").Base<canvas::Image>();
    DescribeSides(t);
}
void PlatformDependentImage::Describe(Type<PlatformDependentImage>& t) {
    t.Name("VYRFramework.PlatformDependentImage").Base<canvas::Image>();
    t.Field("defaultImage", &PlatformDependentImage::defaultImage);
    t.Field("androidImage", &PlatformDependentImage::androidImage);
    t.Field("iosImage", &PlatformDependentImage::iosImage);
}

}  // namespace game
