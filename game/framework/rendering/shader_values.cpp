#include "game/framework/rendering/shader_values.h"

#include <algorithm>

#include "engine/render/shader.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/rendering/property_blocks.h"

using namespace engine;

namespace game {
namespace {

const Property kWind{"_WindDirection"}, kColour{"_InstanceColor"}, kHeight{"_Instance_LightmapHeight"},
    kPlace{"_Instance_ST"};

void Override(const Component& beside, Property property, ShaderValue value) {
    MaterialPropertyBlockPool::Get(beside.Get<Renderer>())->Set(property, value);
}

}  // namespace

void CustomWindZone::OnUpdate() {
    const Vec3 wind = GetTransform().Forward() * mainWind;
    Shader::Globals().Set(kWind, Vec4{wind.x, wind.y, wind.z, 0});
}
void CustomWindZone::OnDisable() { Shader::Globals().Set(kWind, Vec4{}); }

void PerInstanceColor::OnAwake() { Override(*this, kColour, color); }
void PerInstanceLightmapHeight::OnAwake() { Override(*this, kHeight, lightmapHeight); }
void PerInstanceScaleOffset::OnAwake() { Override(*this, kPlace, scaleOffset); }

void LODGroupLightmapCopy::SetLightmaps() {
    const LodGroup* group = Get<LodGroup>();
    if (!group || group->Levels().empty()) return;
    const auto& finest = group->Levels()[0].renderers;
    for (const LodGroup::Level& level : group->Levels())
        for (std::size_t i = 0; i < std::min(level.renderers.size(), finest.size()); i++)
            if (level.renderers[i] && finest[i]) level.renderers[i]->baked = finest[i]->baked;
}

void CustomWindZone::Describe(Type<CustomWindZone>& t) {
    t.Name("VYRFramework.Rendering.CustomWindZone").Base<Behaviour>();
    t.Field("mainWind", &CustomWindZone::mainWind);
}

void PerInstanceColor::Describe(Type<PerInstanceColor>& t) {
    t.Name("VYRFramework.Rendering.PerInstanceColor").Base<Behaviour>();
    t.Field("color", &PerInstanceColor::color);
}

void PerInstanceLightmapHeight::Describe(Type<PerInstanceLightmapHeight>& t) {
    t.Name("VYRFramework.Rendering.PerInstanceLightmapHeight").Base<Behaviour>();
    t.Field("lightmapHeight", &PerInstanceLightmapHeight::lightmapHeight);
}

void PerInstanceScaleOffset::Describe(Type<PerInstanceScaleOffset>& t) {
    t.Name("VYRFramework.Rendering.PerInstanceScaleOffset").Base<Behaviour>();
    t.Field("scaleOffset", &PerInstanceScaleOffset::scaleOffset);
}

void LODGroupLightmapCopy::Describe(Type<LODGroupLightmapCopy>& t) {
    t.Name("VYRFramework.Rendering.LODGroupLightmapCopy").Base<Behaviour>();
}

void MaterialSource::Describe(Type<MaterialSource>& t) { t.Name("VYRFramework.Rendering.MaterialSource").Base<Behaviour>(); }

}  // namespace game
