// What reaches the ears of a player, measured where it leaves the game.
#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/audio/audio.h"
#include "engine/audio/source.h"
#include "engine/physics/body.h"
#include "game/driving/audio/truck_engine.h"
#include "game/shell/sound_manager.h"
#include "tests/game/driving/handling/test_truck.h"

using namespace engine;

namespace game {
namespace {

class FinalMix : public TruckTest {
protected:
    FinalMix() {
        SoundManager::Prewarm();
        SceneObject& ears = SceneObject::Create("Ears", &truck_->GetTransform());  // where the chase camera is
        ears.Add<AudioListener>();
        ears.GetTransform().SetLocalPosition({0, 2.4f, -6.8f});
        truck_->engine->Initialise();
        Audio::SetTap([this](std::span<const float> sound) { heard_.insert(heard_.end(), sound.begin(), sound.end()); });
    }
    ~FinalMix() override { Audio::SetTap({}); }

    struct Heard {
        float loudness = 0, peak = 0;  // decibels below full scale; share of it
        float pitch = 0;               // Hz
    };
    Heard Listen(double seconds) {
        heard_.clear();
        Run(seconds);
        Heard result;
        double sum = 0;
        for (const float sample : heard_)
            sum += double(sample) * sample, result.peak = std::max(result.peak, std::abs(sample));
        result.loudness = float(10 * std::log10(sum / double(heard_.size()) + 1e-12));
        result.pitch = Pitch();
        return result;
    }

    // Of the strokes, which repeat: the shift at which the sound is most like itself.
    float Pitch() const {
        constexpr int kFewest = Audio::kRate / 380, kMost = Audio::kRate / 195, kWindow = 9'600;
        if (heard_.size() < 2 * (kMost + kWindow)) return 0;
        const auto alike = [this](int shift) {
            double sum = 0;
            for (int i = 0; i < kWindow; i++)
                sum += double(heard_[std::size_t(2 * i)]) * heard_[std::size_t(2 * (i + shift))];
            return sum;
        };
        int best = kFewest;
        double most = 0;
        for (int shift = kFewest; shift < kMost; shift++)
            if (const double now = alike(shift); now > most) most = now, best = shift;
        return float(Audio::kRate) / float(best);
    }

    TestTruck truck_{{}};
    std::vector<float> heard_;
};

TEST_F(FinalMix, TheEngineGrowsLouderAndHigherUpToItsTopSpeedAndRestsBehindResults) {
    Run(2);
    const Heard idle = Listen(1);
    fmt::print("[ figure   ] idle: {:.1f} dB\n", idle.loudness);
    truck_.keys.throttle = 1;
    Run(1.5);
    float before = 0;
    for (const float speed : {75.f, 95.f, 115.f}) {
        truck_.Accelerate(speed);
        const Heard now = Listen(0.4);
        fmt::print("[ figure   ] {:.0f} km/h: {:.1f} dB, peak {:.2f}, {:.0f} Hz\n", speed, now.loudness, now.peak,
                   now.pitch);
        EXPECT_GT(now.loudness, idle.loudness + 5);
        EXPECT_LT(now.peak, 0.7f);  // there is room for hits, music and the crowd
        EXPECT_GT(now.pitch, before * 1.04f);
        before = now.pitch;
    }
    truck_.keys.throttle = 0, truck_.keys.braking = 1;
    while (truck_->localVelocity.z > 0.3f) Frame();
    truck_.keys.braking = 0;
    TruckEngine::SetVolume(TruckEngine::kBehindResults);
    Run(3);
    const Heard resting = Listen(1);
    fmt::print("[ figure   ] behind results: {:.1f} dB\n", resting.loudness);
    EXPECT_LT(resting.loudness, idle.loudness - 15);
}

TEST_F(FinalMix, LandingsAreAsHardAsTheFallAndStayWithinFullScale) {
    float before = 0;
    for (const float height : {1.f, 3.f, 9.f}) {
        truck_->MoveTo({0, height + 1.5f, 0}, {});
        const Heard landing = Listen(2);
        fmt::print("[ figure   ] from {:.0f} m: {:.1f} dB, peak {:.2f}\n", height, landing.loudness, landing.peak);
        EXPECT_GT(landing.peak, before * 1.15f);
        EXPECT_LE(landing.peak, 0.98f);
        before = landing.peak;
    }
}

}  // namespace
}  // namespace game
