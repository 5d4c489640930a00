#include <fstream>
#include <numbers>

#include "engine/audio/audio.h"
#include "engine/audio/sound_file.h"
#include "engine/types/codec.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/library/importing.h"
#include "game/replay/music/beat_analyser.h"
#include "game/replay/music/music_player.h"
#include "game/replay/music/sfx_catalog.h"
#include "game/replay/music/spectrum.h"
#include "game/replay/playback/replay_player.h"
#include "tests/game/data/database_fixture.h"
#include "tests/game/replay/made_up_run.h"

using namespace engine;

namespace game {
namespace {

using namespace ReplayMusicCatalog;
using ReplayBeatAnalyser::kSampleRate;

class ReplayMusicTest : public DatabaseTest {
protected:
    void Play(const ReplayEdit& edit) {
        const auto run = made_up::Freestyle();
        run->meta.edit = edit;
        player_ = &ReplayPlayer::Begin(run, LoadedRootSet());
        music_ = &ReplayMusicPlayer::Attach(*player_);
        player_->playing = false;
        do Frame();
        while (!music_->IsReady());
        player_->playing = true;
    }
    void TearDown() override {
        if (player_) player_->End();
    }

    std::vector<AudioSource*> Sounding() const {
        std::vector<AudioSource*> sounding;
        std::ranges::copy_if(player_->GetObject().GetAll<AudioSource>(), std::back_inserter(sounding),
                             &AudioSource::IsPlaying);
        return sounding;
    }

