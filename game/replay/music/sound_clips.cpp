#include "game/replay/music/sound_clips.h"

#include "engine/assets/assets.h"
#include "engine/audio/sound_file.h"
#include "engine/core/threads.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/music/sfx_catalog.h"

using namespace engine;

namespace game {
namespace {

using Loading = Task<Response<Ref<AudioClip>>>;

struct SoundSource {
    SoundClips::SoundResolver resolve;
    std::function<bool(std::string_view)> isVoice;
};

std::map<std::string, SoundSource>& SoundSources() {
    static std::map<std::string, SoundSource> sources{
        {"voice:", {ReplayCommentary::ResolveVoice, [](std::string_view) { return true; }}}};
    return sources;
}

const SoundSource* SourceFor(std::string_view id) {
    for (const auto& [prefix, source] : SoundSources())
        if (id.starts_with(prefix)) return &source;
    return nullptr;
}

Loading LoadAddressableClip(std::string address) { co_return co_await Assets::LoadLater<AudioClip>(std::move(address)); }

// Settles the clip even after an error, since somebody may be waiting for it.
Task<> Fill(SoundClips::Clip clip, std::function<Loading()> load) {
    try {
        clip->audio = (co_await load()).Value();
    } catch (const std::exception&) {
    }
    clip->failed = !clip->audio;
}

SoundClips::Clip Start(bool owned, std::function<Loading()> load) {
    const auto clip = std::make_shared<LoadedSound>();
    clip->ownsAudio = owned;
    Fill(clip, std::move(load)).Forget();
    return clip;
}

}  // namespace

Task<Response<Ref<AudioClip>>> SoundClips::LoadFileAsync(Path path) {
    auto sound = co_await Workers::Run([path] {
        auto reader = SoundReader::Open(path);
        return reader ? reader->ReadAll() : std::unexpected(reader.error());
    });
    if (!sound) co_return Error(sound.error());
    co_return Ref<AudioClip>(&AudioClip::From(path.filename(), std::move(*sound)));
}

LoadedSound::~LoadedSound() {
    if (ownsAudio) Destroy(audio.Get());
}

void SoundClips::RegisterSoundSource(std::string prefix, SoundResolver resolve,
                                     std::function<bool(std::string_view)> isVoice) {
    SoundSources()[std::move(prefix)] = {std::move(resolve), std::move(isVoice)};
}

bool SoundClips::IsVoiceSound(std::string_view id) {
    if (const auto* sound = ReplaySfxCatalog::Find(id)) return sound->IsVoice();
    const SoundSource* source = SourceFor(id);
    return source && source->isVoice(id);
}

SoundClips::Clip SoundClips::Asset(std::string address) {
    return Start(false, [address] { return LoadAddressableClip(address); });
}

SoundClips::Clip SoundClips::SfxClipFor(const std::string& id) {
    Clip& clip = known_[id];
    if (clip) return clip;
    if (const SoundSource* source = SourceFor(id))
        clip = Start(true, [resolve = source->resolve, id, end = end_] { return resolve(id, end); });
    else if (const auto* sound = ReplaySfxCatalog::Find(id); sound && !sound->address.empty()) clip = Asset(sound->address);
    return clip;
}

SoundClips::Clip SoundClips::MusicOf(const ReplayAudio& music) {
    if (music.media.empty()) return Asset(music.song);
    const auto path = ImportedMedia::MediaPath(music.media);
    return path ? Start(true, [file = *path] { return LoadFileAsync(file); }) : nullptr;
}

}  // namespace game
