#include "game/replay/music/music_player.h"

#include "engine/audio/audio.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/replay/director/easing.h"
#include "game/replay/playback/replay_player.h"
#include "game/shell/jukebox.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kCrowdBeds[] = {"Replay/Sfx/Crowd/crowd_bed_calm", "Replay/Sfx/Crowd/crowd_bed_roar"};
constexpr float kCrowdCalmFull = 0.7f, kCrowdCalmUnder = 0.35f, kCrowdRoarPhase = 7.3f;
constexpr float kCommentatorDuckDb = 8, kCrowdDuckDb = 6, kGameDuckDb = 8;

float Dipped(float decibels) { return std::pow(10.f, -decibels / 20); }
float DuckEnvelope(float since, float hold) { return directing::Swell(since, 0.05f, hold, 0.45f); }

// An item that was only moved or changed keeps its voice, and plays on. True: the list is another one.
template <class Lane, class Item> bool Match(Lane& lane, const std::vector<Item>& items, auto sameSound, auto makeVoice) {
    if (lane.items == items) return false;
    Lane now{items, decltype(Lane::voices)(items.size())};
    const auto handOn = [&](auto isSame) {
        for (std::size_t i = 0; i < items.size(); i++)
            for (std::size_t old = 0; old < lane.items.size() && !now.voices[i]; old++)
                if (isSame(lane.items[old], items[i])) std::swap(now.voices[i], lane.voices[old]);
    };
    handOn(std::equal_to()), handOn(sameSound);
    for (std::size_t i = 0; i < items.size(); i++)
        if (!now.voices[i]) now.voices[i] = makeVoice(items[i]);
    lane = std::move(now);
    return true;
}

}  // namespace

ReplayMusicPlayer& ReplayMusicPlayer::Attach(ReplayPlayer& player) {
    auto& music = player.GetObject().Add<ReplayMusicPlayer>();
    music._player = &player, music._listenerVolume = Audio::Volume();
    music._clips.emplace(music.Life());
    return music;
}

void ReplayMusicPlayer::OnDestroy() {
    _music = {}, _sfx = {}, _crowdSfx = {};
    _beds.clear(), _clips.reset();
    HoldJukebox(false);
    Audio::SetVolume(_listenerVolume);
}

bool ReplayMusicPlayer::IsReady() const {
    const auto settled = [](const auto& lane) {
        return std::ranges::all_of(lane.voices, [](const auto& voice) { return !voice || voice->Clip().Settled(); });
    };
    return settled(_music) && settled(_sfx) && settled(_crowdSfx) &&
           std::ranges::all_of(_beds, &LoadedSound::Settled, &SfxVoice::Clip);
}

bool ReplayMusicPlayer::Audible() const { return _player->Playing && !_player->InTeaser(); }
float ReplayMusicPlayer::Pitch() const { return std::max(_player->Speed, 0.01f); }

void ReplayMusicPlayer::OnLateUpdate() {
    if (!_player) return;
    Sync();
    const ReplayEdit& edit = _player->Edit();
    const float speaking = VoiceEnvelope(), crowdGain = edit.CrowdGain() * Dipped(kCrowdDuckDb * speaking);
    Audio::SetVolume(_listenerVolume * Clamp01(edit.GameVolume) * Dipped(kGameDuckDb * speaking));
    HoldJukebox(std::ranges::any_of(_music.voices, &std::optional<MusicVoice>::has_value));
    PlaySfx(crowdGain);
    PlayCrowd(crowdGain);
    PlayMusic(speaking);
}

void ReplayMusicPlayer::Sync() {
    const ReplayEdit& edit = _player->Edit();
    const auto sameSong = [](const ReplayAudio& a, const ReplayAudio& b) { return a.Song == b.Song && a.Media == b.Media; };
    Match(_music, edit.Audio, sameSong, [&](const ReplayAudio& music) -> std::optional<MusicVoice> {
        const auto* song = ReplayMusicCatalog::Analysis(music);
        if (auto clip = song ? _clips->MusicOf(music) : nullptr) return MusicVoice(GetObject(), *song, std::move(clip));
        return {};
    });

    const auto sameSound = [](const ReplaySound& a, const ReplaySound& b) { return a.Sound == b.Sound; };
    const auto voiceFor = [&](const ReplaySound& sound) -> std::optional<SfxVoice> {
        if (auto clip = _clips->SfxClipFor(sound.Sound)) return SfxVoice(GetObject(), std::move(clip));
        return {};
    };
    Match(_crowdSfx, edit.CrowdSounds, sameSound, voiceFor);
    if (!Match(_sfx, edit.Sounds, sameSound, voiceFor)) return;
    _isSpoken.clear();
    for (const ReplaySound& sound : edit.Sounds) _isSpoken.push_back(IsVoiceSound(sound.Sound));
}

