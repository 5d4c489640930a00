#include "game/editor/catalog/asset_activation_button.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/scrolling.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

void AssetActivationButton::OnAwake() {
    if (!m_previewImage) return;
    m_previewImage->colour = {};
    m_previewImage->culled.Add(this, &AssetActivationButton::OnCulled);
    ui::canvas::Canvas::beforeRender.Add(this, &AssetActivationButton::LoadPreviewIfDue);
}

void AssetActivationButton::SetData(SpawnableAssetMetadata* data) {
    if (std::exchange(m_data, data) == m_data) return;
    m_needsPreviewRefresh = true;
    if (m_previewImage) m_previewImage->colour = {};
    OnDataChanged();
}

void AssetActivationButton::LoadPreviewIfDue() {
    if (!m_needsPreviewRefresh || m_culled || !ActiveAndEnabled()) return;
    m_needsPreviewRefresh = false;
    m_previewTexHandle = m_data ? m_data->LoadPreviewImage() : ResourceHandle<Texture>();
    m_previewImage->texture = m_previewTexHandle ? m_previewTexHandle.Resource() : m_missingPropIcon.Get();
    m_previewImage->colour = Colour::White();
}

void AssetActivationButton::OnPointerDown(ui::canvas::PointerEvent&) {
    const auto* list = Get<ui::canvas::Scrolling>(Where::Above);
    m_wasScrollingOnPointerDown = list && Length(list->velocity) > ScrollVelocityThreshold;
}

void AssetActivationButton::OnPointerClick(ui::canvas::PointerEvent& event) {
    if (!m_wasScrollingOnPointerDown || event.dragging) HandleClickEvent(event);
}

void AssetActivationButton::Describe(Type<AssetActivationButton>& t) {
    t.Name("VYRGames.RuntimeEditor.AssetActivationButton").Base<Behaviour>();
    t.Field("m_missingPropIcon", &AssetActivationButton::m_missingPropIcon);
    t.Field("m_previewImage", &AssetActivationButton::m_previewImage);
    t.Field("m_onClick", &AssetActivationButton::OnClick);
}

void IconToggleHelper::SetIconState(bool on) {
    if (!m_targetGraphic) return;
    if (m_setSprite) m_targetGraphic->sprite = on ? m_texOn : m_texOff;
    if (m_setColor) m_targetGraphic->colour = on ? m_colorOn : m_colorOff;
}

void IconToggleHelper::Describe(Type<IconToggleHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.IconToggleHelper").Base<Behaviour>();
    t.Field("m_targetGraphic", &IconToggleHelper::m_targetGraphic);
    t.Field("m_setSprite", &IconToggleHelper::m_setSprite);
    t.Field("m_texOn", &IconToggleHelper::m_texOn);
    t.Field("m_texOff", &IconToggleHelper::m_texOff);
    t.Field("m_setColor", &IconToggleHelper::m_setColor);
    t.Field("m_colorOn", &IconToggleHelper::m_colorOn);
    t.Field("m_colorOff", &IconToggleHelper::m_colorOff);
    t.Method("SetIconState", &IconToggleHelper::SetIconState);
}

}  // namespace VYRGames::RuntimeEditor
