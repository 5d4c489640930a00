#include <fmt/format.h>

#include <fstream>

#include "engine/assets/hash.h"
#include "engine/audio/audio.h"
#include "engine/audio/sound_file.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/render_texture.h"
#include "engine/scene/find.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/modes/career/game_mode_freestyle.h"
#include "game/modes/career/knockout/game_mode_knockout.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/modes/replay/game_mode_replay.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/library/waiting.h"
#include "game/replay/playback/replay_player.h"
#include "game/replay/session/replay_session.h"
#include "game/replay/viewer/replay_viewer.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/timers.h"
#include "tests/game/levels/career_fixture.h"
#include "tests/game/replay/sample_recording.h"

using namespace engine;

namespace game {
namespace {

// A short freestyle run: the truck gets torn at 1 s, crushes a car at 2 s, and loses a wheel at 3 s.
class ReplayPlaybackTest : public CareerModeTest {
protected:
    struct Seen {
        float time;
        Vec3 truck, wheel;
        float damage;
        bool broken, crushed;
    };

    explicit ReplayPlaybackTest(const std::function<void()>& beforeItEnds = [] {}) {
        Enter<GameModeFreestyle>(1, true, false);
        RunUntil(ReplaySession::IsRecording);
        const double start = Time::Now();
        Truck().AddController(std::make_shared<InputNone>());
        Truck().inputController->throttle = 0.5f;
        Truck().inputController->steering = 0.3f;
        const std::function<void()> mishaps[] = {[] { Strike(*Truck().Get<DamageTarget>(Where::Below), {1, 0.6f, 1}, 4); },
                                                 [] { Strike(Car(), {0, 1.4f, 0}, 1); },
                                                 [] { Truck().damageController->RemoveWheel(1, false); }, [] {}};
        for (const auto& mishap : mishaps) {
            Run(0.7);
            driven_.push_back(Look(Truck(), float(Time::Now() - start)));
            Run(0.3);
            mishap();
        }
        Truck().inputController->throttle = 0;
        beforeItEnds();
        UITimerCountDown::Instance()->Subtract(UITimerCountDown::Instance()->CurrentTime());
        RunUntil(PostRunScreen::IsShowing);
        Run(0.1);
    }

    // Otherwise the next test would start in the pause.
    ~ReplayPlaybackTest() override { GameModeMachine::Instance()->Pause(false); }

    static void RunUntil(const std::function<bool()>& isSo) {
        for (int frames = 20 * 60; frames > 0 && !isSo(); frames--) Frame();
        ASSERT_TRUE(isSo());
    }
    static void Strike(DamageTarget& target, Vec3 place, int times) {
        while (times--)
            target.DeformMesh({.position = place, .direction = Normalise(-place), .normal = {}, .velocity = {}, .power = 1});
    }
    static DamageTarget& Car() {
        for (SceneObject* root : LoadedRoots())
            for (DamageTarget* target : root->GetAll<DamageTarget>(Where::Below))
                if (!target->Get<TruckRoot>(Where::Above)) return *target;
        throw Error("The arena has no car");
    }
    static Seen Look(const TruckRoot& truck, float time = 0) {
        const Wheel& wheel = *truck.allWheels[1];
        return {time,
                truck.GetTransform().Position(),
                wheel.GetTransform().Position(),
                truck.damageController->Total(),
                wheel.broken,
                Car().Total() > 0};
    }
    // Frames show bodies up to one physics step late, so the positions may differ by that much.
    static void ExpectLike(const Seen& is, const Seen& was) {
        SCOPED_TRACE(was.time);
        EXPECT_LT(Distance(is.truck, was.truck), 0.5f);
        EXPECT_LT(Distance(is.wheel, was.wheel), 0.5f);
        EXPECT_NEAR(is.damage, was.damage, was.damage * 0.1f);
        EXPECT_EQ(is.broken, was.broken);
        EXPECT_EQ(is.crushed, was.crushed);
    }
    void ExpectPlaysAsDriven(const TruckRoot& truck) {
        ReplayPlayer& player = *ReplaySession::Playback();
        for (const Seen& was : driven_) {
            RunUntil([&] { return player.CurrentTime() >= was.time - 0.02f; });
            ExpectLike(Look(truck), was);
        }
        EXPECT_FALSE(Audio::Paused());
        player.playing = false;
        Frame();
        EXPECT_TRUE(Audio::Paused()) << "it stands still";
        for (int i : {0, 3, 3, 1, 2, 3, 0}) {
            player.SetTime(driven_[i].time - 0.01f);
            Frame();
            ExpectLike(Look(truck), driven_[i]);
        }
    }
    static void WatchAsDriven() {
        Press("watch-btn");
        Run(0.1);
        Press("prompt-blank-btn");
    }

