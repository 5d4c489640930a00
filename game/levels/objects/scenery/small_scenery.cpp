#include "game/levels/objects/scenery/small_scenery.h"

#include "engine/core/random.h"
#include "engine/render/texture.h"
#include "game/levels/objects/data_component.h"

namespace game {

// ---- Flags

void FlagData::ApplyPropertyChanges() {
    static const Property _MainTex{"_MainTex"}, _Rotation{"_Rotation"}, _TintColor{"_TintColor"};
    if (!CheckArgument(bannerRenderer, "m_bannerRenderer", this) || !CheckArgument(poleRenderer, "m_poleRenderer", this))
        return;
    bannerTextures->ValidateKey(bannerKey, "none");
    const Texture* const picture = (*bannerTextures)[bannerKey].data.LoadTextureOption(*this, "banner");
    const auto cloth = MaterialPropertyBlockPool::Get(bannerRenderer.Get());
    MaterialPropertyBlockPool::SetTextureOrDefault(*cloth, _MainTex, picture, &Texture::White());
    cloth->Set(_Rotation, bannerRotation);
    cloth->Set(_TintColor, flagColor);
    MaterialPropertyBlockPool::Get(poleRenderer.Get())->Set(_TintColor, poleColor);
}

void FlagData::CreateControlsUI(SceneObject& parent) {
    PresetProperty(*this, "Banner Texture", "m_bannerKey", bannerTextures.Get(), parent);
    RangeProperty(*this, "Rotation", "m_bannerRotation", 0, 1, parent);
    ColorProperty(*this, "Pole Color", "m_PoleColor", parent, {.defaultColor = {0.5f, 0.5f, 0.5f}});
    ColorProperty(*this, "Flag Color", "m_FlagColor", parent);
}

void FlagData::Describe(Type<FlagData>& t) {
    t.Name("KRB.RuntimeEditor.FlagData").Base<BaseInspectableData>().With(InspectableGroupingAttribute{"flag"});
    t.Field("m_bannerKey", &FlagData::bannerKey).With(Saveable{"m_bannerKey"});
    t.Field("m_bannerRotation", &FlagData::bannerRotation).With(Saveable{"m_bannerRotation"});
    t.Field("m_FlagColor", &FlagData::flagColor).With(Saveable{"m_FlagColor"});
    t.Field("m_PoleColor", &FlagData::poleColor).With(Saveable{"m_PoleColor"});
    t.Field("m_bannerRenderer", &FlagData::bannerRenderer);
    t.Field("m_poleRenderer", &FlagData::poleRenderer);
    t.Field("m_BannerTextures", &FlagData::bannerTextures);
}

// ---- Trees

void TreeData::RandomizeEntityParameters(int seed) {
    Random random(seed);
    const auto draw = [&](Vec2 limits) { return Lerp(limits.x, limits.y, float(random.Share())); };
    Transform& tree = GetTransform();
    const Vec3 scale = tree.LocalScale();
    tree.SetLocalScale({scale.x, draw(randomizationParams.scaleLimits), scale.z});
    tree.SetLocalRotation(tree.LocalRotation() * Quat::AngleAxis(draw({0, 360}), Vec3::Up()));
    const float hue = draw({0, 1}), saturation = draw(randomizationParams.saturationLimits);
    color1 = Colour::FromHsv(hue, saturation, draw(randomizationParams.brightnessLimits));
    ApplyPropertyChanges();
}

void TreeData::ApplyPropertyChanges() {
    static const Property _Color{"_Color"};
    if (CheckArgument(leafRenderer, "m_leafRenderer", this))
        MaterialPropertyBlockPool::Get(leafRenderer.Get())->Set(_Color, color1);
}

void TreeData::CreateControlsUI(SceneObject& parent) { ColorProperty(*this, "Leaf Color", "m_color1", parent); }

void TreeData::RandomizationParameters::Describe(Type<RandomizationParameters>& t) {
    t.Name("KRB.RuntimeEditor.TreeData+RandomizationParameters");
    t.Field("scaleLimits", &RandomizationParameters::scaleLimits);
    t.Field("saturationLimits", &RandomizationParameters::saturationLimits);
    t.Field("brightnessLimits", &RandomizationParameters::brightnessLimits);
}

void TreeData::Describe(Type<TreeData>& t) {
    t.Name("KRB.RuntimeEditor.TreeData")
        .Base<BaseInspectableData>()
        .With(InspectableGroupingAttribute{"tree_data_properties"});
    t.Field("m_color1", &TreeData::color1).With(Saveable{"color1"});
    t.Field("m_leafRenderer", &TreeData::leafRenderer);
    t.Field("m_randomizationParams", &TreeData::randomizationParams);
}

// ---- Roads

void ModularRoadData::ApplyPropertyChanges() {
    lights->SetActive(withLights);
    lines->SetActive(withLines);
}

void ModularRoadData::CreateControlsUI(SceneObject& parent) {
    ToggleProperty(*this, "Lights", "m_lights", parent);
    ToggleProperty(*this, "Lines", "m_lines", parent);
}

void ModularRoadData::Describe(Type<ModularRoadData>& t) {
    t.Name("KRB.RuntimeEditor.ModularRoadData")
        .Base<BaseInspectableData>()
        .With(InspectableGroupingAttribute{"modular_road"});
    t.Field("m_lights", &ModularRoadData::withLights).With(Saveable{"lights"});
    t.Field("m_lines", &ModularRoadData::withLines).With(Saveable{"lines"});
    t.Field("lights", &ModularRoadData::lights);
    t.Field("lines", &ModularRoadData::lines);
}

}  // namespace game
