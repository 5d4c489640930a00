#pragma once

#include "engine/core/colour.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "engine/ui/tween.h"

namespace engine::ui::canvas {
class Label;
}
namespace engine::ui::sprite {
class Part;
}

// Put on an object of a menu, these animate it by themselves. Times are seconds.
namespace game {

// Dims and shrinks a sprite, brightens and grows it, and so on while it is enabled.
class FadePulse final : public engine::Behaviour {
public:
    engine::Colour fromColor{255, 255, 255, 0.2f}, toColor{255, 255, 255, 1};
    float durationFrom = 0.3f, delayFrom = 0.3f;  // seconds of the dimming
    float durationTo = 0.3f, delayTo = 0.1f;      // seconds of the brightening, and of both changes of size
    float fromScale = 1, toScale = 3;

    void Setup(engine::Colour from, engine::Colour to, float smallScale, float largeScale);

    void OnEnable() override;
    void OnUpdate() override;
    void OnDisable() override;
    static void Describe(engine::Type<FadePulse>&);

private:
    void StartHalf(bool bright);

    engine::Ref<engine::ui::sprite::Part> root_;
    bool fadeIn_ = false, fadeOut_ = false;  // the half of the pulse that begins in the next frame
};

// A label that is invisible until it is asked to show itself for a moment.
class FadeInOut final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Label> tmpText;
    float fadeInDuration = 1, fadeOutDuration = 1, delayBetweenFades = 2;

    void FadeInThenOut();
    void SetAlpha(float);

    void OnStart() override { SetAlpha(0); }
    static void Describe(engine::Type<FadeInOut>&);

private:
    engine::ui::Tween fade_;
};

// Makes its object jump between two sizes, once a second.
class ScaleInOut final : public engine::Behaviour {
public:
    float scaleInSize = 0.6f, scaleOutSize = 1.1f;

    void ScaleIn();
    void ScaleOut();

    void OnStart() override { StartRoutine(Begin()); }
    static void Describe(engine::Type<ScaleInOut>&);

private:
    engine::Task<> Begin();
};

// Makes a unit quad just cover the view of the sprite menus' camera.
class FillScreen final : public engine::Behaviour {
public:
    void OnStart() override;
    static void Describe(engine::Type<FillScreen>&);
};

}  // namespace game