// Effects belong to their moment, and sound again when it is repeated. Voices and the crowd go on through an instant replay.
void ReplayMusicPlayer::PlaySfx(float crowdGain) {
    const auto play = [&](std::optional<SfxVoice>& voice, const ReplaySound& sound, float since, float gain) {
        const float own = std::clamp(sound.Pitch, 0.5f, 2.f);
        if (voice)
            Audible() && gain > 0 ? voice->Follow(own * since, own * Pitch(), Clamp01(sound.Volume) * gain) : voice->Stop();
    };
    for (std::size_t i = 0; i < _sfx.items.size(); i++) {
        const ReplaySound& sound = _sfx.items[i];
        if (_isSpoken[i]) play(_sfx.voices[i], sound, _player->Since(sound.Time), _player->Edit().CommentaryGain());
        else play(_sfx.voices[i], sound, _player->Heard(sound.Time), 1);
    }
    for (std::size_t i = 0; i < _crowdSfx.items.size(); i++)
        play(_crowdSfx.voices[i], _crowdSfx.items[i], _player->Since(_crowdSfx.items[i].Time), crowdGain);
}

void ReplayMusicPlayer::PlayCrowd(float gain) {
    const bool wanted = gain > 0 && !_player->Edit().Crowd.empty();
    if (wanted && _beds.empty())
        for (const char* address : kCrowdBeds) _beds.emplace_back(GetObject(), _clips->Asset(address), true);
    if (!wanted || !Audible()) {
        for (SfxVoice& bed : _beds) bed.Stop();
        return;
    }
    const float elapsed = _player->Since(_player->StartTime()),
                level = Clamp01(_player->Edit().CrowdLevelAt(_player->Timeline()));
    _beds[0].Follow(elapsed, Pitch(), Lerp(kCrowdCalmFull, kCrowdCalmUnder, level) * gain);
    _beds[1].Follow(elapsed + kCrowdRoarPhase, Pitch(), level * level * gain);
}

void ReplayMusicPlayer::PlayMusic(float speaking) {
    const float now = _player->Timeline(), duck = Dipped(std::max(HitDuck(), kCommentatorDuckDb * speaking));
    for (std::size_t i = 0; i < _music.items.size(); i++) {
        if (!_music.voices[i]) continue;
        const ReplayAudio& music = _music.items[i];
        MusicVoice& voice = *_music.voices[i];
        voice.RefreshPlan(music, _player->Edit().PlaybackTime(music.Start, music.End));
        if (Audible() && now >= music.Start && now < music.End)
            voice.Follow(music, _player->Since(music.Start), Pitch(), music.Duck ? duck : 1);
        else voice.Stop();
    }
}

// 1 while somebody speaks.
float ReplayMusicPlayer::VoiceEnvelope() const {
    float envelope = 0;
    for (std::size_t i = 0; i < _sfx.items.size() && _player->Edit().CommentaryGain() > 0; i++)
        if (_isSpoken[i] && _sfx.voices[i] && _sfx.voices[i]->Clip().Audio)
            envelope =
                std::max(envelope, DuckEnvelope(_player->Since(_sfx.items[i].Time), _sfx.voices[i]->Clip().Audio->Length()));
    return envelope;
}

// Decibels by which the music makes room for a crash.
float ReplayMusicPlayer::HitDuck() const {
    constexpr float kMinPower = 0.7f, kMaxPower = 3, kMinDb = 3, kMaxDb = 6, kHold = 0.1f, kLookBack = 2, kLookAhead = 0.25f;
    const ReplayRecording& recording = _player->Recording();
    if (_player->Edit().GameVolume <= 0 || recording.TickTimes.empty()) return 0;
    const float now = _player->CurrentTime();
    float decibels = 0;
    for (const ReplayEvent& event :
         std::span(recording.Events).subspan(recording.FirstEventAtOrAfter(recording.TickAt(now - kLookBack)))) {
        const float time = recording.TickTimes[std::min<std::size_t>(event.Tick, recording.TickTimes.size() - 1)];
        if (time > now + kLookAhead) break;
        if (event.Type != ReplayEventType::Hit || event.Hit.power < kMinPower || time < _player->StartTime() ||
            time > _player->EndTime())
            continue;
        const float depth = Lerp(kMinDb, kMaxDb, (event.Hit.power - kMinPower) / (kMaxPower - kMinPower));
        decibels = std::max(decibels, depth * DuckEnvelope(_player->Heard(time), kHold));
    }
    return decibels;
}

void ReplayMusicPlayer::HoldJukebox(bool hold) {
    if (hold == _pausedJukebox) return;
    const bool toggles = Jukebox::Instance() && Jukebox::Instance()->ActiveAndEnabled() && Jukebox::IsPlaying() == hold;
    if (toggles) Jukebox::Pause();
    _pausedJukebox = hold && toggles;
}

void ReplayMusicPlayer::Describe(Type<ReplayMusicPlayer>& t) { t.Name("ReplayMusicPlayer").Base<Behaviour>(); }

}  // namespace game
