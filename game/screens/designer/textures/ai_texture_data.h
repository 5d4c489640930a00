#pragma once

#include <optional>
#include <string>

#include "engine/core/task.h"
#include "engine/render/texture.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/condition.h"

namespace engine {
class Renderer;
}

namespace game {

// A surface of a prop whose picture the level's maker orders in words. Only the id of its event is saved; the picture is
// fetched again.
class AITextureData final : public BaseInspectableData {
public:
    using Shared = ResourceHandle<engine::Texture>;

    std::string tag = "texture";  // the kind of surface
    std::string maskId;
    std::string eventObjectId;  // empty: the surface looks as it did at first

    engine::Renderer* TargetRenderer() const;
    engine::Texture* CachedTexture() const { return texture_.Resource(); }  // nullptr: no picture is shown

    void SetTexture(Shared, std::string eventObjectId);
    void ClearTexture();

    // Called by its buttons
    void OpenGenerator();
    void RemoveTexture();

    std::string DataGuid() const override { return "ai_texture"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnDestroy() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<AITextureData>&);

private:
    engine::Task<> Order();
    engine::Task<> LoadSaved();
    void Show(engine::Texture*);  // nullptr: shows the prop's original surface

    engine::Ref<engine::Renderer> targetRenderer_;
    std::string texturePropertyName_ = "_MainTex";
    Shared texture_;
    std::string shownId_;                                   // the event whose picture it shows, or waits for
    std::optional<engine::Ref<engine::Texture>> original_;  // the material's own texture; only set once another is shown
    ObservableBool isPainted_{false};
    int textureRevision_ = 0;  // counts requests for pictures, so that late answers to older ones are dropped
};

}  // namespace game
