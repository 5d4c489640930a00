#pragma once

#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/handlers.h"
#include "game/editor/catalog/spawnable_asset.h"

namespace game {

// A button of the picker. It loads its entry's picture only when that can be seen.
class AssetActivationButton : public engine::Behaviour,
                              public engine::ui::canvas::PointerDownHandler,
                              public engine::ui::canvas::PointerClickHandler {
public:
    static constexpr float ScrollVelocityThreshold = 50;  // a click on a list that moves faster only stops it

    engine::Ref<engine::Texture> missingPropIcon;
    engine::Ref<engine::ui::canvas::RawImage> previewImage;
    engine::WiredEvent<SpawnableAssetMetadata*> onClick;

    SpawnableAssetMetadata* Data() const { return data_.Get(); }
    void SetData(SpawnableAssetMetadata*);

    void OnAwake() override;
    void OnPointerDown(engine::ui::canvas::PointerEvent&) override;
    void OnPointerClick(engine::ui::canvas::PointerEvent&) override;

    static void Describe(engine::Type<AssetActivationButton>&);

protected:
    virtual void OnDataChanged() {}
    virtual void HandleClickEvent(engine::ui::canvas::PointerEvent&) { onClick.Raise(Data()); }

private:
    void OnCulled(bool culled) { culled_ = culled; }
    void LoadPreviewIfDue();

    engine::Ref<SpawnableAssetMetadata> data_;
    ResourceHandle<engine::Texture> previewTexHandle_;
    bool culled_ = false, needsPreviewRefresh_ = false, wasScrollingOnPointerDown_ = false;
};

// Lets a toggle change the picture or the colour of an image.
class IconToggleHelper final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Image> targetGraphic;
    bool setSprite = true, setColor = false;
    engine::Ref<engine::Sprite> texOn, texOff;
    engine::Colour colorOn = engine::Colour::White(), colorOff = engine::Colour::White();

    void SetIconState(bool on);

    static void Describe(engine::Type<IconToggleHelper>&);
};

}  // namespace game
