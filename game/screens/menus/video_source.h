#pragma once

#include "engine/render/video.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/layout.h"

namespace engine {
class Shader;
}

namespace game {

// Shows the film of its object's player on its object's image while it is enabled, in the film's own proportions.
class VideoSource final : public engine::Behaviour {
public:
    using Fitter = engine::ui::canvas::AspectFitter;
    using Image = engine::ui::canvas::RawImage;
    using Requires = engine::TypeList<Image, engine::VideoPlayer, Fitter>;

    Fitter::Fit aspectMode = Fitter::Fit::InParent;
    bool autoAspectRatio = true;
    bool chromaKey = false;  // true: parts near the key colour are not shown
    engine::Ref<engine::Shader> chromaKeyShader;
    engine::Colour keyColor{0, 1, 0, 1};
    float threshold = 0.3f, smoothness = 0.1f;

    void PlayVideo();
    void StopVideo();
    void ApplyChromaKeyMaterial();  // call it after changing the fields above

    void OnEnable() override { PlayVideo(); }
    void OnDisable() override { ReleaseVideo(); }
    void OnDestroy() override;
    static void Describe(engine::Type<VideoSource>&);

private:
    void Prepare();
    void OnPrepared(engine::VideoPlayer&);
    void Present(engine::Size);
    void ReleaseVideo();

    engine::Ref<engine::RenderTexture> texture_;
    engine::Ref<engine::Material> material_;
    engine::Subscription prepared_;
    bool isPreparing_ = false;
};

}  // namespace game
