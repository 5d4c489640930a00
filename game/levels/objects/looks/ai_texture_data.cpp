#include "game/levels/objects/looks/ai_texture_data.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/render_texture.h"
#include "engine/render/renderer.h"
#include "engine/types/type.h"
#include "game/framework/platform/foreground.h"
#include "game/online/backend/failures.h"
#include "game/online/generation/texture_client.h"

using namespace engine;

namespace game {

Renderer* AITextureData::TargetRenderer() const { return targetRenderer_.Get(); }

void AITextureData::ApplyToRenderer() {
    if (targetRenderer_ && cachedTexture_)
        targetRenderer_->OwnMaterial().Set(Property(texturePropertyName_),
                                           static_cast<const Texture*>(cachedTexture_.Get()));
}

bool AITextureData::AdoptTexture(Ref<Texture> texture, int revision) {
    if (IsDestroyed() || revision != textureRevision_) {
        Destroy(texture.Get());
        return false;
    }
    const Ref<Texture> old = std::exchange(cachedTexture_, texture);
    ApplyToRenderer();
    if (old != texture) Destroy(old.Get());
    return true;
}

// ---- What it shows

Task<> AITextureData::SetEvent(std::shared_ptr<AITextureEvent> event) {
    if (!event) throw NullArgument("textureEvent");
    const int revision = ++textureRevision_;
    const auto loaded = co_await AITextureClient::LoadTexture(event);
    if (!loaded.Success()) loaded.Throw();
    if (!AdoptTexture(loaded.Value(), revision)) co_return;
    eventObjectId = event->Id();
    if (event->iconFile().name.empty()) UploadIconAsync(event).Forget();
}

void AITextureData::SetTexture(Texture* texture, std::string id) {
    eventObjectId = std::move(id);
    AdoptTexture(texture, ++textureRevision_);
}

void AITextureData::ClearTexture() { SetTexture(nullptr); }

void AITextureData::OnDataLoadCompleted(bool) {
    if (cachedTexture_) ApplyToRenderer();
    else if (!eventObjectId.empty()) LoadSaved().Forget();
}

Task<> AITextureData::LoadSaved() {
    const int revision = ++textureRevision_;
    const auto loaded = co_await AITextureClient::LoadTexture(eventObjectId);
    if (loaded.Success()) AdoptTexture(loaded.Value(), revision);
    else if (!IsDestroyed()) Log::Error("[AITextureData] Failed to load texture: " + ParseUtil::WhyFailed(loaded), this);
}

void AITextureData::OnDestroy() {
    textureRevision_++;
    Destroy(std::exchange(cachedTexture_, {}).Get());
}

// ---- Its icon

Task<> AITextureData::UploadIconAsync(std::shared_ptr<AITextureEvent> event) {
    const int revision = textureRevision_;
    Ref<Texture> icon;
    try {
        co_await Frames(3, Life());
        co_await GpuForegroundGate::WaitForForegroundAsync(Life());
        if (IsDestroyed() || revision != textureRevision_) co_return;
        icon = CreateIcon(cachedTexture_.Get(), 128);
        if (!icon) co_return;
        const auto uploaded = co_await AITextureClient::UploadIcon(event->Id(), icon);
        if (!uploaded.Success()) Log::Warning("[AITextureData] Icon upload failed: " + ParseUtil::WhyFailed(uploaded));
    } catch (const Cancelled&) {
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[AITextureData] Icon upload exception: {}", error.what()));
    }
    Destroy(icon.Get());
}

Texture* AITextureData::CreateIcon(const Texture* source, int size) {
    if (!source || source->IsDestroyed()) return nullptr;
    const Temporary small({size, size});
    Graphics::Copy(*source, &*small);
    const DrawInto into(&*small);
    const Image picture = Graphics::Read({0, 0, size, size});
    return &Texture::Create("icon", std::span(&picture, 1));
}

void AITextureData::Describe(Type<AITextureData>& t) {
    using T = AITextureData;
    t.Name("AITextureData").Base<Behaviour>();
    t.Field("targetRenderer", &T::targetRenderer_);
    t.Field("texturePropertyName", &T::texturePropertyName_);
    t.Field("tag", &T::tag);
    t.Field("maskId", &T::maskId);
    t.Field("eventObjectId", &T::eventObjectId).With(Saveable{"eventObjectId"});
}

}  // namespace game