    std::vector<Seen> driven_;
};

TEST_F(ReplayPlaybackTest, PlaysAsItWasDrivenAndLeavesTheRunAsItEnded) {
    ASSERT_GT(Distance(driven_[3].truck, driven_[0].truck), 5);
    ASSERT_GT(driven_[1].damage, 0);
    const Seen atEnd = Look(Truck());
    const std::size_t hits = Truck().Get<DamageTarget>(Where::Below)->hits.size();
    WatchAsDriven();
    ExpectPlaysAsDriven(Truck());

    Press("exit-btn");
    ExpectLike(Look(Truck()), atEnd);
    EXPECT_FLOAT_EQ(Truck().engine->maxVolume, TruckEngine::kBehindResults);
    EXPECT_EQ(Truck().Get<DamageTarget>(Where::Below)->hits.size(), hits);
    EXPECT_FALSE(Truck().replayDriven || Truck().chassis->Kinematic() || Audio::Paused());
    EXPECT_TRUE(Truck().allWheels[0]->Enabled());
    EXPECT_EQ(Time::Scale(), 0) << "the photo screen still holds the game";
    Press("done-btn");
    Run(2);
    EXPECT_EQ(Time::Scale(), 1);
    EXPECT_LT(Distance(Look(Truck()).truck, atEnd.truck), 10) << "it may roll on, but is not flung";
}

TEST_F(ReplayPlaybackTest, PlaysTheSameFromItsFileInAFreshArena) {
    Press("done-btn");
    Enter<GameModeMainMenu>();
    const auto rows = ReplayLibrary::List();
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_EQ(rows[0].racers, 12);
    const auto recording = ReplayLibrary::Load(rows[0]).Value();
    ASSERT_TRUE(recording);

    Enter<GameModeReplay>(recording);
    Run(0.1);
    Press("prompt-blank-btn");
    EXPECT_FALSE(ReplaySession::Playback()->LevelChanged());
    EXPECT_EQ(std::ranges::count_if(recording->damageRefs, [](const ReplayDamageRef& ref) { return !ref.live; }), 0);
    ExpectPlaysAsDriven(*recording->trucks[0].live);
    Press("exit-btn");
    Settle();
    EXPECT_EQ(GameModeMachine::Instance()->mode->typeName, "GameModeMainMenu");
}

TEST_F(ReplayPlaybackTest, AStrangersReplayOpensSoonHoweverMuchFailed) {
    Press("done-btn");
    Enter<GameModeMainMenu>();
    const auto recording = ReplayLibrary::Load(ReplayLibrary::List()[0]).Value();
    std::vector<ReplayEvent> failures;
    for (int i = 0; i < 9000; i++)
        failures.push_back(
            {.tick = 0, .type = ReplayEventType::Failure, .target = i % int(recording->trucks.size()), .a = i % 40, .b = i});
    recording->events.insert(recording->events.begin(), failures.begin(), failures.end());
    const auto read = ReplayRecording::FromBytes(recording->ToBytes());
    const auto shared = read.Value();
    ASSERT_TRUE(shared) << MessageOf(read.Exception());
    const double began = double(clock()) / CLOCKS_PER_SEC;
    Enter<GameModeReplay>(shared);
    Run(0.1);
    ReplaySession::Playback()->SetTime(2);
    Frame();
    EXPECT_LT(double(clock()) / CLOCKS_PER_SEC - began, 20) << "seconds of the processor";
}

TEST_F(ReplayPlaybackTest, AnInstantReplayEndsWhenItIsTakenOutWhileItPlays) {
    WatchAsDriven();
    ReplayPlayer& player = *ReplaySession::Playback();
    player.Edit().repeats = {{.from = 1, .to = 2, .speed = 0.5f}};
    player.SetTime(1.9f);
    player.playing = true;
    Run(0.5);
    ASSERT_TRUE(player.Repeat());
    player.Edit().repeats.clear();
    Frame();
    EXPECT_FALSE(player.Repeat());
    EXPECT_NEAR(player.CurrentTime(), 2, 0.1f);
}

TEST_F(ReplayPlaybackTest, TeaserSlowMotionAndInstantReplaysTakeAsLongAsItSays) {
    WatchAsDriven();
    ReplayPlayer& player = *ReplaySession::Playback();
    ReplayEdit& edit = player.Edit();
    edit.trimStart = 1, edit.trimEnd = 3;
    edit.teaser = {2, 2.5f, 0.5f};
    edit.speeds = {{1.5f, 2, 0.5f}};
    edit.repeats = {{.from = 1, .to = 1.5f, .at = 2, .speed = 0.5f},
                    {.from = 1, .to = 2, .speed = 1},
                    {.from = 2.5f, .to = 3, .speed = 1}};
    EXPECT_FLOAT_EQ(player.Length(), 5);
    player.SetTime(0);
    int frames = 0;
    for (float since = 0; player.playing && frames < 600; frames++) {
        Frame();
        if (player.InTeaser()) continue;
        EXPECT_NEAR(player.Since(1), std::exchange(since, player.Since(1)), 0.06f);
    }
    EXPECT_NEAR(frames / 60.f, 1 + 5, 0.2f);
}

TEST_F(ReplayPlaybackTest, EditsAreKeptAtOnceAndLeavingTheModeEndsAll) {
    WatchAsDriven();
    const auto stored = [] { return ReplayLibrary::Load(ReplayLibrary::List().at(0)).Value()->meta.edit; };
    Press("edit-btn");
    Press("slowmo-btn");
    Run(1);
    Press("slowmo-btn");
    EXPECT_EQ(stored().speeds.size(), 1u);
    Press("undo-btn");
    EXPECT_EQ(stored(), ReplaySession::Playback()->Edit());
    EXPECT_TRUE(stored().speeds.empty());

    Press("play-btn");
    Enter<GameModeMainMenu>();
    EXPECT_FALSE(ReplaySession::IsWatching() || Find::First<ReplayViewer>() || Audio::Paused());
    EXPECT_EQ(Time::Scale(), 1);
}

// No file can be written in the folder for replays.
class ReplayOnFullDiskTest : public ReplayPlaybackTest {
protected:
    ReplayOnFullDiskTest() : ReplayPlaybackTest([] { PutInTheWay(); }) {}

