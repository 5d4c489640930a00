#include "game/editor/entity_data/look_data.h"

#include "engine/render/texture.h"
#include "engine/ui/canvas/canvas.h"
#include "game/editor/entity_data/material_cache.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/play_mode.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/framework/scene/check_argument.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

static const Property kDisabledColor{"_DisabledColor"}, kMainTex{"_MainTex"}, kMainTexST{"_MainTex_ST"},
    kRotation{"_Rotation"};
static const Property kAlpha{"_Alpha"}, kStochastic{"_Stochastic"};
static const Property kTintColor{"_TintColor"}, kTintColor2{"_TintColor2"}, kSoftEdge{"_SoftEdge"};

// ---- Visibility

void VisibilityData::OnAwake() {
    if (targetRenderer.IsNull()) targetRenderer = Get<Renderer>();
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &VisibilityData::OnPlayStateChanged);
}

void VisibilityData::OnPlayStateChanged(bool) {
    if (!isVisible) Apply(ApplyChangeReason::None);
}

void VisibilityData::ApplyPropertyChanges() {
    if (!CheckArgument(targetRenderer, "m_targetRenderer", this)) return;
    const bool isGhost = !isVisible && showInEditorWhenHidden && IsEditing();
    targetRenderer->SetEnabled(isVisible || isGhost);
    if (isVisible && originalMaterial) targetRenderer->SetSharedMaterial(originalMaterial.Get());
    if (isGhost && disabledMaterial) {
        targetRenderer->SetSharedMaterial(disabledMaterial.Get());
        MaterialPropertyBlockPool::Get(targetRenderer.Get())->Set(kDisabledColor, Colour{0.5f, 0.5f, 1, 0.5f});
    }
    if (subContentGroup_) ToggleSubContent(*subContentGroup_, isVisible);
}

// Objects that are selected together share this group of rows.
void VisibilityData::CreateControlsUI(SceneObject& parent) {
    ToggleProperty(*this, "Visible Renderer", "IsVisible", parent);
    subContentGroup_ = parent.Get<canvas::CanvasGroup>(Where::Below, Inactive::Include);
    if (!subContentGroup_) subContentGroup_ = &SubContent(&parent);
    CreateVisualPropertyControls(subContentGroup_->GetObject());
    ToggleSubContent(*subContentGroup_, isVisible);
}

// ---- Textures

static Ref<TextureData> lastEditedTextureData;  // a new prop from the catalogue starts with this one's layout

void TextureData::OnAwake() {
    VisibilityData::OnAwake();
    if (lastEditedTextureData && IsPlacingProp()) CopyTilingProperties(*lastEditedTextureData);
}

void TextureData::CopyTilingProperties(const TextureData& other) {
    rotationIndex = other.rotationIndex;
    tilingValue = other.tilingValue;
    offsetValue = other.offsetValue;
    stochastic = other.stochastic;
}

void TextureData::Rotate(int quarters) {
    rotationIndex = (rotationIndex + quarters) & 3;
    Apply(ApplyChangeReason::None);
}

float TextureData::EffectiveAlpha() const {
    const TintData* const tint = Get<TintData>();
    return std::max(0.1f, alpha * (tint ? tint->mainTintColor.a : 1));
}

// A hidden object gets its surface as well, since trucks still drive on it.
const TexturePropertyOption* TextureData::ChooseTexture() {
    if (!mainTextures) return nullptr;
    mainTextures->ValidateKey(mainTextureKey);
    const TexturePropertyOption& option = (*mainTextures)[mainTextureKey].data;
    surface_ = option.surface;
    SurfaceLibrary::ApplyPhysicsMaterial(GetObject(), option.SurfaceData());
    return &option;
}

void TextureData::ApplyPropertyChanges() {
    VisibilityData::ApplyPropertyChanges();
    if (ChangeReason() == ApplyChangeReason::Inspector) lastEditedTextureData = this;
    const TexturePropertyOption* const option = ChooseTexture();
    if (!targetRenderer || !isVisible) return;

    const float alpha = EffectiveAlpha();
    if (alpha < 1 && transparentMaterial) targetRenderer->SetSharedMaterial(transparentMaterial.Get());
    if (option) {
        const Texture* const texture = instead_ ? instead_.Get() : option->LoadTextureOption(*this, "maintex");
        MaterialCache::Assign(targetRenderer.Get(), kMainTex, texture ? texture : &Texture::White());
    }
    const auto block = MaterialPropertyBlockPool::Get(targetRenderer.Get());
    block->Set(kMainTexST, Vec4{tilingValue.x, tilingValue.y, offsetValue.x, offsetValue.y});
    block->Set(kRotation, rotationIndex);
    block->Set(kAlpha, alpha);
    block->Set(kStochastic, stochastic ? 1.f : 0.f);
}

