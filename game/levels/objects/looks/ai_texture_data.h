#pragma once

#include <memory>
#include <string>

#include "engine/render/texture.h"
#include "engine/scene/behaviour.h"
#include "game/framework/core/response.h"
#include "game/framework/saving/serialization_helper.h"

namespace engine {
class Renderer;
}

namespace game {

class AITextureEvent;

// Shows a generated texture on a surface of its object. Only the id of its event is saved; the picture is fetched again.
class AITextureData final : public engine::Behaviour, public ISaveableComponentData {
public:
    using Texture = engine::Texture;

    std::string tag = "texture";  // the kind of surface
    std::string maskId;
    std::string eventObjectId;

    engine::Renderer* TargetRenderer() const;
    Texture* CachedTexture() const { return cachedTexture_.Get(); }  // nullptr: none

    engine::Task<> SetEvent(std::shared_ptr<AITextureEvent>);   // throws; the texture that was there stays then
    void SetTexture(Texture*, std::string eventObjectId = {});  // takes it over
    void ClearTexture();

    static Texture* CreateIcon(const Texture* source, int size);  // the caller's. nullptr: no source

    std::string DataGuid() const override { return "ai_texture"; }
    void OnDataLoadCompleted(bool wasDataLoaded) override;
    void OnDestroy() override;

    static void Describe(engine::Type<AITextureData>&);

private:
    engine::Task<> LoadSaved();
    engine::Task<> UploadIconAsync(std::shared_ptr<AITextureEvent>);
    bool AdoptTexture(engine::Ref<Texture>, int revision);  // false: something else was wanted meanwhile
    void ApplyToRenderer();

    engine::Ref<engine::Renderer> targetRenderer_;
    std::string texturePropertyName_ = "_MainTex";
    engine::Ref<Texture> cachedTexture_;
    int textureRevision_ = 0;
};

}  // namespace game
