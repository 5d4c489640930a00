#pragma once

#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/handlers.h"
#include "game/editor/catalog/spawnable_asset.h"

namespace VYRGames::RuntimeEditor {

// A button of the picker. It loads its entry's picture only when that can be seen.
class AssetActivationButton : public engine::Behaviour,
                              public engine::ui::canvas::PointerDownHandler,
                              public engine::ui::canvas::PointerClickHandler {
public:
    static constexpr float ScrollVelocityThreshold = 50;  // a click on a list that moves faster only stops it

    engine::Ref<engine::Texture> m_missingPropIcon;
    engine::Ref<engine::ui::canvas::RawImage> m_previewImage;
    engine::WiredEvent<SpawnableAssetMetadata*> OnClick;

    SpawnableAssetMetadata* Data() const { return m_data.Get(); }
    void SetData(SpawnableAssetMetadata*);

    void OnAwake() override;
    void OnPointerDown(engine::ui::canvas::PointerEvent&) override;
    void OnPointerClick(engine::ui::canvas::PointerEvent&) override;

    static void Describe(engine::Type<AssetActivationButton>&);

protected:
    virtual void OnDataChanged() {}
    virtual void HandleClickEvent(engine::ui::canvas::PointerEvent&) { OnClick.Raise(Data()); }

private:
    void OnCulled(bool culled) { m_culled = culled; }
    void LoadPreviewIfDue();

    engine::Ref<SpawnableAssetMetadata> m_data;
    ResourceHandle<engine::Texture> m_previewTexHandle;
    bool m_culled = false, m_needsPreviewRefresh = false, m_wasScrollingOnPointerDown = false;
};

// Lets a toggle change the picture or the colour of an image.
class IconToggleHelper final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Image> m_targetGraphic;
    bool m_setSprite = true, m_setColor = false;
    engine::Ref<engine::Sprite> m_texOn, m_texOff;
    engine::Colour m_colorOn = engine::Colour::White(), m_colorOff = engine::Colour::White();

    void SetIconState(bool on);

    static void Describe(engine::Type<IconToggleHelper>&);
};

}  // namespace VYRGames::RuntimeEditor
