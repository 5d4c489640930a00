#include "game/replay/music/music_player.h"

#include <set>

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

// Gives new items the voices of old ones, so that those which were only moved or changed play on. True: the list has
// changed.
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
    music.player_ = &player, music.listenerVolume_ = Audio::Volume();
    music.clips_.emplace(music.Life());
    return music;
}

void ReplayMusicPlayer::OnDestroy() {
    music_ = {}, sfx_ = {}, crowdSfx_ = {};
    beds_.clear(), clips_.reset();
    HoldJukebox(false);
    Audio::SetVolume(listenerVolume_);
}

bool ReplayMusicPlayer::IsReady() const {
    const auto settled = [](const auto& lane) {
        return std::ranges::all_of(lane.voices, [](const auto& voice) { return !voice || voice->Clip().Settled(); });
    };
    return settled(music_) && settled(sfx_) && settled(crowdSfx_) &&
           std::ranges::all_of(beds_, &LoadedSound::Settled, &SfxVoice::Clip);
}

int ReplayMusicPlayer::MissingSounds() const {
    std::set<std::string_view> missing;
    for (std::size_t i = 0; i < sfx_.items.size(); i++)
        if (sfx_.voices[i] && sfx_.voices[i]->Clip().failed && !isSpoken_[i]) missing.insert(sfx_.items[i].sound);
    return int(missing.size());
}

bool ReplayMusicPlayer::Audible() const { return player_->playing && !player_->InTeaser(); }
float ReplayMusicPlayer::Pitch() const { return std::max(player_->speed, 0.01f); }

void ReplayMusicPlayer::OnLateUpdate() {
    if (!player_) return;
    Sync();
    const ReplayEdit& edit = player_->Edit();
    const float speaking = VoiceEnvelope(), crowdGain = edit.CrowdGain() * Dipped(kCrowdDuckDb * speaking);
    Audio::SetVolume(listenerVolume_ * Clamp01(edit.gameVolume) * Dipped(kGameDuckDb * speaking));
    HoldJukebox(std::ranges::any_of(music_.voices, &std::optional<MusicVoice>::has_value));
    PlaySfx(crowdGain);
    PlayCrowd(crowdGain);
    PlayMusic(speaking);
}

void ReplayMusicPlayer::Sync() {
    const ReplayEdit& edit = player_->Edit();
    const auto sameSong = [](const ReplayAudio& a, const ReplayAudio& b) { return a.song == b.song && a.media == b.media; };
    Match(music_, edit.audio, sameSong, [&](const ReplayAudio& music) -> std::optional<MusicVoice> {
        const auto* song = ReplayMusicCatalog::Analysis(music);
        if (auto clip = song ? clips_->MusicOf(music) : nullptr) return MusicVoice(GetObject(), *song, std::move(clip));
        return {};
    });

    const auto sameSound = [](const ReplaySound& a, const ReplaySound& b) { return a.sound == b.sound; };
    const auto voiceFor = [&](const ReplaySound& sound) -> std::optional<SfxVoice> {
        if (auto clip = clips_->SfxClipFor(sound.sound)) return SfxVoice(GetObject(), std::move(clip));
        return {};
    };
    Match(crowdSfx_, edit.crowdSounds, sameSound, voiceFor);
    if (!Match(sfx_, edit.sounds, sameSound, voiceFor)) return;
    isSpoken_.clear();
    for (const ReplaySound& sound : edit.sounds) isSpoken_.push_back(IsVoiceSound(sound.sound));
}

// Plays sound effects. They belong to a moment, and sound again when it is repeated. Voices and the crowd go on through an
// instant replay.
void ReplayMusicPlayer::PlaySfx(float crowdGain) {
    const auto play = [&](std::optional<SfxVoice>& voice, const ReplaySound& sound, float since, float gain) {
        const float own = std::clamp(sound.pitch, 0.5f, 2.f);
        if (voice)
            Audible() && gain > 0 ? voice->Follow(own * since, own * Pitch(), Clamp01(sound.volume) * gain) : voice->Stop();
    };
    for (std::size_t i = 0; i < sfx_.items.size(); i++) {
        const ReplaySound& sound = sfx_.items[i];
        if (isSpoken_[i]) play(sfx_.voices[i], sound, player_->Since(sound.time), player_->Edit().CommentaryGain());
        else play(sfx_.voices[i], sound, player_->Heard(sound.time), 1);
    }
    for (std::size_t i = 0; i < crowdSfx_.items.size(); i++)
        play(crowdSfx_.voices[i], crowdSfx_.items[i], player_->Since(crowdSfx_.items[i].time), crowdGain);
}

