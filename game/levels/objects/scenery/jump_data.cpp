#include "game/levels/objects/scenery/jump_data.h"

#include "engine/physics/collider.h"
#include "game/editor/entity_data/material_cache.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/looks/z_fighting.h"

namespace KRB::RuntimeEditor {

void JumpData::OnAwake() {
    if (IsPlacingProp() && m_lastEditedJumpData) CopyProperties(*m_lastEditedJumpData);
}

void JumpData::ApplyPropertyChanges() {
    static const Property _MainTex{"_MainTex"}, _DetailTex{"_DetailTex"}, _DetailTex2{"_DetailTex2"};
    if (!CheckArgument(m_targetRenderer, "m_targetRenderer", this) ||
        !CheckArgument(m_GroundTextures, "m_GroundTextures", this) ||
        !CheckArgument(m_PatternTextures, "m_PatternTextures", this))
        return;
    const TexturePropertyOptions &grounds = *m_GroundTextures, &patterns = *m_PatternTextures;
    grounds.ValidateKey(m_mainTextureKey, "OutsideTrackB");
    grounds.ValidateKey(m_trackTextureKey, "none");
    patterns.ValidateKey(m_jumpTextureKey, "none");

    if (std::exchange(m_collidersAreOff, m_disableColliders) != m_disableColliders)
        for (Collider* collider : GetAll<Collider>(Where::Below)) collider->SetEnabled(!m_disableColliders);

    const TexturePropertyOption& ground = grounds[m_mainTextureKey].Data;
    m_surface = ground.Surface;
    SurfaceLibrary::ApplyPhysicsMaterial(GetObject(), ground.SurfaceData());
    const Texture* const pattern = patterns[m_jumpTextureKey].Data.LoadTextureOption(*this, "jump");
    const Texture* const track = grounds[m_trackTextureKey].Data.LoadTextureOption(*this, "track");
    MaterialCache::Assign(m_targetRenderer.Get(), _MainTex, ground.LoadTextureOption(*this, "main"), _DetailTex, pattern,
                          _DetailTex2, track);
    Paint(pattern, track);

    if (ChangeReason() == ApplyChangeReason::Inspector && GetObject().ActiveInHierarchy()) m_lastEditedJumpData = this;
}

void JumpData::Paint(bool hasPattern, bool hasTrack) const {
    const auto block = MaterialPropertyBlockPool::Get(m_targetRenderer.Get());
    const auto set = [&](std::string_view name, const auto& value) { block->Set(Property(name), value); };
    const auto place = [](Vec2 tiling, Vec2 offset) { return Vec4{tiling.x, tiling.y, offset.x, offset.y}; };
    set("_UseDetailTex", int(hasPattern));
    set("_UseDetailTex2", int(hasTrack));
    set("_Color1", m_color1);
    set("_Color2", m_color2);
    set("_LineColor", m_colorLine);
    set("_DetailTex_ScaleOffset", place(m_jumpTilingValue, m_jumpOffsetValue));
    set("_DetailTex2_ScaleOffset", place(m_trackTilingValue, m_trackOffsetValue));
    set("_Dirtiness", m_dirtiness);
    set("_LineDirtiness", m_lineDirtiness);
    set("_DetailTexChannel", m_swapJumpTrackTextures ? 1 : 2);
    set("_DetailTex2Channel", m_swapJumpTrackTextures ? 2 : 1);
    set("_DetailTexRotation", m_jumpRotationValue);
    set("_DetailTex2Rotation", m_trackRotationValue);
    set("_UseLine", int(m_line));
    set("_OnlyUseJumpTexture", int(m_onlyUseJumpTexture));
    set("_DetailTexInvert", int(m_jumpTextureHueInvert));
    set("_DetailTexHue", m_jumpTextureHue);
    ZFightingResolver::ApplyOffset(m_targetRenderer.Get(), &GetTransform(), &*block);
}

void JumpData::CreateControlsUI(SceneObject& parent) {
    StyleProperty(*this, "Style", "m_styleKey", m_StyleOptions.Get(), parent);
    PresetProperty(*this, "Main Texture", "m_mainTextureKey", m_GroundTextures.Get(), parent);
    ColorProperty(*this, "Color 1", "m_color1", parent);
    ColorProperty(*this, "Color 2", "m_color2", parent);
    RangeProperty(*this, "Dirtiness", "m_dirtiness", 0, 1, parent);
    ToggleProperty(*this, "Line", "m_line", parent);
    ColorProperty(*this, "Line Color", "m_colorLine", parent);
    RangeProperty(*this, "Line Dirtiness", "m_lineDirtiness", 0, 5, parent);
    ToggleProperty(*this, "Disable Colliders", "m_disableColliders", parent);

    PresetProperty(*this, "Jump Texture", "m_jumpTextureKey", m_PatternTextures.Get(), parent);
    ToggleProperty(*this, "Only Use Jump Texture", "m_onlyUseJumpTexture", parent);
    RangeProperty(*this, "Jump Hue", "m_jumpTextureHue", 0, 10, parent);
    ToggleProperty(*this, "Jump Hue Invert", "m_jumpTextureHueInvert", parent);
    ColorProperty(*this, "Jump Tint", "m_color1", parent);
    RangeProperty(*this, "Rotation", "m_jumpRotationValue", 0, 3, parent);
    Vector2RangeProperty(*this, "Tiling X/Y", "m_jumpTilingValue", 0, 10, parent);
    Vector2RangeProperty(*this, "Offset X/Y", "m_jumpOffsetValue", -1, 1, parent);

    PresetProperty(*this, "Track Texture", "m_trackTextureKey", m_GroundTextures.Get(), parent);
    RangeProperty(*this, "Rotation", "m_trackRotationValue", 0, 3, parent);
    Vector2RangeProperty(*this, "Tiling X/Y", "m_trackTilingValue", 0, 10, parent);
    Vector2RangeProperty(*this, "Offset X/Y", "m_trackOffsetValue", -1, 1, parent);
    ToggleProperty(*this, "Swap Jump/Track Textures", "m_swapJumpTrackTextures", parent);
}

void JumpData::Describe(Type<JumpData>& t) {
    const ColorControlOptionsAttribute grey{{0.5f, 0.5f, 0.5f}};
    t.Name("KRB.RuntimeEditor.JumpData").Base<BaseInspectableData>().Base<ISurface>();
    t.With(InspectableGroupingAttribute{"jump_data_properties"});
    t.Field("m_styleKey", &JumpData::m_styleKey).With(Saveable{"styleKey"});
    t.Field("m_color1", &JumpData::m_color1).With(Saveable{"color1"}, grey);
    t.Field("m_color2", &JumpData::m_color2).With(Saveable{"color2"}, grey);
    t.Field("m_colorLine", &JumpData::m_colorLine).With(Saveable{"linecolor"}, grey);
    t.Field("m_dirtiness", &JumpData::m_dirtiness).With(Saveable{"dirtiness"});
    t.Field("m_lineDirtiness", &JumpData::m_lineDirtiness).With(Saveable{"lineDirtiness"});
    t.Field("m_line", &JumpData::m_line).With(Saveable{"line"});
    t.Field("m_mainTextureKey", &JumpData::m_mainTextureKey).With(Saveable{"mainTextureKey"});
    t.Field("m_jumpTextureKey", &JumpData::m_jumpTextureKey).With(Saveable{"textureKey"});
    t.Field("m_trackTextureKey", &JumpData::m_trackTextureKey).With(Saveable{"trackTextureKey"});
    t.Field("m_jumpTilingValue", &JumpData::m_jumpTilingValue).With(Saveable{"jumpTiling"});
    t.Field("m_jumpOffsetValue", &JumpData::m_jumpOffsetValue).With(Saveable{"jumpOffset"});
    t.Field("m_jumpRotationValue", &JumpData::m_jumpRotationValue).With(Saveable{"jumpRotation"});
    t.Field("m_trackTilingValue", &JumpData::m_trackTilingValue).With(Saveable{"trackTiling"});
    t.Field("m_trackOffsetValue", &JumpData::m_trackOffsetValue).With(Saveable{"trackOffset"});
    t.Field("m_trackRotationValue", &JumpData::m_trackRotationValue).With(Saveable{"trackRotation"});
    t.Field("m_swapJumpTrackTextures", &JumpData::m_swapJumpTrackTextures).With(Saveable{"swapJumpTrackTextures"});
    t.Field("m_onlyUseJumpTexture", &JumpData::m_onlyUseJumpTexture).With(Saveable{"onlyUseJumpTexture"});
    t.Field("m_jumpTextureHue", &JumpData::m_jumpTextureHue).With(Saveable{"jumpTextureHue"});
    t.Field("m_jumpTextureHueInvert", &JumpData::m_jumpTextureHueInvert).With(Saveable{"jumpTextureHueInvert"});
    t.Field("m_disableColliders", &JumpData::m_disableColliders).With(Saveable{"disableColliders"});
    t.Field("m_targetRenderer", &JumpData::m_targetRenderer);
    t.Field("m_StyleOptions", &JumpData::m_StyleOptions);
    t.Field("m_GroundTextures", &JumpData::m_GroundTextures);
    t.Field("m_PatternTextures", &JumpData::m_PatternTextures);
}

}  // namespace KRB::RuntimeEditor
