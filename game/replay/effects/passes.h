#pragma once

#include <vector>

#include "engine/render/render_texture.h"
#include "game/replay/effects/screen_effects.h"

namespace engine {
class Camera;
}

namespace game {

// The three shaders of the finish, and the chains of passes that make one effect each. The textures that they return are
// valid until EndFrame.
class ReplayPasses {
public:
    using Texture = engine::Texture;

    ReplayPasses();
    ReplayPasses(const ReplayPasses&) = delete;
    ~ReplayPasses();

    bool highQuality = false;

    const Texture& Transition(const Texture& from, const Texture& to, const ReplayTransition&, float progress,
                              float spread = 1);
    const Texture& ApplyLens(const Texture&, const EffectStrengths&, const engine::Camera&, float focusDistance);
    void Composite(const Texture&, engine::RenderTexture& to, const EffectStrengths&, const Grade&, float playback,
                   const Texture* overlay);
    void DrawStinger(const Texture&, engine::RenderTexture& to, const ReplayTransition&, float progress,
                     const Texture* logo);

    engine::RenderTexture& Temporary(const Texture& like, int smaller = 1);
    void EndFrame(const engine::Camera&);

private:
    const Texture& Pass(const Texture& from, const engine::Material&, int pass, int smaller = 1);
    const Texture& BlurGlow(const Texture&);
    const Texture& BloomChain(const Texture& level, int levelsBelow);

    engine::Ref<engine::Material> transition_, post_, lens_;
    std::vector<engine::Temporary> temporaries_;
    engine::Mat4 previousViewProjection_;
    int64_t previousFrame_ = -2;
};

}  // namespace game
