#pragma once

#include <functional>
#include <string>

#include "engine/assets/data_asset.h"
#include "engine/ui/canvas/handlers.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// What a button of a screen does: plays the sound of a tap and calls the function, but not while a dialog lies over the
// screen.
std::function<void()> Tapped(std::function<void()> call);

// Names that the SoundManager knows; empty: silence.
class ButtonSoundCache final : public engine::DataAsset {
public:
    std::string onClick, onPointerEnter, onPointerExit, onPointerDown, onPointerUp;

    static void Describe(engine::Type<ButtonSoundCache>&);
};

// Plays the sounds of the button on its object.
class UIButtonSound final : public engine::Behaviour,
                            public canvas::PointerEnterHandler,
                            public canvas::PointerExitHandler,
                            public canvas::PointerDownHandler,
                            public canvas::PointerUpHandler {
public:
    engine::Ref<ButtonSoundCache> soundCache;

    void OnStart() override;
    void OnPointerEnter(canvas::PointerEvent&) override { Play(&ButtonSoundCache::onPointerEnter); }
    void OnPointerExit(canvas::PointerEvent&) override { Play(&ButtonSoundCache::onPointerExit); }
    void OnPointerDown(canvas::PointerEvent&) override { Play(&ButtonSoundCache::onPointerDown); }
    void OnPointerUp(canvas::PointerEvent&) override { Play(&ButtonSoundCache::onPointerUp); }

    static void Describe(engine::Type<UIButtonSound>&);

private:
    void PlayClick() { Play(&ButtonSoundCache::onClick); }
    void Play(std::string ButtonSoundCache::* sound) const;
};

}  // namespace game
