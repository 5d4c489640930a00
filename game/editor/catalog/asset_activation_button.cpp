#include "game/editor/catalog/asset_activation_button.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/scrolling.h"

using namespace engine;

namespace game {

void AssetActivationButton::OnAwake() {
    if (!previewImage) return;
    previewImage->colour = {};
    previewImage->culled.Add(this, &AssetActivationButton::OnCulled);
    ui::canvas::Canvas::beforeRender.Add(this, &AssetActivationButton::LoadPreviewIfDue);
}

void AssetActivationButton::SetData(SpawnableAssetMetadata* data) {
    if (std::exchange(data_, data) == data_) return;
    needsPreviewRefresh_ = true;
    if (previewImage) previewImage->colour = {};
    OnDataChanged();
}

void AssetActivationButton::LoadPreviewIfDue() {
    if (!needsPreviewRefresh_ || culled_ || !ActiveAndEnabled()) return;
    needsPreviewRefresh_ = false;
    previewTexHandle_ = data_ ? data_->LoadPreviewImage() : ResourceHandle<Texture>();
    previewImage->texture = previewTexHandle_ ? previewTexHandle_.Resource() : missingPropIcon.Get();
    previewImage->colour = Colour::White();
}

void AssetActivationButton::OnPointerDown(ui::canvas::PointerEvent&) {
    const auto* list = Get<ui::canvas::Scrolling>(Where::Above);
    wasScrollingOnPointerDown_ = list && Length(list->velocity) > ScrollVelocityThreshold;
}

void AssetActivationButton::OnPointerClick(ui::canvas::PointerEvent& event) {
    if (!wasScrollingOnPointerDown_ || event.dragging) HandleClickEvent(event);
}

void AssetActivationButton::Describe(Type<AssetActivationButton>& t) {
    t.Name("VYRGames.RuntimeEditor.AssetActivationButton").Base<Behaviour>();
    t.Field("m_missingPropIcon", &AssetActivationButton::missingPropIcon);
    t.Field("m_previewImage", &AssetActivationButton::previewImage);
    t.Field("m_onClick", &AssetActivationButton::onClick);
}

void IconToggleHelper::SetIconState(bool on) {
    if (!targetGraphic) return;
    if (setSprite) targetGraphic->sprite = on ? texOn : texOff;
    if (setColor) targetGraphic->colour = on ? colorOn : colorOff;
}

void IconToggleHelper::Describe(Type<IconToggleHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.IconToggleHelper").Base<Behaviour>();
    t.Field("m_targetGraphic", &IconToggleHelper::targetGraphic);
    t.Field("m_setSprite", &IconToggleHelper::setSprite);
    t.Field("m_texOn", &IconToggleHelper::texOn);
    t.Field("m_texOff", &IconToggleHelper::texOff);
    t.Field("m_setColor", &IconToggleHelper::setColor);
    t.Field("m_colorOn", &IconToggleHelper::colorOn);
    t.Field("m_colorOff", &IconToggleHelper::colorOff);
    t.Method("SetIconState", &IconToggleHelper::SetIconState);
}

}  // namespace game
