#include "game/shell/jukebox.h"

#include <fmt/format.h>
#include <algorithm>
#include <chrono>

#include "engine/audio/sound_file.h"
#include "engine/audio/source.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr double kLeadIn = 0.1;  // seconds
static constexpr float kFullVolume = 100;

// ---- Functions for the game

void Jukebox::Play() {
    if (instance_) instance_->Load();
}

void Jukebox::Play(std::string_view title) {
    if (const std::vector<Song>* songs = instance_ ? instance_->Songs() : nullptr)
        for (std::size_t i = 0; i < songs->size(); i++)
            if ((*songs)[i].title == title) instance_->currentSong = int(i);
    Play();
}

void Jukebox::NextTrack() {
    if (instance_) instance_->Advance();
}

void Jukebox::PreviousTrack() {
    if (instance_) instance_->Step(-1);
}

void Jukebox::Pause() {
    if (!instance_) return;
    instance_->goesOn_ = false;
    AudioSource& source = *instance_->source_;
    if (source.IsPlaying()) return source.Pause();
    if (!source.Clip()) return Play();
    source.Play();
    instance_->goesOn_ = true;
}

void Jukebox::Stop() {
    if (instance_) instance_->Silence();
}

bool Jukebox::IsPlaying() { return instance_ && instance_->source_->IsPlaying(); }

void Jukebox::SetVolume(float percent) {
    if (instance_) instance_->volume = percent, instance_->swelling_ = 0;
    SetVolume();
}

void Jukebox::Swell(float seconds) {
    SetVolume(kEventVolume);
    if (instance_) instance_->swelling_ = (kFullVolume - kEventVolume) / seconds;
}

void Jukebox::SetVolume() {
    if (instance_) instance_->source_->volume = instance_->volume / 100 * SoundManager::MusicVolume();
}

Subscription Jukebox::AddHandler(SongChangeHandler handler) {
    if (!instance_) return {};
    if (IsPlaying()) handler(*instance_, instance_->Playing());
    return instance_->songChanged_.Add(std::move(handler));
}

float Jukebox::Time() const { return source_->Time(); }

void Jukebox::SetTime(float seconds) {
    if (!source_->Clip()) return;
    if (seconds >= source_->Clip()->Length()) return Advance();
    source_->SetTime(seconds);
}

// ---- Choosing a song

std::vector<Song>* Jukebox::Songs() {
    return std::size_t(currentPlaylist) < playlists.size() ? &playlists[std::size_t(currentPlaylist)].songs : nullptr;
}

Song* Jukebox::Current() {
    std::vector<Song>* songs = Songs();
    return songs && std::size_t(currentSong) < songs->size() ? &(*songs)[std::size_t(currentSong)] : nullptr;
}

const Song* Jukebox::Current() const { return const_cast<Jukebox*>(this)->Current(); }

std::string Jukebox::CurrentSong() const { return Current() ? Current()->Text() : ""; }

std::string Jukebox::CurrentPlaylist() const {
    return std::size_t(currentPlaylist) < playlists.size() ? playlists[std::size_t(currentPlaylist)].name : "";
}

JukeBoxArgs Jukebox::Playing() const {
    const Song* song = Current();
    return {song ? song->title : "", song ? song->artist : "", source_->Clip()->Length()};
}

void Jukebox::SetPlaylist(int index) { currentPlaylist = std::max(0, std::min(index, int(playlists.size()) - 1)); }

void Jukebox::SetPlaylist(std::string_view name) {
    const auto lower = [](unsigned char letter) { return std::tolower(letter); };
    const auto found = std::ranges::find_if(
        playlists, [&](const PlayList& list) { return std::ranges::equal(list.name, name, {}, lower, lower); });
    if (found != playlists.end()) currentPlaylist = int(found - playlists.begin());
}

// Draws a song that wasn't among the last four, if there are enough songs.
int Jukebox::DrawAnother(bool playableOnly) {
    constexpr int kRest = 4;
    const std::vector<Song>& songs = *Songs();
    std::vector<int> others;
    for (int i = 0; i < int(songs.size()); i++)
        if (i != currentSong && (songs[std::size_t(i)].playable || !playableOnly)) others.push_back(i);
    if (others.empty()) return currentSong;
    std::ranges::sort(others, {}, [&](int i) { return songs[std::size_t(i)].lastPlayed; });
    const int rested = std::max(int(others.size()) - (kRest - 1), 1);  // the current one rests, too
    return others[std::size_t(chance_.Range(0, rested))];
}

void Jukebox::Step(int direction) {
    Silence();
    const int count = Songs() ? int(Songs()->size()) : 0;
    if (count == 0) return;
    if (random) currentSong = DrawAnother(direction > 0);
    else if (direction > 0) currentSong = currentSong + 1 < count ? currentSong + 1 : 0;
    else currentSong = currentSong > 0 ? currentSong - 1 : count - 1;
    Load();
}

void Jukebox::Advance() {
    if (playMusic) Step(+1);
}

// ---- Playing a song

