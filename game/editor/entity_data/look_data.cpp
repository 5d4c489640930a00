#include "game/editor/entity_data/look_data.h"

#include "engine/render/texture.h"
#include "engine/ui/canvas/canvas.h"
#include "game/editor/entity_data/material_cache.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/play_mode.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/framework/scene/check_argument.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

using namespace game;
using namespace InspectorControlFactory;

static const Property kDisabledColor{"_DisabledColor"}, kMainTex{"_MainTex"}, kMainTexST{"_MainTex_ST"},
    kRotation{"_Rotation"};
static const Property kAlpha{"_Alpha"}, kStochastic{"_Stochastic"};
static const Property kTintColor{"_TintColor"}, kTintColor2{"_TintColor2"}, kSoftEdge{"_SoftEdge"};

// ---- Visibility

void VisibilityData::OnAwake() {
    if (m_targetRenderer.IsNull()) m_targetRenderer = Get<Renderer>();
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &VisibilityData::OnPlayStateChanged);
}

void VisibilityData::OnPlayStateChanged(bool) {
    if (!IsVisible) Apply(ApplyChangeReason::None);
}

void VisibilityData::ApplyPropertyChanges() {
    if (!CheckArgument(m_targetRenderer, "m_targetRenderer", this)) return;
    const bool isGhost = !IsVisible && m_showInEditorWhenHidden && IsEditing();
    m_targetRenderer->SetEnabled(IsVisible || isGhost);
    if (IsVisible && m_originalMaterial) m_targetRenderer->SetSharedMaterial(m_originalMaterial.Get());
    if (isGhost && m_disabledMaterial) {
        m_targetRenderer->SetSharedMaterial(m_disabledMaterial.Get());
        MaterialPropertyBlockPool::Get(m_targetRenderer.Get())->Set(kDisabledColor, Colour{0.5f, 0.5f, 1, 0.5f});
    }
    if (SubContentGroup) ToggleSubContent(*SubContentGroup, IsVisible);
}

// Objects that are selected together share the group, and so the rows in it.
void VisibilityData::CreateControlsUI(SceneObject& parent) {
    ToggleProperty(*this, "Visible Renderer", "IsVisible", parent);
    SubContentGroup = parent.Get<canvas::CanvasGroup>(Where::Below, Inactive::Include);
    if (!SubContentGroup) SubContentGroup = &SubContent(&parent);
    CreateVisualPropertyControls(SubContentGroup->GetObject());
    ToggleSubContent(*SubContentGroup, IsVisible);
}

// ---- Textures

static Ref<TextureData> lastEditedTextureData;  // a prop out of the catalogue begins with its layout

void TextureData::OnAwake() {
    VisibilityData::OnAwake();
    if (lastEditedTextureData && IsPlacingProp()) CopyTilingProperties(*lastEditedTextureData);
}

void TextureData::CopyTilingProperties(const TextureData& other) {
    m_rotationIndex = other.m_rotationIndex;
    m_tilingValue = other.m_tilingValue;
    m_offsetValue = other.m_offsetValue;
    m_stochastic = other.m_stochastic;
}

void TextureData::Rotate(int quarters) {
    m_rotationIndex = (m_rotationIndex + quarters) & 3;
    Apply(ApplyChangeReason::None);
}

float TextureData::EffectiveAlpha() const {
    const TintData* const tint = Get<TintData>();
    return std::max(0.1f, m_alpha * (tint ? tint->m_mainTintColor.a : 1));
}

// What is hidden is still driven on.
const TexturePropertyOption* TextureData::ChooseTexture() {
    if (!m_mainTextures) return nullptr;
    m_mainTextures->ValidateKey(m_mainTextureKey);
    const TexturePropertyOption& option = (*m_mainTextures)[m_mainTextureKey].Data;
    surface_ = option.Surface;
    SurfaceLibrary::ApplyPhysicsMaterial(GetObject(), option.SurfaceData());
    return &option;
}

void TextureData::ApplyPropertyChanges() {
    VisibilityData::ApplyPropertyChanges();
    if (ChangeReason() == ApplyChangeReason::Inspector) lastEditedTextureData = this;
    const TexturePropertyOption* const option = ChooseTexture();
    if (!m_targetRenderer || !IsVisible) return;

    const float alpha = EffectiveAlpha();
    if (alpha < 1 && m_transparentMaterial) m_targetRenderer->SetSharedMaterial(m_transparentMaterial.Get());
    if (option) {
        const Texture* const texture = option->LoadTextureOption(*this, "maintex");
        MaterialCache::Assign(m_targetRenderer.Get(), kMainTex, texture ? texture : &Texture::White());
    }
    const auto block = MaterialPropertyBlockPool::Get(m_targetRenderer.Get());
    block->Set(kMainTexST, Vec4{m_tilingValue.x, m_tilingValue.y, m_offsetValue.x, m_offsetValue.y});
    block->Set(kRotation, m_rotationIndex);
    block->Set(kAlpha, alpha);
    block->Set(kStochastic, m_stochastic ? 1.f : 0.f);
}

