#pragma once

#include <vector>

#include "engine/core/random.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioClip;
class AudioSource;
class Material;
}  // namespace engine

namespace game {

// The spectators of an arena: they sway, and cheer when they are asked to. It moves all that is drawn with a material
// whose name begins with "crowd", under the same top object. Without a crowd, the static functions do nothing.
class Crowd final : public engine::Behaviour {
public:
    enum class CrowdExcitement { High = 0, Low = 1 };

    engine::Ref<engine::AudioClip> normal;                  // for the arena's own sources
    std::vector<engine::Ref<engine::AudioClip>> high, low;  // the last of several is never chosen
    std::vector<engine::Ref<engine::AudioSource>> crowd;    // where the cheering comes from
    engine::Ref<engine::Material> crowdSource;              // none: "crowd"

    static Crowd* Instance() { return instance.Get(); }
    static void Applause(CrowdExcitement, float seconds);  // refused for 20 s after the last one began
    static void Stop();                                    // fades the sound out

    bool Applauding() const { return applauding; }

    void OnAwake() override;
    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<Crowd>&);

private:
    void Cheer(CrowdExcitement, float seconds);
    void Play(engine::Ref<engine::AudioClip>, float volume);
    void CalmDown() { applauding = false; }
    void Recover() { onCooldown = false; }
    void FadeOut();
    void FollowPause();
    void Sway();

    static inline engine::Ref<Crowd> instance;

    engine::Ref<engine::Material> crowdMaterial;
    float currentFrame = 10;
    int direction = 1;
    float level = 0;  // volume of the cheering
    bool applauding = false, onCooldown = false, isPaused = false;
    engine::Random chance{1};  // of its own: what others draw must not depend on sounds
};

}  // namespace game
