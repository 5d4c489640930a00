#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "engine/audio/clip.h"
#include "engine/core/path.h"
#include "game/framework/core/response.h"
#include "game/replay/edit/edit_items.h"

namespace game {

// A sound that is being loaded. It stays in memory as long as somebody holds this.
struct LoadedSound {
    engine::Ref<engine::AudioClip> audio;  // null until the sound is loaded
    bool failed = false, ownsAudio = false;

    LoadedSound() = default;
    LoadedSound(const LoadedSound&) = delete;
    ~LoadedSound();

    bool Settled() const { return failed || !audio.IsNull(); }
};

// Finds sounds by their ids: in the catalogue of effects, or with whoever has registered the id's beginning.
class SoundClips {
public:
    using Clip = std::shared_ptr<LoadedSound>;
    // Returns a clip that SoundClips then owns.
    using SoundResolver =
        std::function<engine::Task<Response<engine::Ref<engine::AudioClip>>>(std::string id, engine::Cancel)>;

    static void RegisterSoundSource(std::string prefix, SoundResolver, std::function<bool(std::string_view id)> isVoice);
    static bool IsVoiceSound(std::string_view id);
    // The caller destroys the clip
    static engine::Task<Response<engine::Ref<engine::AudioClip>>> LoadFileAsync(engine::Path);

    explicit SoundClips(engine::Cancel end) : end_(std::move(end)) {}

    Clip SfxClipFor(const std::string& id);  // each is loaded once. Null: nobody knows it
    Clip MusicOf(const ReplayAudio&);        // null: its file is missing
    Clip Asset(std::string address);

private:
    engine::Cancel end_;
    std::map<std::string, Clip> known_;
};

}  // namespace game