    static void PutInTheWay() {
        std::filesystem::remove_all(ReplayLibrary::Folder());
        std::ofstream(ReplayLibrary::Folder()) << "in the way";
    }
};

TEST_F(ReplayOnFullDiskTest, ARunThatIsCutBeforeThereIsRoomStaysLikeOthersThatWereCut) {
    Press("dismiss");
    WatchAsDriven();
    Press("edit-btn");
    Press("slowmo-btn");
    Run(1);
    Press("slowmo-btn");
    ASSERT_EQ(ReplayLibrary::List().size(), 1u);
    EXPECT_TRUE(ReplayLibrary::FindWaiting(ReplayLibrary::List()[0].replayId));
    EXPECT_EQ(ReplayLibrary::Load(ReplayLibrary::List()[0]).Value()->meta.edit.speeds.size(), 1u);
    std::filesystem::remove(ReplayLibrary::Folder());
    Run(6);
    ASSERT_EQ(ReplayLibrary::List().size(), 1u);
    EXPECT_FALSE(ReplayLibrary::FindWaiting(ReplayLibrary::List()[0].replayId));
    EXPECT_TRUE(ReplayLibrary::List()[0].saved);
    EXPECT_EQ(ReplayLibrary::Load(ReplayLibrary::List()[0]).Value()->meta.edit.speeds.size(), 1u);
}

TEST_F(ReplayOnFullDiskTest, RoundsThatWaitForRoomBecomeOneShowOnTheirOwnLevel) {
    Press("dismiss");
    ReplaySurroundings::LevelIsPlaced(Bytes(10));
    for (int round = 1; round <= 2; round++) {
        const auto run = SampleRecording(20, fmt::format("round{}", round));
        run->meta.eventId = "event", run->meta.round = round;
        run->meta.levelKind = "community", run->liveLevel = true;
        ReplayLibrary::Keep(run, {});
    }
    ReplaySurroundings::LevelIsPlaced(Bytes(20));  // the player drives elsewhere meanwhile
    std::filesystem::remove(ReplayLibrary::Folder());
    Run(6);
    const auto show = ReplayLibrary::Find("event");
    ASSERT_TRUE(show);
    EXPECT_EQ(ReplayLibrary::Load(*show).Value()->rounds.size(), 2u);
    EXPECT_EQ(show->keptLevel, Sha256(Bytes(10)));
}

TEST_F(ReplayPlaybackTest, AFilmInLayersLeavesTheReplayAsItWas) {
    WatchAsDriven();
    ReplayPlayer& player = *ReplaySession::Playback();
    player.Edit().trimEnd = 0.5f;
    player.Edit().overlays = {{.start = 0, .end = 1, .text = "Go"}};
    player.SetTime(0.2f), player.speed = 2;
    const ReplayEdit edit = player.Edit();
    RenderTexture& target = RenderTexture::Create("Film", {.width = 64, .height = 36, .depthBits = 24});
    const Path folder = folder_ / "film_layers";
    const auto film = [&](const Cancel& end) {
        static Response<> done;
        auto run = [](RenderTexture& target, Path folder, Cancel end) static -> Task<> {
            done = co_await ReplaySession::ExportAsync(ReplaySession::Playback()->Edit(), target, folder, true, {}, end);
        };
        for (const Task<> task = run(target, folder, end); !task.Done();) Frame();
        return done;
    };

    CancelSource cancelled;
    cancelled.Request();
    EXPECT_FALSE(film(cancelled.Token()).Success());
    EXPECT_FALSE(std::filesystem::exists(folder / "gameplay.mp4"));
    EXPECT_EQ(player.Edit(), edit);
    EXPECT_NEAR(player.CurrentTime(), 0.2f, 0.05f);

    const Response<> done = film({});
    ASSERT_TRUE(done.Success()) << MessageOf(done.Exception());
    EXPECT_EQ(player.Edit(), edit);
    EXPECT_EQ(player.speed, 2);
    EXPECT_EQ(Time::CaptureRate(), 0);
    for (const char* file : {"gameplay.mp4", "overlay_greenscreen.mp4", "captions.srt"})
        EXPECT_TRUE(std::filesystem::exists(folder / file)) << file;
    EXPECT_FALSE(std::filesystem::exists(folder / "audio_music.wav"));
    const auto frames = (std::filesystem::file_size(folder / "audio_game.wav") - 44) / 4;
    EXPECT_EQ(frames % 1600, 0u);
    EXPECT_NEAR(float(frames) / 48'000, 0.5f, 0.07f);

    const Sound sound = SoundReader::Open(folder / "audio_game.wav")->ReadAll().value();
    const auto peak = [](std::span<const int16_t> samples) {
        return std::ranges::max(samples, {}, [](int16_t x) { return std::abs(x); });
    };
    EXPECT_GT(std::abs(peak(std::span(sound.samples).first(9600))), 100);
    EXPECT_LT(std::abs(peak(std::span(sound.samples).last(400))), 20) << "it ends softly";
}

TEST_F(ReplayPlaybackTest, AReplayStaysWholeIfTheGameEndsWhileAClipIsFilmed) {
    WatchAsDriven();
    const ReplayEdit own = ReplaySession::Playback()->Edit();
    ReplayEdit clip = own;
    clip.trimStart = 0.2f, clip.trimEnd = 0.6f;
    RenderTexture& target = RenderTexture::Create("Film", {.width = 64, .height = 36, .depthBits = 24});
    const auto filming = ReplaySession::ExportAsync(clip, target, folder_ / "clip.mp4", false, {}, {});
    Run(0.2);
    EXPECT_FALSE(filming.Done());
    Enter<GameModeMainMenu>();
    EXPECT_EQ(ReplayLibrary::Load(ReplayLibrary::List().at(0)).Value()->meta.edit, own);
}

class ReplayOfRaceTest : public CareerModeTest, public testing::WithParamInterface<bool> {};

TEST_P(ReplayOfRaceTest, FindsItsArenaAsItWasRaced) {
    GetParam() ? void(Enter<GameModeSideBySide>(1, true)) : void(Enter<GameModeDrag>(1, true, true));
    for (int i = 0; i < 40 && !ReplaySession::IsRecording(); i++) Run(0.5);
    Run(1);
    ASSERT_TRUE(ReplaySession::FinishRun());
    Enter<GameModeMainMenu>();
    Enter<GameModeReplay>(ReplayLibrary::Load(ReplayLibrary::List().at(0)).Value());
    Run(0.1);
    ASSERT_TRUE(ReplaySession::Playback());
    EXPECT_FALSE(ReplaySession::Playback()->LevelChanged());
    EXPECT_EQ(ReplaySession::Playback()->Recording().trucks.size(), 2u);
}
INSTANTIATE_TEST_SUITE_P(DragAndSideBySide, ReplayOfRaceTest, testing::Bool());

class ReplayLibraryTest : public CareerModeTest {};

TEST_F(ReplayLibraryTest, KeepsTheTwentyNewestAndAllThatAreSaved) {
    for (int i = 10; i < 33; i++) {
        const auto recording = SampleRecording(10, std::to_string(i));
        recording->meta.createdUtc = recording->meta.id;
        recording->meta.edit.branding = {.theme = i == 20 ? "ice" : i % 2 ? "gold" : ""};
        ASSERT_TRUE(ReplayLibrary::Store(recording, AsBytes("picture"), i == 10).Success());
    }
    EXPECT_EQ(ReplayLibrary::List().size(), 21u);
    EXPECT_TRUE(ReplayLibrary::Contains("10") && ReplayLibrary::Contains("13") && !ReplayLibrary::Contains("12"));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(ReplayLibrary::Folder()), {}), 42);
    EXPECT_EQ(ReplayLibrary::RecentBrandings(3), (std::vector<ReplayBranding>{{.theme = "gold"}, {.theme = "ice"}}));

    for (const char* id : {"../escape", ".hidden", ""})
        EXPECT_FALSE(ReplayLibrary::Store(SampleRecording(10, id), {}).Success());
    EXPECT_FALSE(std::filesystem::exists(folder_ / "escape.krbr"));
}

}  // namespace
}  // namespace game
