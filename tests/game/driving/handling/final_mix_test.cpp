// Measures the final sound that a player hears.
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "engine/audio/audio.h"
#include "engine/audio/source.h"
#include "engine/physics/body.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/cameras/camera_look_at.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/framework/core/shared_loudness.h"
#include "game/shell/sound_manager.h"
#include "tests/game/driving/handling/recording.h"
#include "tests/game/driving/handling/test_truck.h"

using namespace engine;

namespace game {
namespace {

class FinalMix : public TruckTest {
protected:
    FinalMix() {
        SoundManager::Prewarm();
        SceneObject& ears = SceneObject::Create("Ears", &truck_->GetTransform());  // at the position of the chase camera
        ears.Add<AudioListener>();
        ears.GetTransform().SetLocalPosition({0, 2.4f, -6.8f});
        truck_->engine->Initialise();
        Audio::SetTap([this](std::span<const float> sound) { heard_.insert(heard_.end(), sound.begin(), sound.end()); });
    }
    ~FinalMix() override { Audio::SetTap({}); }

    Recording Take(const char* name, double seconds) {
        heard_.clear();
        Run(seconds);
        Recording taken(heard_);
        taken.Save(name);
        return taken;
    }

    // Seven more trucks in a row beside the player's, with running engines.
    static std::vector<std::unique_ptr<TestTruck>> SevenOthers() {
        std::vector<std::unique_ptr<TestTruck>> others;
        for (int i = 0; i < 7; i++) {
            others.push_back(std::make_unique<TestTruck>(Vec3{float(i < 4 ? 5 * i - 20 : 5 * i - 10), 0, 0}));
            (*others.back())->engine->Initialise();
        }
        return others;
    }