void TextureData::ShowInstead(Texture* texture) {
    instead_ = texture;
    Apply(ApplyChangeReason::None);
}

void TextureData::CreateVisualPropertyControls(SceneObject& parent) {
    PresetProperty(*this, "Main Texture", "m_mainTextureKey", mainTextures.Get(), parent);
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
    SetOnAll(mainTargetRenderers, kTintColor, mainTintColor);
    SetOnAll(secondaryTargetRenderers, kTintColor, secondaryTintColor);
    SetOnAll(tertiaryTargetRenderers, kTintColor, tertiaryTintColor);
    if (hasTintMask) {
        SetOnAll(mainTargetRenderers, kTintColor2, secondaryTintColor);
        SetOnAll(mainTargetRenderers, kSoftEdge, softEdge ? 1.f : 0.f);
    }
    if (TextureData* texture = TransparentTexture(); texture && mainTintColor.a != lastAppliedTintAlpha_) {
        lastAppliedTintAlpha_ = mainTintColor.a;
        texture->Apply(ApplyChangeReason::None);
    }
}

void TintData::CreateControlsUI(SceneObject& parent) {
    if (!mainTargetRenderers.empty())
        ColorProperty(*this, "Tint 1", "m_mainTintColor", parent, {.allowTransparency = TransparentTexture() != nullptr});
    if (hasTintMask || !secondaryTargetRenderers.empty()) ColorProperty(*this, "Tint 2", "m_secondaryTintColor", parent);
    if (hasTintMask) ToggleProperty(*this, "Soft Edge", "m_softEdge", parent);
    if (!tertiaryTargetRenderers.empty()) ColorProperty(*this, "Tint 3", "m_tertiaryTintColor", parent);
}

// ---- Names

void VisibilityData::Describe(Type<VisibilityData>& t) {
    t.Name("VisibilityData").Base<BaseInspectableData>().With(InspectorOrderAttribute{-11});
    t.Field("IsVisible", &VisibilityData::isVisible).With(Saveable{"visible"});
    t.Field("m_showInEditorWhenHidden", &VisibilityData::showInEditorWhenHidden).With(Saveable{"editorShowWhenHidden"});
    t.Field("m_targetRenderer", &VisibilityData::targetRenderer);
    t.Field("m_disabledMaterial", &VisibilityData::disabledMaterial);
    t.Field("m_originalMaterial", &VisibilityData::originalMaterial);
}

void TextureData::Describe(Type<TextureData>& t) {
    t.Name("TextureData").Base<VisibilityData>().Base<ISurface>().With(InspectorOrderAttribute{-10});
    t.Field("m_mainTextureKey", &TextureData::mainTextureKey).With(Saveable{"mainTextureKey"});
    t.Field("m_rotationIndex", &TextureData::rotationIndex).With(Saveable{"rotation"});
    t.Field("m_tilingValue", &TextureData::tilingValue).With(Saveable{"tiling"});
    t.Field("m_offsetValue", &TextureData::offsetValue).With(Saveable{"offset"});
    t.Field("m_alpha", &TextureData::alpha).With(Saveable{"alpha"});
    t.Field("m_stochastic", &TextureData::stochastic).With(Saveable{"stochastic"});
    t.Field("m_mainTextures", &TextureData::mainTextures);
    t.Field("m_transparentMaterial", &TextureData::transparentMaterial);
}

void TintData::Describe(Type<TintData>& t) {
    t.Name("TintData").Base<BaseInspectableData>().With(InspectorOrderAttribute{-10});
    t.Field("m_mainTintColor", &TintData::mainTintColor).With(Saveable{"mainTintColor"});
    t.Field("m_secondaryTintColor", &TintData::secondaryTintColor).With(Saveable{"secondaryTintColor"});
    t.Field("m_tertiaryTintColor", &TintData::tertiaryTintColor).With(Saveable{"tertiaryTintColor"});
    t.Field("m_softEdge", &TintData::softEdge).With(Saveable{"softEdge"});
    t.Field("mainTargetRenderers", &TintData::mainTargetRenderers);
    t.Field("secondaryTargetRenderers", &TintData::secondaryTargetRenderers);
    t.Field("tertiaryTargetRenderers", &TintData::tertiaryTargetRenderers);
    t.Field("m_hasTintMask", &TintData::hasTintMask);
}

}  // namespace game
