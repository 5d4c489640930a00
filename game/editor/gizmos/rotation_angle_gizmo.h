#pragma once

#include "engine/core/colour.h"
#include "game/framework/rendering/shader_values.h"

namespace game {

// Makes a copy of the material of the renderer on this object, which only that renderer uses.
class RendererMaterialSource final : public MaterialSource {
public:
    engine::Material* Material() override;
    void OnDestroy() override;

    static void Describe(engine::Type<RendererMaterialSource>&);

private:
    engine::Ref<engine::Material> own_;
};

// Tells a material which sector of a disc to show. Angles are degrees.
class RotationAngleGizmo final : public engine::Behaviour {
public:
    engine::Ref<MaterialSource> materialSource;

    void SetShowAngles(bool);
    void SetAngle0(float);
    void SetAngle1(float);

    static void Describe(engine::Type<RotationAngleGizmo>&);

private:
    engine::Material& GetMaterial();

    engine::Ref<engine::Material> mat_;
};

}  // namespace game
