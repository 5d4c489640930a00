#pragma once

#include <string>
#include <vector>

#include "engine/scene/behaviour.h"

namespace engine {
class AudioClip;
class AudioSource;
class Material;
class Shader;
}  // namespace engine

namespace game {

// Shows one strip of a material's picture after the other.
class AnimateUV final : public engine::Behaviour {
public:
    struct AnimateUVAnimation {
        std::vector<float> frame, frameTime;  // how far up the picture is moved; seconds

        static void Describe(engine::Type<AnimateUVAnimation>&);
    };

    bool playOnStart = false;
    std::vector<AnimateUVAnimation> animations;
    engine::Ref<engine::Material> target;

    void Play(int animation);  // in a loop. Does nothing if there is no such animation

    void OnStart() override;
    void OnUpdate() override;
    static void Describe(engine::Type<AnimateUV>&);

private:
    void Show(std::size_t frame);

    AnimateUVAnimation current_;
    std::size_t currentFrame_ = 0;
    double lastChange_ = 0;
};

// A sound that begins, goes on for as long as it is wanted, and ends.
class AudioStartLoopEnd final : public engine::Behaviour {
public:
    engine::Ref<engine::AudioClip> start, loop, end;

    void Play();
    void Stop();

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<AudioStartLoopEnd>&);

private:
    engine::Ref<engine::AudioSource> audioSourceStart_, audioSourceLoop_, audioSourceEnd_;
};

// These two put copies of one object out of step: with an Animation, and with an Animator.
class AnimationRandomizer final : public engine::Behaviour {
public:
    bool forcedOffset = false;  // not by chance, but by the next
    float normalizedTimeOffset = 0;

    void OnStart() override;
    static void Describe(engine::Type<AnimationRandomizer>&);
};

class AnimatorRandomizer final : public engine::Behaviour {
public:
    void OnStart() override;
    static void Describe(engine::Type<AnimatorRandomizer>&);
};

// The camera of its object draws everything with this shader.
class RepalcementShader final : public engine::Behaviour {
public:
    engine::Ref<engine::Shader> shader;
    std::string replacementTag = "RenderType";

    void OnAwake() override;
    static void Describe(engine::Type<RepalcementShader>&);
};

}  // namespace game
