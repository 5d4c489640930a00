#include "game/screens/menus/video_source.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/shader.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void VideoSource::PlayVideo() {
    if (texture_) Get<VideoPlayer>()->Play();
    else Prepare();
}

void VideoSource::StopVideo() { Get<VideoPlayer>()->Stop(); }

void VideoSource::Prepare() {
    if (std::exchange(isPreparing_, true)) return;
    Get<Image>()->colour = {0, 0, 0, 0};
    VideoPlayer& player = *Get<VideoPlayer>();
    prepared_ = player.prepared.Add([this](VideoPlayer& ready) { OnPrepared(ready); });
    player.Prepare();
}

void VideoSource::OnPrepared(VideoPlayer& player) {
    prepared_.End();
    isPreparing_ = false;
    Size size = player.PictureSize();
    if (size.width < 1 || size.height < 1) {
        Log::Warning(fmt::format("[VideoSource] Video has invalid dimensions ({0}x{1}), using fallback 1280x720", size.width,
                                 size.height));
        size = {1280, 720};
    }
    player.target = texture_ = &RenderTexture::Create("Video", {size.width, size.height});
    {
        const DrawInto blank(texture_.Get());
        Graphics::Clear(Colour{0, 0, 0, 1});
    }
    Present(size);
    if (ActiveAndEnabled()) player.Play();
}

void VideoSource::Present(Size size) {
    Image& image = *Get<Image>();
    image.texture = texture_.Get();
    image.colour = Colour::White();
    Fitter& fitter = *Get<Fitter>();
    fitter.fit = aspectMode;
    if (autoAspectRatio) fitter.ratio = float(size.width) / float(size.height);
    ApplyChromaKeyMaterial();
}

void VideoSource::ApplyChromaKeyMaterial() {
    Image& image = *Get<Image>();
    if (!chromaKey || !chromaKeyShader) {
        if (image.material == material_) image.material = nullptr;
        return;
    }
    if (!material_) material_ = &Material::Create(*chromaKeyShader);
    material_->SetShader(*chromaKeyShader);
    material_->Set(Property("_KeyColor"), keyColor);
    material_->Set(Property("_Threshold"), threshold);
    material_->Set(Property("_Smoothness"), smoothness);
    image.material = material_;
}

void VideoSource::ReleaseVideo() {
    prepared_.End();
    isPreparing_ = false;
    if (auto* player = Get<VideoPlayer>()) player->Stop(), player->target = nullptr;
    if (auto* image = Get<Image>()) image->texture = nullptr, image->colour = {0, 0, 0, 0};
    Destroy(std::exchange(texture_, nullptr).Get());
}

void VideoSource::OnDestroy() {
    ReleaseVideo();
    Destroy(material_.Get());
}

void VideoSource::Describe(Type<VideoSource>& t) {
    t.Name("VideoSource").Base<Behaviour>();
    t.Field("_aspectMode", &VideoSource::aspectMode);
    t.Field("_autoAspectRatio", &VideoSource::autoAspectRatio);
    t.Field("_chromaKey", &VideoSource::chromaKey);
    t.Field("_chromaKeyShader", &VideoSource::chromaKeyShader);
    t.Field("_keyColor", &VideoSource::keyColor);
    t.Field("_threshold", &VideoSource::threshold);
    t.Field("_smoothness", &VideoSource::smoothness);
    t.Method("PlayVideo", &VideoSource::PlayVideo);
    t.Method("StopVideo", &VideoSource::StopVideo);
}

}  // namespace game
