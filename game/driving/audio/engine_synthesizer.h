#pragma once

#include <memory>

#include "game/framework/core/pausable.h"

namespace engine {
class AudioClip;
class AudioSource;
class TextAsset;
}  // namespace engine

namespace game {

class TruckRoot;
class GrainPlayer;

// An engine's sound out of single cycles, which follows its speed without steps. Trucks use TruckEngine; this begins when
// somebody calls Initialise, or by itself in its test mode.
class EngineSynthesizer final : public Pausable {
public:
    template <class T> using Ref = engine::Ref<T>;

    Ref<TruckRoot> carController;      // none: the truck that this object belongs to
    Ref<engine::TextAsset> grainBank;  // see GrainBank
    float maxVolume = 0.7f, spatialBlend = 0;
    float idleFrequency = 26;  // Hz of the grains at idle

    bool testMode = false;  // true: follows the next two values instead of a truck
    float testRpm01 = 0, testLoad = 0;

    void Initialise();  // a bad bank is logged, and nothing is heard
    void Deinitialise();
    static void SetVolume(float);  // sets the volume of all these engines

    void OnStart() override;
    void OnUpdate() override;
    void OnPause() override;
    void OnUnpause() override;
    void OnDestroy() override { Deinitialise(); }

    static void Describe(engine::Type<EngineSynthesizer>&);

private:
    void Follow(float f0, float load, float revs);

    std::shared_ptr<GrainPlayer> player_;  // the clip holds it too, until the audio thread is through with it
    Ref<engine::AudioSource> source_;
    Ref<engine::AudioClip> clip_;
};

}  // namespace game
