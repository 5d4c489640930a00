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

// Animates a material by showing one strip of its picture after another.
class AnimateUV final : public engine::Behaviour {
public:
    struct AnimateUVAnimation {
        std::vector<float> frame, frameTime;  // how far up each frame moves the picture; how many seconds it lasts

        static void Describe(engine::Type<AnimateUVAnimation>&);
    };

    bool playOnStart = false;
    std::vector<AnimateUVAnimation> animations;
    engine::Ref<engine::Material> target;

    void Play(int animation);  // plays it in a loop. Does nothing if there is no such animation

    void OnStart() override;
    void OnUpdate() override;
    static void Describe(engine::Type<AnimateUV>&);

private:
    void Show(std::size_t frame);

    AnimateUVAnimation current_;
    std::size_t currentFrame_ = 0;
    double lastChange_ = 0;
};

// A sound with a beginning, a part that repeats as long as it is needed, and an end.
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
    bool forcedOffset = false;  // true: the offset isn't random, but given by the next member
    float normalizedTimeOffset = 0;

    void OnStart() override;
    static void Describe(engine::Type<AnimationRandomizer>&);
};

class AnimatorRandomizer final : public engine::Behaviour {
public:
    void OnStart() override;
    static void Describe(engine::Type<AnimatorRandomizer>&);
};

// Makes the camera on its object draw everything with one shader.
class RepalcementShader final : public engine::Behaviour {
public:
    engine::Ref<engine::Shader> shader;
    std::string replacementTag = "RenderType";

    void OnAwake() override;
    static void Describe(engine::Type<RepalcementShader>&);
};

}  // namespace game