void Jukebox::Load() {
    goesOn_ = false;
    const Song* song = Current();
    if (!song) return;
    loadGeneration_++;
    if (!song->clipAddress.empty()) BeginWhenLoaded(Addresses::Load<AudioClip>(song->clipAddress)).Forget();
    else if (song->clip) Begin(*song->clip);
    else SkipUnplayable();
}

// A task, not a routine, since it must release its load even if the jukebox has gone.
Task<> Jukebox::BeginWhenLoaded(Operation load) {
    const Ref<Jukebox> self = this;
    const int generation = loadGeneration_;
    while (!load.Done()) co_await NextFrame();
    if (!self || generation != loadGeneration_) co_return Addresses::Release(load);

    if (clipHandle_.Valid()) Addresses::Release(clipHandle_);
    clipHandle_ = load;
    auto* const clip = static_cast<AudioClip*>(load.Result());
    if (!clip) co_return SkipUnplayable();
    if (Song* song = Current()) song->clip = clip;
    Begin(*clip);
}

// After a whole round without a clip, it gives up.
void Jukebox::SkipUnplayable() {
    if (Songs() && ++skipped_ < int(Songs()->size())) return Advance();
    skipped_ = 0;
    Silence();
}

void Jukebox::Begin(AudioClip& clip) {
    skipped_ = 0;
    if (Song* song = Current()) song->lastPlayed = ++played_;
    source_->Stop();
    source_->SetClip(&clip);
    SetVolume();
    source_->Play(kLeadIn);
    goesOn_ = source_->IsPlaying();
    if (goesOn_) songChanged_.Raise(*this, Playing());
}

// The song itself tells when it is over: game time stands still in the pause menu, and music doesn't.
void Jukebox::OnUpdate() {
    if (swelling_ > 0) {
        volume = std::min(volume + swelling_ * Time::Delta(), kFullVolume);
        SetVolume();
    }
    if (!goesOn_ || source_->IsPlaying()) return;
    goesOn_ = false;
    Advance();
}

void Jukebox::Silence() {
    goesOn_ = false;
    loadGeneration_++;
    if (source_) source_->Stop(), source_->SetClip({});
    if (clipHandle_.Valid()) Addresses::Release(clipHandle_);
    clipHandle_ = {};
}

Task<> Jukebox::LoadSongFromURL(std::string path, bool autoStart, int listPlace) {
    auto sound = co_await Workers::Run([path] {
        auto reader = SoundReader::Open(Path(path));
        return reader ? reader->ReadAll() : std::unexpected(reader.error());
    });
    if (sound) {
        std::string title = Path(path).stem().string();
        std::ranges::replace(title, '_', ' ');
        std::vector<Song>& songs = playlists.at(std::size_t(listPlace)).songs;
        songs.push_back({.clip = &AudioClip::From(title, std::move(*sound)), .title = title});
        Log::Info(fmt::format("Assigning file: {} at position: {}", path, songs.size() - 1));
    } else {
        Log::Warning("Error reading music file: " + path + " with error: " + sound.error());
    }
    if (autoStart && !source_->IsPlaying()) Load();
}

// ---- Start and end

void Jukebox::OnAwake() {
    source_ = Get<AudioSource>();
    if (!source_) source_ = &GetObject().Add<AudioSource>();
    source_->playWhenEnabled = source_->loop = false;
    source_->ignoreListenerVolume = true;
    chance_.Seed(int(std::chrono::system_clock::now().time_since_epoch().count()));
    if (!keepBetweenScenes) return;
    if (instance_) Destroy(&GetObject());  // the one that was kept plays on
    else GetObject().KeepAcrossLoads();
}

void Jukebox::OnEnable() {
    if (instance_ && instance_.Get() != this) {
        if (keepBetweenScenes) return;
        instance_->GetObject().SetActive(false);
    }
    instance_ = this;
}

void Jukebox::OnStart() {
    if (!playOnStart || instance_.Get() != this) return;
    if (random) Advance();
    else Load();
}

void Jukebox::OnDisable() { Silence(); }

void Song::Describe(Type<Song>& t) {
    t.Name("Song");
    t.Field("clipAddress", &Song::clipAddress);
    t.Field("clip", &Song::clip);
    t.Field("artist", &Song::artist);
    t.Field("title", &Song::title);
    t.Field("playable", &Song::playable);
}

void PlayList::Describe(Type<PlayList>& t) {
    t.Name("PlayList");
    t.Field("name", &PlayList::name);
    t.Field("songs", &PlayList::songs);
}

void Jukebox::Describe(Type<Jukebox>& t) {
    t.Name("Jukebox").Base<Behaviour>();
    t.Field("playlists", &Jukebox::playlists);
    t.Field("currentSong", &Jukebox::currentSong);
    t.Field("currentPlaylist", &Jukebox::currentPlaylist);
    t.Field("volume", &Jukebox::volume);
    t.Field("random", &Jukebox::random);
    t.Field("playOnStart", &Jukebox::playOnStart);
    t.Field("keepBetweenScenes", &Jukebox::keepBetweenScenes);
}

}  // namespace game
