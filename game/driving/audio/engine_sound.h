#pragma once

#include <vector>

#include "engine/scene/behaviour.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace game {

class TruckRoot;

// An engine that stands by itself: loops for bands of its speed, each under load and without, which follow the throttle key.
// Speeds run from 0 to 1. The five lists have an entry for each band.
class EngineSound final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    std::vector<Ref<engine::AudioClip>> onload, offload;
    // For each band: the revs at which it begins and ends, and its loudness
    std::vector<float> clipX, clipWidth, baseVolume;
    float pitchOffset = 0.5f, basePitch = 0.5f;
    float rpmSmoothingUp = 1, rpmSmoothingDown = 1, loadSmoothing = 1;  // a second
    float loadScale = 1;
    float reach = 0;  // metres from which it is heard. 0: it is as loud everywhere
    Ref<TruckRoot> carController;

    float rpmInput = 0, throttleInput = 0, rpm = 0.1f;

    // sets rpmInput and throttleInput from the truck. OnUpdate takes them from the throttle key again
    void UpdateController();

    void OnAwake() override { LoadAudioSources(); }
    void OnUpdate() override;

    static void Describe(engine::Type<EngineSound>&);

private:
    void LoadAudioSources();
    void Voice(size_t band, bool loaded) const;

    std::vector<Ref<engine::AudioSource>> sourceOnLoad_, sourceOffLoad_;
};

}  // namespace game