void TextureData::CreateVisualPropertyControls(SceneObject& parent) {
    PresetProperty(*this, "Main Texture", "m_mainTextureKey", m_mainTextures.Get(), parent);
    RangeProperty(*this, "Rotation", "m_rotationIndex", 0, 3, parent);
    Vector2RangeProperty(*this, "Tiling X/Y", "m_tilingValue", 0.1f, 10, parent);
    Vector2RangeProperty(*this, "Offset X/Y", "m_offsetValue", -5, 5, parent);
    ToggleProperty(*this, "De-Tile Texture", "m_stochastic", parent);
    RangeProperty(*this, "Opacity", "m_alpha", 0.1f, 1, parent);
}

// ---- Tints

static void SetOnAll(const TintData::Renderers& renderers, Property property, ShaderValue value) {
    for (const Ref<Renderer>& renderer : renderers)
        if (renderer) MaterialPropertyBlockPool::Get(renderer.Get())->Set(property, value);
}

TextureData* TintData::TransparentTexture() const {
    TextureData* const texture = Get<TextureData>();
    return texture && texture->SupportsTransparency() ? texture : nullptr;
}

void TintData::ApplyPropertyChanges() {
    if (!CheckArgument(mainTargetRenderers.empty() ? nullptr : mainTargetRenderers.front(), "mainTargetRenderers", this))
        return;
    SetOnAll(mainTargetRenderers, kTintColor, m_mainTintColor);
    SetOnAll(secondaryTargetRenderers, kTintColor, m_secondaryTintColor);
    SetOnAll(tertiaryTargetRenderers, kTintColor, m_tertiaryTintColor);
    if (m_hasTintMask) {
        SetOnAll(mainTargetRenderers, kTintColor2, m_secondaryTintColor);
        SetOnAll(mainTargetRenderers, kSoftEdge, m_softEdge ? 1.f : 0.f);
    }
    if (TextureData* texture = TransparentTexture(); texture && m_mainTintColor.a != m_lastAppliedTintAlpha) {
        m_lastAppliedTintAlpha = m_mainTintColor.a;
        texture->Apply(ApplyChangeReason::None);
    }
}

void TintData::CreateControlsUI(SceneObject& parent) {
    if (!mainTargetRenderers.empty())
        ColorProperty(*this, "Tint 1", "m_mainTintColor", parent, {.allowTransparency = TransparentTexture() != nullptr});
    if (m_hasTintMask || !secondaryTargetRenderers.empty()) ColorProperty(*this, "Tint 2", "m_secondaryTintColor", parent);
    if (m_hasTintMask) ToggleProperty(*this, "Soft Edge", "m_softEdge", parent);
    if (!tertiaryTargetRenderers.empty()) ColorProperty(*this, "Tint 3", "m_tertiaryTintColor", parent);
}

// ---- Names

void VisibilityData::Describe(Type<VisibilityData>& t) {
    t.Name("VisibilityData").Base<BaseInspectableData>().With(InspectorOrderAttribute{-11});
    t.Field("IsVisible", &VisibilityData::IsVisible).With(Saveable{"visible"});
    t.Field("m_showInEditorWhenHidden", &VisibilityData::m_showInEditorWhenHidden).With(Saveable{"editorShowWhenHidden"});
    t.Field("m_targetRenderer", &VisibilityData::m_targetRenderer);
    t.Field("m_disabledMaterial", &VisibilityData::m_disabledMaterial);
    t.Field("m_originalMaterial", &VisibilityData::m_originalMaterial);
}

void TextureData::Describe(Type<TextureData>& t) {
    t.Name("TextureData").Base<VisibilityData>().Base<ISurface>().With(InspectorOrderAttribute{-10});
    t.Field("m_mainTextureKey", &TextureData::m_mainTextureKey).With(Saveable{"mainTextureKey"});
    t.Field("m_rotationIndex", &TextureData::m_rotationIndex).With(Saveable{"rotation"});
    t.Field("m_tilingValue", &TextureData::m_tilingValue).With(Saveable{"tiling"});
    t.Field("m_offsetValue", &TextureData::m_offsetValue).With(Saveable{"offset"});
    t.Field("m_alpha", &TextureData::m_alpha).With(Saveable{"alpha"});
    t.Field("m_stochastic", &TextureData::m_stochastic).With(Saveable{"stochastic"});
    t.Field("m_mainTextures", &TextureData::m_mainTextures);
    t.Field("m_transparentMaterial", &TextureData::m_transparentMaterial);
}

void TintData::Describe(Type<TintData>& t) {
    t.Name("TintData").Base<BaseInspectableData>().With(InspectorOrderAttribute{-10});
    t.Field("m_mainTintColor", &TintData::m_mainTintColor).With(Saveable{"mainTintColor"});
    t.Field("m_secondaryTintColor", &TintData::m_secondaryTintColor).With(Saveable{"secondaryTintColor"});
    t.Field("m_tertiaryTintColor", &TintData::m_tertiaryTintColor).With(Saveable{"tertiaryTintColor"});
    t.Field("m_softEdge", &TintData::m_softEdge).With(Saveable{"softEdge"});
    t.Field("mainTargetRenderers", &TintData::mainTargetRenderers);
    t.Field("secondaryTargetRenderers", &TintData::secondaryTargetRenderers);
    t.Field("tertiaryTargetRenderers", &TintData::tertiaryTargetRenderers);
    t.Field("m_hasTintMask", &TintData::m_hasTintMask);
}

}  // namespace VYRGames::RuntimeEditor
