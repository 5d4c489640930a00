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
    if (_texture) Get<VideoPlayer>()->Play();
    else Prepare();
}

void VideoSource::StopVideo() { Get<VideoPlayer>()->Stop(); }

void VideoSource::Prepare() {
    if (std::exchange(_isPreparing, true)) return;
    Get<Image>()->colour = {0, 0, 0, 0};
    VideoPlayer& player = *Get<VideoPlayer>();
    _prepared = player.prepared.Add([this](VideoPlayer& ready) { OnPrepared(ready); });
    player.Prepare();
}

void VideoSource::OnPrepared(VideoPlayer& player) {
    _prepared.End();
    _isPreparing = false;
    Size size = player.PictureSize();
    if (size.width < 1 || size.height < 1) {
        Log::Warning(fmt::format("[VideoSource] Video has invalid dimensions ({0}x{1}), using fallback 1280x720", size.width,
                                 size.height));
        size = {1280, 720};
    }
    player.target = _texture = &RenderTexture::Create("Video", {size.width, size.height});
    {
        const DrawInto blank(_texture.Get());
        Graphics::Clear(Colour{0, 0, 0, 1});
    }
    Present(size);
    if (ActiveAndEnabled()) player.Play();
}

void VideoSource::Present(Size size) {
    Image& image = *Get<Image>();
    image.texture = _texture.Get();
    image.colour = Colour::White();
    Fitter& fitter = *Get<Fitter>();
    fitter.fit = _aspectMode;
    if (_autoAspectRatio) fitter.ratio = float(size.width) / float(size.height);
    ApplyChromaKeyMaterial();
}

void VideoSource::ApplyChromaKeyMaterial() {
    Image& image = *Get<Image>();
    if (!_chromaKey || !_chromaKeyShader) {
        if (image.material == _material) image.material = nullptr;
        return;
    }
    if (!_material) _material = &Material::Create(*_chromaKeyShader);
    _material->SetShader(*_chromaKeyShader);
    _material->Set(Property("_KeyColor"), _keyColor);
    _material->Set(Property("_Threshold"), _threshold);
    _material->Set(Property("_Smoothness"), _smoothness);
    image.material = _material;
}

void VideoSource::ReleaseVideo() {
    _prepared.End();
    _isPreparing = false;
    if (auto* player = Get<VideoPlayer>()) player->Stop(), player->target = nullptr;
    if (auto* image = Get<Image>()) image->texture = nullptr, image->colour = {0, 0, 0, 0};
    Destroy(std::exchange(_texture, nullptr).Get());
}

void VideoSource::OnDestroy() {
    ReleaseVideo();
    Destroy(_material.Get());
}

void VideoSource::Describe(Type<VideoSource>& t) {
    t.Name("VideoSource").Base<Behaviour>();
    t.Field("_aspectMode", &VideoSource::_aspectMode);
    t.Field("_autoAspectRatio", &VideoSource::_autoAspectRatio);
    t.Field("_chromaKey", &VideoSource::_chromaKey);
    t.Field("_chromaKeyShader", &VideoSource::_chromaKeyShader);
    t.Field("_keyColor", &VideoSource::_keyColor);
    t.Field("_threshold", &VideoSource::_threshold);
    t.Field("_smoothness", &VideoSource::_smoothness);
    t.Method("PlayVideo", &VideoSource::PlayVideo);
    t.Method("StopVideo", &VideoSource::StopVideo);
}

}  // namespace game
