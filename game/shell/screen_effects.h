#pragma once

#include "engine/scene/behaviour.h"

namespace engine {
class Material;
class Shader;
}  // namespace engine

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
    engine::Ref<engine::Material> material;
};

}  // namespace game
