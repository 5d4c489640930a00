#pragma once

#include <array>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/random.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioSource;
}

namespace game {

// Plays the short sounds of the game. So far those of things that hit each other: one of several, drawn anew each time.
class SoundManager final : public engine::Behaviour {
public:
    static void PlayRandomMetalHitLarge(engine::Vec3 at);
    static void PlayRandomMetalHitSmall(engine::Vec3 at);
    static void PlayRandomWoodHit(engine::Vec3 at);
    static void PlayRandomPlasticHit(engine::Vec3 at);
    static void PlayRandomRubberHit(engine::Vec3 at);

    // What the player has chosen, 0 to 1.
    static float SoundVolume() { return 1; }
    static float MusicVolume() { return 1; }

    static void Prewarm();  // loads them

    void OnAwake() override;

    static void Describe(engine::Type<SoundManager>&);

private:
    enum Hit { MetalLarge, MetalSmall, Wood, Plastic, Rubber, kHits };
    struct Sounds {
        std::vector<engine::Ref<engine::AudioSource>> sources;
        int last = -1;
        double next = 0;  // not before this time
    };
    static void Play(Hit, engine::Vec3 at);

    std::array<Sounds, kHits> hits;
    engine::Random chance{1};  // of its own: what others draw must not depend on sounds
};

}  // namespace game
