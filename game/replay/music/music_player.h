#pragma once

#include <optional>
#include <vector>

#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"
#include "game/replay/music/voices.h"

namespace game {

class ReplayPlayer;

// All that an edit adds to the game's own sound: music, effects, commentary and the crowd, each giving way to what matters
// more. It goes with the player. While there is music, the jukebox pauses.
class ReplayMusicPlayer final : public engine::Behaviour {
public:
    static ReplayMusicPlayer& Attach(ReplayPlayer&);

    bool IsReady() const;       // every sound is loaded, or never will be
    int MissingSounds() const;  // how many effects couldn't be loaded; only valid when IsReady

    static bool IsVoiceSound(std::string_view id) { return SoundClips::IsVoiceSound(id); }

    void OnLateUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kReplayMusic;
    static void Describe(engine::Type<ReplayMusicPlayer>&);

private:
    // A voice for each item of a list of the edit, as it was last seen; none for what cannot be played.
    template <class Item, class Voice> struct Lane {
        std::vector<Item> items;
        std::vector<std::optional<Voice>> voices;
    };

    void Sync();
    void PlaySfx(float crowdGain);
    void PlayCrowd(float gain);
    void PlayMusic(float speaking);
    float VoiceEnvelope() const;
    float HitDuck() const;
    void HoldJukebox(bool);
    bool Audible() const;
    float Pitch() const;

    engine::Ref<ReplayPlayer> player_;
    float listenerVolume_ = 1;
    bool pausedJukebox_ = false;
    std::optional<SoundClips> clips_;
    Lane<ReplayAudio, MusicVoice> music_;
    Lane<ReplaySound, SfxVoice> sfx_, crowdSfx_;
    std::vector<bool> isSpoken_;  // for each entry of sfx_, whether it is speech
    std::vector<SfxVoice> beds_;  // the loops of the crowd: calm, and roaring
};

}  // namespace game
