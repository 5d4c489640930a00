#pragma once

#include "engine/scene/behaviour.h"
#include "engine/ui/tween.h"

namespace engine {
class Material;
class Shader;
}  // namespace engine

namespace engine::ui::canvas {
class Graphic;
}

namespace game {

// Beside a camera: sends each of its pictures through a shader.
class PostProcessBlit final : public engine::Behaviour {
public:
    engine::Ref<engine::Shader> shader;

    void OnAwake() override;
    void OnImage(const engine::RenderTexture& from, engine::RenderTexture& to) override;
    void OnDestroy() override;
    static void Describe(engine::Type<PostProcessBlit>&);

private:
    engine::Ref<engine::Material> material_;
};

// Beside a camera: darkens the corners of its pictures.
class PostProcessVignetting final : public engine::Behaviour {
public:
    float intensity = 1;

    void OnAwake() override;
    void OnImage(const engine::RenderTexture& from, engine::RenderTexture& to) override;
    void OnDestroy() override;
    static void Describe(engine::Type<PostProcessVignetting>&);

private:
    engine::Ref<engine::Material> vignetteMaterial_;
};

// Blurs what lies behind a picture of a canvas, more and more. Its material needs the shader UI/Blur.
class BlurEffect final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Graphic> blur;
    engine::Ref<engine::Material> blurMaterialInstance;  // replaced by a copy that belongs to this effect alone

    void ApplyBlurEffect(bool isUser);      // does nothing if `isUser` is true
    void RemoveBlurEffect(float duration);  // 0: immediately

    void OnAwake() override;
    void OnDestroy() override;
    static void Describe(engine::Type<BlurEffect>&);

private:
    void FadeTo(float targetRadius, float duration);

    engine::ui::Tween fade_;
};

}  // namespace game
