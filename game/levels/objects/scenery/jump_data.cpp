#include "game/levels/objects/scenery/jump_data.h"

#include "engine/physics/collider.h"
#include "game/editor/entity_data/material_cache.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/looks/z_fighting.h"

namespace game {

void JumpData::OnAwake() {
    if (IsPlacingProp() && lastEditedJumpData_) CopyProperties(*lastEditedJumpData_);
}

void JumpData::ApplyPropertyChanges() {
    static const Property _MainTex{"_MainTex"}, _DetailTex{"_DetailTex"}, _DetailTex2{"_DetailTex2"};
    if (!CheckArgument(targetRenderer, "m_targetRenderer", this) ||
        !CheckArgument(groundTextures, "m_GroundTextures", this) ||
        !CheckArgument(patternTextures, "m_PatternTextures", this))
        return;
    const TexturePropertyOptions &grounds = *groundTextures, &patterns = *patternTextures;
    grounds.ValidateKey(mainTextureKey, "OutsideTrackB");
    grounds.ValidateKey(trackTextureKey, "none");
    patterns.ValidateKey(jumpTextureKey, "none");

    if (std::exchange(collidersAreOff_, disableColliders) != disableColliders)
        for (Collider* collider : GetAll<Collider>(Where::Below)) collider->SetEnabled(!disableColliders);

    const TexturePropertyOption& ground = grounds[mainTextureKey].data;
    surface_ = ground.surface;
    SurfaceLibrary::ApplyPhysicsMaterial(GetObject(), ground.SurfaceData());
    const Texture* const pattern = patterns[jumpTextureKey].data.LoadTextureOption(*this, "jump");
    const Texture* const track = grounds[trackTextureKey].data.LoadTextureOption(*this, "track");
    MaterialCache::Assign(targetRenderer.Get(), _MainTex, ground.LoadTextureOption(*this, "main"), _DetailTex, pattern,
                          _DetailTex2, track);
    Paint(pattern, track);

    if (ChangeReason() == ApplyChangeReason::Inspector && GetObject().ActiveInHierarchy()) lastEditedJumpData_ = this;
}

void JumpData::Paint(bool hasPattern, bool hasTrack) const {
    const auto block = MaterialPropertyBlockPool::Get(targetRenderer.Get());
    const auto set = [&](std::string_view name, const auto& value) { block->Set(Property(name), value); };
    const auto place = [](Vec2 tiling, Vec2 offset) { return Vec4{tiling.x, tiling.y, offset.x, offset.y}; };
    set("_UseDetailTex", int(hasPattern));
    set("_UseDetailTex2", int(hasTrack));
    set("_Color1", color1);
    set("_Color2", color2);
    set("_LineColor", colorLine);
    set("_DetailTex_ScaleOffset", place(jumpTilingValue, jumpOffsetValue));
    set("_DetailTex2_ScaleOffset", place(trackTilingValue, trackOffsetValue));
    set("_Dirtiness", dirtiness);
    set("_LineDirtiness", lineDirtiness);
    set("_DetailTexChannel", swapJumpTrackTextures ? 1 : 2);
    set("_DetailTex2Channel", swapJumpTrackTextures ? 2 : 1);
    set("_DetailTexRotation", jumpRotationValue);
    set("_DetailTex2Rotation", trackRotationValue);
    set("_UseLine", int(line));
    set("_OnlyUseJumpTexture", int(onlyUseJumpTexture));
    set("_DetailTexInvert", int(jumpTextureHueInvert));
    set("_DetailTexHue", jumpTextureHue);
    ZFightingResolver::ApplyOffset(targetRenderer.Get(), &GetTransform(), &*block);
}

void JumpData::CreateControlsUI(SceneObject& parent) {
    StyleProperty(*this, "Style", "m_styleKey", styleOptions.Get(), parent);
    PresetProperty(*this, "Main Texture", "m_mainTextureKey", groundTextures.Get(), parent);
    ColorProperty(*this, "Color 1", "m_color1", parent);
    ColorProperty(*this, "Color 2", "m_color2", parent);
    RangeProperty(*this, "Dirtiness", "m_dirtiness", 0, 1, parent);
    ToggleProperty(*this, "Line", "m_line", parent);
    ColorProperty(*this, "Line Color", "m_colorLine", parent);
    RangeProperty(*this, "Line Dirtiness", "m_lineDirtiness", 0, 5, parent);
    ToggleProperty(*this, "Disable Colliders", "m_disableColliders", parent);

    PresetProperty(*this, "Jump Texture", "m_jumpTextureKey", patternTextures.Get(), parent);
    ToggleProperty(*this, "Only Use Jump Texture", "m_onlyUseJumpTexture", parent);
    RangeProperty(*this, "Jump Hue", "m_jumpTextureHue", 0, 10, parent);
    ToggleProperty(*this, "Jump Hue Invert", "m_jumpTextureHueInvert", parent);
    ColorProperty(*this, "Jump Tint", "m_color1", parent);
    RangeProperty(*this, "Rotation", "m_jumpRotationValue", 0, 3, parent);
    Vector2RangeProperty(*this, "Tiling X/Y", "m_jumpTilingValue", 0, 10, parent);
    Vector2RangeProperty(*this, "Offset X/Y", "m_jumpOffsetValue", -1, 1, parent);

    PresetProperty(*this, "Track Texture", "m_trackTextureKey", groundTextures.Get(), parent);
    RangeProperty(*this, "Rotation", "m_trackRotationValue", 0, 3, parent);
    Vector2RangeProperty(*this, "Tiling X/Y", "m_trackTilingValue", 0, 10, parent);
    Vector2RangeProperty(*this, "Offset X/Y", "m_trackOffsetValue", -1, 1, parent);
    ToggleProperty(*this, "Swap Jump/Track Textures", "m_swapJumpTrackTextures", parent);
}

void JumpData::Describe(Type<JumpData>& t) {
    const ColorControlOptionsAttribute grey{{0.5f, 0.5f, 0.5f}};
    t.Name("KRB.RuntimeEditor.JumpData").Base<BaseInspectableData>().Base<ISurface>();
    t.With(InspectableGroupingAttribute{"jump_data_properties"});
    t.Field("m_styleKey", &JumpData::styleKey).With(Saveable{"styleKey"});
    t.Field("m_color1", &JumpData::color1).With(Saveable{"color1"}, grey);
    t.Field("m_color2", &JumpData::color2).With(Saveable{"color2"}, grey);
    t.Field("m_colorLine", &JumpData::colorLine).With(Saveable{"linecolor"}, grey);
    t.Field("m_dirtiness", &JumpData::dirtiness).With(Saveable{"dirtiness"});
    t.Field("m_lineDirtiness", &JumpData::lineDirtiness).With(Saveable{"lineDirtiness"});
    t.Field("m_line", &JumpData::line).With(Saveable{"line"});
    t.Field("m_mainTextureKey", &JumpData::mainTextureKey).With(Saveable{"mainTextureKey"});
    t.Field("m_jumpTextureKey", &JumpData::jumpTextureKey).With(Saveable{"textureKey"});
    t.Field("m_trackTextureKey", &JumpData::trackTextureKey).With(Saveable{"trackTextureKey"});
    t.Field("m_jumpTilingValue", &JumpData::jumpTilingValue).With(Saveable{"jumpTiling"});
    t.Field("m_jumpOffsetValue", &JumpData::jumpOffsetValue).With(Saveable{"jumpOffset"});
    t.Field("m_jumpRotationValue", &JumpData::jumpRotationValue).With(Saveable{"jumpRotation"});
    t.Field("m_trackTilingValue", &JumpData::trackTilingValue).With(Saveable{"trackTiling"});
    t.Field("m_trackOffsetValue", &JumpData::trackOffsetValue).With(Saveable{"trackOffset"});
    t.Field("m_trackRotationValue", &JumpData::trackRotationValue).With(Saveable{"trackRotation"});
    t.Field("m_swapJumpTrackTextures", &JumpData::swapJumpTrackTextures).With(Saveable{"swapJumpTrackTextures"});
    t.Field("m_onlyUseJumpTexture", &JumpData::onlyUseJumpTexture).With(Saveable{"onlyUseJumpTexture"});
    t.Field("m_jumpTextureHue", &JumpData::jumpTextureHue).With(Saveable{"jumpTextureHue"});
    t.Field("m_jumpTextureHueInvert", &JumpData::jumpTextureHueInvert).With(Saveable{"jumpTextureHueInvert"});
    t.Field("m_disableColliders", &JumpData::disableColliders).With(Saveable{"disableColliders"});
    t.Field("m_targetRenderer", &JumpData::targetRenderer);
    t.Field("m_StyleOptions", &JumpData::styleOptions);
    t.Field("m_GroundTextures", &JumpData::groundTextures);
    t.Field("m_PatternTextures", &JumpData::patternTextures);
}

}  // namespace game