    Ref<ReplayPlayer> player_;
    Ref<ReplayMusicPlayer> music_;
};

Song Analysed(const std::string& address, std::optional<float> tempo = {}) {
    const AudioClip& clip = *Assets::Load<AudioClip>(address);
    std::vector<float> all(clip.Frames()), samples;
    clip.Read(0, all);
    for (double at = 0; at + 1 < double(all.size()); at += double(clip.Rate()) / kSampleRate)
        samples.push_back(Lerp(all[int(at)], all[int(at) + 1], float(at - int(at))));
    return tempo ? ReplayBeatAnalyser::AnalyseScored(samples, clip.Length(), *tempo)
                 : ReplayBeatAnalyser::Analyse(samples, clip.Length());
}

TEST_F(ReplayMusicTest, ASongOfAnOddRateIsKeptAtAUsualOneAndSoundsTheSame) {
    constexpr int kRate = 96'000, kHertz = 1000, kSeconds = 2;
    std::vector<float> tone;
    for (int i = 0; i < kRate * kSeconds; i++)
        tone.push_back(0.5f * float(std::sin(2 * std::numbers::pi * kHertz * i / kRate)));
    const Path file = folder_ / "whistle.wav";
    SoundWriter writer = SoundWriter::Create(file, SoundFormat::Wav, kRate, 1).value();
    ASSERT_TRUE(writer.Write(tone) && writer.Finish());

    const std::string id = Await(ImportedMedia::ImportAudioAsync(file, {}, {})).Value();
    const Sound kept = SoundReader::Open(*ImportedMedia::MediaPath(id))->ReadAll().value();
    EXPECT_EQ(kept.rate, 44'100);
    EXPECT_NEAR(double(kept.samples.size()), kept.rate * kSeconds, 2);
    int swings = 0;
    for (std::size_t i = 1; i < kept.samples.size(); i++) swings += kept.samples[i - 1] < 0 && kept.samples[i] >= 0;
    EXPECT_NEAR(swings, kHertz * kSeconds, 2);
}

// Compares the catalogue with the songs' scores. WRITE_MUSIC=1 analyses all songs, and writes a new catalogue.
TEST_F(ReplayMusicTest, TheCatalogueKnowsItsSongsAsTheirScoresHaveThem) {
    const struct {
        std::string file, title;
        float tempo;
    } scores[] = {{"dirt_church", "Dirt Church", 132}, {"mud_flap_boogie", "Mud Flap Boogie", 124},
                  {"five_tons", "Five Tons", 96},      {"red_line", "Red Line", 168},
                  {"tow_chain", "Tow Chain", 108},     {"hubcap_twist", "Hubcap Twist", 152},
                  {"night_shift", "Night Shift", 120}, {"last_fence", "Last Fence", 138}};
    if (std::getenv("WRITE_MUSIC")) {
        std::ofstream file("content/Replay/ReplayMusic.json");
        for (const char* before = "{\"Songs\": [\n"; const auto& score : scores) {
            Song song = Analysed("Sounds/Songs/" + score.file, score.tempo);
            song.address = "Sounds/Songs/" + score.file, song.title = score.title;
            file << std::exchange(before, ",\n") << ToJson(song);
        }
        file << "\n]}\n";
        return;
    }
    for (const auto& score : scores) {
        SCOPED_TRACE(score.file);
        const Song* song = ReplayMusicCatalog::Find("Sounds/Songs/" + score.file);
        ASSERT_TRUE(song);
        EXPECT_NEAR(song->duration, Assets::Load<AudioClip>(song->address)->Length(), 0.01f);
        for (int bar = 0; bar <= song->Bars(); bar++)
            ASSERT_NEAR(std::remainder(song->BarStart(bar), 240 / score.tempo), 0, 0.04f) << bar;
    }
}

TEST_F(ReplayMusicTest, TheAnalyserHearsTheBarsOfARealSong) {
    const Song song = Analysed("Sounds/Songs/last_fence");
    EXPECT_NEAR(song.bpm, 138, 0.1f);
    EXPECT_NEAR(std::remainder(song.BarStart(20), 240 / 138.f), 0, 0.04f);
}

TEST(BeatAnalysis, FindsTheBarsOfAClickTrackAndNothingInSilence) {
    std::vector<float> samples(22 * kSampleRate);
    for (int beat = 0; beat < 40; beat++)
        for (int i = 0; i < 3000; i++) {
            const float t = float(i) / kSampleRate, kick = beat % 4 == 1 ? std::sin(380 * t) : 0;
            samples[kSampleRate / 4 + beat * kSampleRate / 2 + i] = (0.3f * std::sin(6000 * t) + kick) * std::exp(-50 * t);
        }
    const Song song = ReplayBeatAnalyser::Analyse(samples, 22);
    EXPECT_NEAR(song.bpm, 120, 0.2f);
    EXPECT_NEAR(song.BarStart(0), 0.75f, 0.03f);
    EXPECT_NEAR(song.end, 20.15f, 0.1f);
    EXPECT_EQ(song.Bars(), 9);
    EXPECT_EQ(song.barFeatures.size(), 9u * 32);
    for (const std::size_t length : {0, 1000, 1024, 30000})
        EXPECT_EQ(ReplayBeatAnalyser::Analyse(std::vector<float>(length), 1).Bars(), 0);
}

TEST_F(ReplayMusicTest, ASongIsFittedOnItsBarLinesAndEndsWithItsOutro) {
    for (const Song& song : Songs())
        for (const float target : {30.f, 61.f, 250.f}) {
            SCOPED_TRACE(song.title + " in " + std::to_string(target));
            const std::vector<Segment> plan = Plan(song, target, 0);
            EXPECT_NEAR(ReplayMusicCatalog::Length(plan), target - 30 / song.bpm, 30 / song.bpm + 0.01f);
            EXPECT_EQ(plan.front().sourceStart, 0);
            EXPECT_GT(plan.back().sourceEnd, song.outroStart);
            for (const Segment& segment : std::span(plan).subspan(1))
                EXPECT_TRUE(std::ranges::count(song.beats, segment.sourceStart));
        }
    EXPECT_EQ(Plan(Songs()[0], 3, 0).size(), 1u) << "too short to fit";
    EXPECT_TRUE(Plan(Songs()[0], 0, 0).empty());
}

TEST_F(ReplayMusicTest, MusicFollowsItsPlanThroughJoinsSlowMotionAndSeeks) {
    const Song& song = Songs()[0];
    ReplayEdit edit;
    edit.audio = {{.end = 24, .song = song.address}};
    edit.speeds = {{2, 3, 0.25f}};
    Play(edit);
    const std::vector<Segment> plan = Plan(song, 27, 0);
    ASSERT_GT(plan.size(), 1u);
    const auto expectInStep = [&] {
        float into = player_->Since(0);
        auto segment = plan.begin();
        while (into >= segment->Length()) into -= segment++->Length();
        const auto isThere = [&](AudioSource* source) {
            return std::abs(source->Time() - segment->sourceStart - into) < 0.05f && source->pitch == 1;
        };
        if (into > 0.2f) EXPECT_TRUE(std::ranges::any_of(Sounding(), isThere)) << "at " << player_->CurrentTime();
    };
    while (player_->CurrentTime() < 22) Run(0.25), expectInStep();
    player_->SetTime(5), Run(0.5), expectInStep();
    player_->playing = false, Frame();
    EXPECT_TRUE(Sounding().empty());
}

Task<Response<Ref<AudioClip>>> ResolveSound(std::string id, Cancel) {
    if (id == "test:broken") throw Error("It is broken");
    co_return Ref<AudioClip>(&AudioClip::Create(id, 48000, 1, 48000));
}

TEST_F(ReplayMusicTest, AVoiceDucksAllElseAndABrokenSourceBlocksNothing) {
    SoundClips::RegisterSoundSource("test:", ResolveSound, [](std::string_view) { return true; });
    ReplayEdit edit;
    edit.audio = {{.end = 40, .song = Songs()[0].address}};
    edit.sounds = {{1, "test:line"}, {1, "test:broken"}, {1, "unknown"}};
    edit.crowd = {{0, 1}};
    Play(edit);
    const auto loudness = [&] { return Sounding().front()->volume; };
    Run(0.8);
    EXPECT_EQ(Sounding().size(), 3u) << "the song and two crowds";
    EXPECT_FLOAT_EQ(loudness(), 0.8f);
    Run(0.7);
    EXPECT_EQ(Sounding().size(), 4u);
    EXPECT_NEAR(loudness(), 0.8f * 0.398f, 0.001f);
    EXPECT_NEAR(Audio::Volume(), 0.398f, 0.001f);
    player_->End(), Frame();
    EXPECT_EQ(Audio::Volume(), 1);
}

TEST_F(ReplayMusicTest, EveryEffectOfTheCatalogueIsThere) {
    ASSERT_FALSE(ReplaySfxCatalog::Sounds().empty());
    for (const auto& sound : ReplaySfxCatalog::Sounds()) {
        const auto* clip = Assets::Load<AudioClip>(sound.address);
        ASSERT_TRUE(clip) << sound.id;
        EXPECT_NEAR(clip->Length(), sound.length, 0.01f) << sound.id;
    }
}

TEST_F(ReplayMusicTest, VoicesOfTheLastFiveOtherReplaysAreRemembered) {
    for (const std::string id : {"a", "b", "c", "d", "e", "a", "f"}) ReplayCommentary::RememberVoices(id, {"key_" + id});
    EXPECT_EQ(ReplayCommentary::RecentVoices("d"), (std::set<std::string>{"key_a", "key_c", "key_e", "key_f"}));
}

}  // namespace
}  // namespace game
