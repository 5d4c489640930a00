#include "game/shell/button_sound.h"

#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "game/framework/diagnostics/bug.h"
#include "game/framework/ui/menu_keys.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

std::function<void()> Tapped(std::function<void()> call) {
    return [call = std::move(call)] {
        if (!ScreenIsFree()) return;
        SoundManager::Play("TAP");
        call();
    };
}

void UIButtonSound::OnStart() {
    if (auto* button = Get<canvas::Button>()) button->clicked.Add(this, &UIButtonSound::PlayClick);
}

void UIButtonSound::Play(std::string ButtonSoundCache::* sound) const {
    if (!soundCache || ((*soundCache).*sound).empty()) return;
    const std::string& name = (*soundCache).*sound;
    if (Find::First<SoundManager>()) SoundManager::Play(name);
    else Bug::Breadcrumb("Cannot play " + name + ": there is no sound manager.", Bug::BreadcrumbType::Error);
}

void ButtonSoundCache::Describe(Type<ButtonSoundCache>& t) {
    t.Name("VYRFramework.ButtonSoundCache").Base<DataAsset>();
    t.Field("onClick", &ButtonSoundCache::onClick);
    t.Field("onPointerEnter", &ButtonSoundCache::onPointerEnter);
    t.Field("onPointerExit", &ButtonSoundCache::onPointerExit);
    t.Field("onPointerDown", &ButtonSoundCache::onPointerDown);
    t.Field("onPointerUp", &ButtonSoundCache::onPointerUp);
}
void UIButtonSound::Describe(Type<UIButtonSound>& t) {
    t.Name("VYRFramework.UIButtonSound").Base<Behaviour>();
    t.Field("soundCache", &UIButtonSound::soundCache);
}

}  // namespace game
