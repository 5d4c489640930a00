#include "game/replay/film/mix.h"

#include <algorithm>

#include "game/replay/music/sound_clips.h"
#include "game/replay/overlay/vocabulary.h"

namespace game::ReplayFilm {

static bool Spoken(const ReplaySound& sound) { return SoundClips::IsVoiceSound(sound.sound); }

Stems MixOf(const ReplayExportLayers& layers) {
    const std::pair<bool, Stem> chosen[] = {{layers.game, Stem::Game},
                                            {layers.music, Stem::Music},
                                            {layers.effects, Stem::Effects},
                                            {layers.voice, Stem::Voice},
                                            {layers.crowd, Stem::Crowd}};
    Stems stems = 0;
    for (const auto& [on, stem] : chosen) stems |= on ? int(stem) : 0;
    return stems;
}

bool Carries(const ReplayEdit& edit, Stem stem) {
    switch (stem) {
        case Stem::Game: return edit.gameVolume > 0;
        case Stem::Music: return !edit.audio.empty();
        case Stem::Voice: return edit.CommentaryGain() > 0 && std::ranges::any_of(edit.sounds, Spoken);
        case Stem::Crowd: return edit.CrowdGain() > 0 && !(edit.crowd.empty() && edit.crowdSounds.empty());
        default: return !std::ranges::all_of(edit.sounds, Spoken);
    }
}

ReplayEdit Mixed(const ReplayEdit& edit, Stems audio, bool dry) {
    ReplayEdit mixed = edit;
    mixed.replaying.reset();
    const ReplayExportLayers& layers = edit.exporting;
    const auto has = [audio](Stem stem) { return (audio & int(stem)) != 0; };
    std::erase_if(mixed.overlays, [&](const ReplayOverlay& overlay) {
        return !(overlay.templateName == overlays::CommentaryTemplate ? layers.captions : layers.overlays);
    });
    std::erase_if(mixed.sounds, [&](const ReplaySound& sound) { return !has(Spoken(sound) ? Stem::Voice : Stem::Effects); });
    for (ReplayAudio& music : mixed.audio) {
        if (!has(Stem::Music)) music.volume = 0;
        if (dry) music.duck = false;
    }
    if (!has(Stem::Game)) mixed.gameVolume = 0;
    if (!has(Stem::Crowd)) mixed.crowdOn = false;
    return mixed;
}

}  // namespace game::ReplayFilm
