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

    engine::Ref<engine::AudioClip> normal;                  // played by the arena's own sound sources
    std::vector<engine::Ref<engine::AudioClip>> high, low;  // if there are several clips, the last one is never chosen
    std::vector<engine::Ref<engine::AudioSource>> crowd;    // where the cheering comes from
    std::vector<engine::Ref<engine::AudioClip>> gasps;      // played at a crash
    engine::Ref<engine::Material> crowdSource;              // none: the material named "crowd" is used

    static Crowd* Instance() { return instance_.Get(); }
    static void Applause(CrowdExcitement, float seconds);  // refused for 20 s after the last one began
    static void Stop();                                    // fades the sound out
    static void Stir(float strength);                      // 0 to 1: a landing or a crash that nobody has overlooked

    bool Applauding() const { return applauding_; }

    void OnAwake() override;
    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<Crowd>&);

private:
    void Cheer(CrowdExcitement, float seconds);
    void Play(engine::Ref<engine::AudioClip>, float volume);
    void CalmDown() { applauding_ = false; }
    void Recover() { onCooldown_ = false; }
    void FadeOut();
    void FollowPause();
    void Murmur();
    void Sway();

    static inline engine::Ref<Crowd> instance_;

    engine::Ref<engine::Material> crowdMaterial_;
    float currentFrame_ = 10;
    int direction_ = 1;
    float level_ = 0;  // volume of the cheering
    engine::Ref<engine::AudioSource> murmur_;
    // Volume at rest; how excited the crowd should sound, and how excited it sounds now
    float calm_ = 0, stirred_ = 0, murmurs_ = 0;
    double gasped_ = 0;
    bool applauding_ = false, onCooldown_ = false, isPaused_ = false;
    engine::Random chance_{1};  // a source of its own, so that sounds don't change the chances of anything else
};

}  // namespace game