void ReplayMusicPlayer::PlayCrowd(float gain) {
    const bool wanted = gain > 0 && !player_->Edit().crowd.empty();
    if (wanted && beds_.empty())
        for (const char* address : kCrowdBeds) beds_.emplace_back(GetObject(), clips_->Asset(address), true);
    if (!wanted || !Audible()) {
        for (SfxVoice& bed : beds_) bed.Stop();
        return;
    }
    const float elapsed = player_->Since(player_->StartTime()),
                level = Clamp01(player_->Edit().CrowdLevelAt(player_->Timeline()));
    beds_[0].Follow(elapsed, Pitch(), Lerp(kCrowdCalmFull, kCrowdCalmUnder, level) * gain);
    beds_[1].Follow(elapsed + kCrowdRoarPhase, Pitch(), level * level * gain);
}

void ReplayMusicPlayer::PlayMusic(float speaking) {
    const float now = player_->Timeline(), duck = Dipped(std::max(HitDuck(), kCommentatorDuckDb * speaking));
    for (std::size_t i = 0; i < music_.items.size(); i++) {
        if (!music_.voices[i]) continue;
        const ReplayAudio& music = music_.items[i];
        MusicVoice& voice = *music_.voices[i];
        voice.RefreshPlan(music, player_->Edit().PlaybackTime(music.start, music.end));
        if (Audible() && now >= music.start && now < music.end)
            voice.Follow(music, player_->Since(music.start), Pitch(), music.duck ? duck : 1);
        else voice.Stop();
    }
}

// 1 while somebody speaks.
float ReplayMusicPlayer::VoiceEnvelope() const {
    float envelope = 0;
    for (std::size_t i = 0; i < sfx_.items.size() && player_->Edit().CommentaryGain() > 0; i++)
        if (isSpoken_[i] && sfx_.voices[i] && sfx_.voices[i]->Clip().audio)
            envelope =
                std::max(envelope, DuckEnvelope(player_->Since(sfx_.items[i].time), sfx_.voices[i]->Clip().audio->Length()));
    return envelope;
}

// By how many decibels the music gets quieter during a crash.
float ReplayMusicPlayer::HitDuck() const {
    constexpr float kMinPower = 0.7f, kMaxPower = 3, kMinDb = 3, kMaxDb = 6, kHold = 0.1f, kLookBack = 2, kLookAhead = 0.25f;
    const ReplayRecording& recording = player_->Recording();
    if (player_->Edit().gameVolume <= 0 || recording.tickTimes.empty()) return 0;
    const float now = player_->CurrentTime();
    float decibels = 0;
    for (const ReplayEvent& event :
         std::span(recording.events).subspan(recording.FirstEventAtOrAfter(recording.TickAt(now - kLookBack)))) {
        const float time = recording.tickTimes[std::min<std::size_t>(event.tick, recording.tickTimes.size() - 1)];
        if (time > now + kLookAhead) break;
        if (event.type != ReplayEventType::Hit || event.hit.power < kMinPower || time < player_->StartTime() ||
            time > player_->EndTime())
            continue;
        const float depth = Lerp(kMinDb, kMaxDb, (event.hit.power - kMinPower) / (kMaxPower - kMinPower));
        decibels = std::max(decibels, depth * DuckEnvelope(player_->Heard(time), kHold));
    }
    return decibels;
}

void ReplayMusicPlayer::HoldJukebox(bool hold) {
    if (hold == pausedJukebox_) return;
    const bool toggles = Jukebox::Instance() && Jukebox::Instance()->ActiveAndEnabled() && Jukebox::IsPlaying() == hold;
    if (toggles) Jukebox::Pause();
    pausedJukebox_ = hold && toggles;
}

void ReplayMusicPlayer::Describe(Type<ReplayMusicPlayer>& t) { t.Name("ReplayMusicPlayer").Base<Behaviour>(); }

}  // namespace game
