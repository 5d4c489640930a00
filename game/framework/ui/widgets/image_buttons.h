#pragma once

#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/widgets/button_extended.h"

// Buttons and images that choose among pictures.
namespace game {

// Shows a state by colour, sprite and animation at once.
class ButtonMixedTransition final : public ButtonExtended {
public:
    bool colourTintEnabled = true, spriteSwapEnabled = true, animationEnabled = false;

    static void Describe(engine::Type<ButtonMixedTransition>&);

private:
    void Show(State, bool instant) override;
};

enum class Direction { None, Left, Right, Top, Bottom, Front, Back };
void Describe(engine::Type<Direction>&);

// Shows one of several images, which is then the button's target graphic.
class DirectionalImageButton final : public ButtonExtended {
public:
    engine::Ref<canvas::Image> defaultImage, left, right, top, bottom, front, back;

    Direction GetDirection() const { return direction_; }
    void SetDirection(Direction);

    static void Describe(engine::Type<DirectionalImageButton>&);

private:
    Direction direction_ = Direction::None;
};

class DirectionalImage final : public canvas::Image {
public:
    engine::Ref<engine::Sprite> left, right, top, bottom, front, back;

    Direction GetDirection() const { return direction_; }
    void SetDirection(Direction);                // None: shows its usual sprite
    engine::Sprite* GetSprite(Direction) const;  // nullptr for None

    static void Describe(engine::Type<DirectionalImage>&);

private:
    Direction direction_ = Direction::None;
};

// Has a sprite for each kind of machine. The desktop keeps the image's own.
class PlatformDependentImage final : public canvas::Image {
public:
    engine::Ref<engine::Sprite> defaultImage, androidImage, iosImage;

    static void Describe(engine::Type<PlatformDependentImage>&);
};

}  // namespace game