    TestTruck truck_{{}};
    std::vector<float> heard_;
};

TEST_F(FinalMix, TheEngineGrowsLouderAndHigherUpToItsTopSpeedAndRestsBehindResults) {
    Run(2);
    const float idle = Take("idling", 1).Loudness(0, 1);
    fmt::print("[ figure   ] idle: {:.1f} LUFS\n", idle);
    truck_.keys.throttle = 1;
    Run(1.5);
    float before = 0;
    for (const float speed : {75.f, 95.f, 115.f}) {
        truck_.Accelerate(speed);
        const Recording now = Take("speed", 0.4);
        const float loudness = now.Loudness(0, 0.4), strokes = now.Strongest(330, 550, 0, 0.4).hertz;
        fmt::print("[ figure   ] {:.0f} km/h: {:.1f} LUFS, peak {:.2f}, {:.0f} Hz\n", speed, loudness, now.Peak(), strokes);
        EXPECT_GT(loudness, idle + 5);
        EXPECT_LT(now.Peak(), 0.6f);  // leaves room for hits, music and the crowd
        EXPECT_GT(strokes, before * 1.04f);
        before = strokes;
    }
    truck_.keys.throttle = 0, truck_.keys.braking = 1;
    while (truck_->localVelocity.z > 0.3f) Frame();
    truck_.keys.braking = 0;
    TruckEngine::SetVolume(TruckEngine::kBehindResults);
    Run(3);
    const float resting = Take("resting", 1).Loudness(0, 1);
    fmt::print("[ figure   ] behind results: {:.1f} LUFS\n", resting);
    EXPECT_LT(resting, idle - 10);
}

// Whole runs have -17 to -18 LUFS then. The sound must be bearable for a whole evening: not too loud, not monotonous, and
// without a whistle.
TEST_F(FinalMix, AnEngineThatIsDrivenForLongStaysPleasant) {
    Run(1);
    truck_.keys.throttle = 1;
    Run(1);
    const Recording gathering = Take("gathering", 2);
    Run(4);
    const Recording steady = Take("steady", 4);
    const float loud = gathering.Loudness(0, 2), calm = steady.Loudness(0, 4);
    const Recording::Tone blower = steady.Strongest(2300, 3000, 0, 4);
    fmt::print("[ figure   ] gathering speed: {:.1f} LUFS, steady: {:.1f}, blower at {:.0f} Hz +{:.1f} dB\n", loud, calm,
               blower.hertz, blower.stands);
    EXPECT_GT(loud, -21);
    EXPECT_LT(loud, -17);
    EXPECT_LT(calm, loud - 1);
    EXPECT_LT(blower.stands, 6);
}

TEST_F(FinalMix, EightTrucksAreNoLouderThanOne) {
    const auto drive = [this](const char* name) {
        truck_->MoveToGround({0, 1, 0}, {});
        truck_.keys.throttle = 1;
        Run(1.5);
        return Take(name, 1).Loudness(0, 1);
    };
    const float alone = drive("one");
    truck_.keys.throttle = 0;
    const auto others = SevenOthers();
    Run(2);
    for (const auto& other : others) other->keys.throttle = 1;
    const float together = drive("eight");
    fmt::print("[ figure   ] alone: {:.1f} LUFS, with seven others: {:.1f}\n", alone, together);
    EXPECT_LT(together, alone + 0.5f);
}

TEST_F(FinalMix, AmongManyTrucksEachCrashIsQuieter) {
    const auto crash = [this](const char* name) {
        heard_.clear();
        for (int i = 0; i < 8; i++) {
            SoundManager::PlayRandomMetalHitLarge(truck_.Place());
            Run(0.8);
        }
        const Recording taken(heard_);
        taken.Save(name);
        return taken.Loudness(0, 6.4);
    };
    Run(2);
    const float alone = crash("crashes_of_one");
    {
        const auto others = SevenOthers();
        Run(2);
        const float together = crash("crashes_of_eight");
        fmt::print("[ figure   ] crashes alone: {:.1f} LUFS, among eight: {:.1f}\n", alone, together);
        EXPECT_LT(together, alone - 2);
        EXPECT_GT(together, alone - 6);  // the player's engine is still audible among eight
    }
    Run(0.1);
    EXPECT_EQ(SharedLoudness::share, 1);
}

TEST_F(FinalMix, LandingsAreAsHardAsTheFallAndStayWithinFullScale) {
    float before = -100;
    for (const float height : {1.f, 3.f, 9.f}) {
        truck_->MoveTo({0, height + 1.5f, 0}, {});
        const Recording landing = Take("landing", 2);
        const float blow = landing.Loudest(0, 2);
        fmt::print("[ figure   ] from {:.0f} m: {:.1f} LUFS, peak {:.2f}\n", height, blow, landing.Peak());
        EXPECT_GT(blow, before + 0.7f);
        EXPECT_LT(landing.TruePeak(), -1);
        before = blow;
    }
}

TEST_F(FinalMix, TheEngineFollowsThePedalWithoutJumpsOrStairs) {
    Run(2);
    const struct {
        float throttle, braking;
        double seconds;
    } pedals[] = {{1, 0, 0.3}, {0, 0, 0.5}, {1, 0, 0.4}, {0, 0, 0.4}, {1, 0, 0.9}, {0, 0, 0.3},
                  {1, 0, 4},   {0, 0, 0.5}, {1, 0, 1},   {0, 1, 1},   {1, 0, 1.5}, {0, 0, 3}};
    heard_.clear();
    float before = truck_->engine->HeardRevs(), stood = 0;
    for (const auto& pedal : pedals) {
        truck_.keys.throttle = pedal.throttle, truck_.keys.braking = pedal.braking;
        for (int frame = 0; frame < pedal.seconds * 60; frame++) {
            Frame();
            const float now = truck_->engine->HeardRevs(), semitones = 12 * std::log2(now / before);
            EXPECT_LT(std::abs(semitones), 1) << "at " << Time::Now() << " s, from " << before << " to " << now;
            const bool gathersSpeed = pedal.seconds == 4 && truck_.Speed() > 20 && truck_.Speed() < 90;
            stood = gathersSpeed && semitones == 0 ? stood + 1 / 60.f : 0;
            EXPECT_LT(stood, 0.1f) << "at " << truck_.Speed() << " km/h";
            before = now;
        }
    }
    Recording(heard_).Save("feathered");
}

// Strong trucks shift after 1.5 s, when the engine has hardly been heard at its limit.
TEST_F(FinalMix, TheEngineDropsWhenATruckShiftsUp) {
    for (const float horsepower : {800.f, 1375.f, 1950.f}) {
        TestTruck truck({40, 0, 0}, {}, horsepower);
        truck->engine->Initialise();
        Run(1);
        truck.keys.throttle = 1;
        while (truck->drivetrain->gear <= truck->drivetrain->first && truck.Speed() < 100) Frame();
        const float before = truck->engine->HeardRevs();
        float lowest = before;
        for (int frame = 0; frame < 20; frame++) Frame(), lowest = std::min(lowest, truck->engine->HeardRevs());
        const float semitones = 12 * std::log2(before / lowest);
        fmt::print("[ figure   ] {:.0f} hp: shifts at {:.0f} km/h, {:.1f} semitones\n", horsepower, truck.Speed(),
                   semitones);
        EXPECT_GT(semitones, 2.5f);
    }
}

TEST_F(FinalMix, TheEngineHasAChestAndFadesWhenThePedalIsLetGo) {
    for (AudioSource* wheels : truck_->GetAll<AudioSource>(Where::Below))
        wheels->mute |= wheels->Name().starts_with("Wheel");  // mutes the wheels, to measure only the engine
    Run(1);
    const Recording first = Take("idle", 10);
    truck_.keys.throttle = 1;
    const Recording throttle = Take("throttle", 10);  // at the end, the engine reaches its limiter
    truck_.keys.throttle = 0;
    const Recording letGo = Take("let_go", 10);
    truck_.keys.throttle = 1;
    Run(3);
    truck_.keys.throttle = 0, truck_.keys.braking = 1;
    const Recording braking = Take("braking", 1.2);
    truck_.keys.braking = 0;
    Run(3);
    const Recording second = Take("idle_again", 3);

    EXPECT_GT(throttle.Share(20, 200, 2, 5), 0.3f);
    EXPECT_LT(throttle.Share(20, 200, 2, 5), 0.55f);
    EXPECT_GT(first.Loudest(0, 3) - first.Quietest(0, 3), 4);  // the idling engine runs unevenly
    EXPECT_NEAR(first.Loudness(0, 3), second.Loudness(0, 3), 1);
    EXPECT_GT(throttle.Loudest(7, 10) - throttle.Quietest(7, 10), 4);  // the limiter interrupts the engine again and again
    EXPECT_LT(letGo.SteepestFall(0, 3), 3.5f);
    EXPECT_LT(braking.Loudness(0.6, 1.2), throttle.Loudness(4, 6) - 6);
}

TEST_F(FinalMix, TrucksAreToldApartByTheirEngines) {
    using Colour = std::array<float, 5>;  // the share of the energy in each octave from 60 Hz on
    const auto listen = [this](const char* chassis) {
        TestTruck other({40, 0, 0}, {}, 800, nullptr, chassis);
        SceneObject& ears = SceneObject::Create("Ears", &other->GetTransform());
        ears.Add<AudioListener>();
        ears.GetTransform().SetLocalPosition({0, 2.4f, -6.8f});
        other->engine->Initialise();
        other.keys.throttle = 1;
        Run(2);
        const Recording heard = Take(chassis, 2);
        Colour colour;
        for (int octave = 0; octave < 5; octave++)
            colour[std::size_t(octave)] =
                heard.Share(60 * std::exp2f(float(octave)), 60 * std::exp2f(float(octave + 1)), 0, 2);
        fmt::print("[ figure   ] {}: {:.2f}\n", chassis, fmt::join(colour, " "));
        return colour;
    };
    const Colour trucks[] = {listen("GreatWhite"), listen("van"), listen("car")};
    for (const auto& [one, other] : {std::pair{0, 1}, {0, 2}, {1, 2}}) {
        float apart = 0;
        for (std::size_t octave = 0; octave < 5; octave++) apart += std::abs(trucks[one][octave] - trucks[other][octave]);
        EXPECT_GT(apart, 0.3f) << one << " and " << other;
    }
}

TEST_F(FinalMix, WhatTheTelevisionShowsFromAfarIsHeard) {
    CameraLookAt& camera = Generator::Cameras::CreateLookAt("TV", *truck_, truck_->GetTransform(), 0, {90, 8, 0}, true);
    Generator::Cameras::EnableCamera("TV");
    truck_.keys.throttle = 1;
    Run(2);
    EXPECT_GT(Distance(camera.GetTransform().Position(), truck_.Place()), 75);
    EXPECT_GT(Take("television", 2).Quietest(0, 2, 0.4), -28);
}

TEST_F(FinalMix, ALandingIsHeardOverTheEngine) {
    truck_.keys.throttle = 1;
    float before = -100;
    for (const float height : {2.f, 4.f, 9.f}) {
        truck_->MoveTo({0, height + 0.95f, 0}, {});
        const Recording landing = Take(("landing_" + std::to_string(int(height))).c_str(), 2.5);
        const float blow = landing.Loudest(0.3, 2.4), engine = landing.Loudness(0, 0.4);
        fmt::print("[ figure   ] from {:.0f} m: {:.1f} LUFS, over {:.1f}\n", height, blow, engine);
        EXPECT_GT(blow, engine + (height > 2 ? 5 : 2));
        EXPECT_GT(blow, before);
        before = blow;
    }
}

TEST_F(FinalMix, HitsGrowWithTheirSpeed) {
    SceneObject& wall = SceneObject::Create("Wall");
    wall.Add<BoxCollider>().SetSize({10, 6, 1});
    const struct {
        float speed, least, most;
    } hits[] = {{1.5f, -40, -19}, {4, -19, -11}, {12, -11, -3}};
    for (const auto& hit : hits) {
        truck_->MoveToGround({0, 1, 0}, {});
        truck_->SettleOnSprings();
        wall.GetTransform().SetPosition({0, 2, 5});
        Run(1);
        truck_.Launch({0, 0, hit.speed});
        const Recording heard = Take(("hit_" + std::to_string(int(hit.speed))).c_str(), 2);
        const float loudest = heard.Loudest(0, 2);
        fmt::print("[ figure   ] at {} m/s: {:.1f} LUFS\n", hit.speed, loudest);
        EXPECT_GT(loudest, hit.least);
        EXPECT_LT(loudest, hit.most);
        EXPECT_LT(heard.TruePeak(), -1);
    }
}

}  // namespace
}  // namespace game
