#pragma once

#include <cstdint>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/transform.h"

namespace engine {
class Camera;
class Material;
class Projector;
class RenderTexture;
enum class Smooth;
}  // namespace engine

namespace game {

enum class ProjectedShadowMode { Simple = 1, Hard = 2, Aliased = 4, Soft = 8 };
void Describe(engine::Type<ProjectedShadowMode>&);

// The shadow of one truck, for machines on which moving things get no shadow from the sun: a camera looks along the light at
// the truck, and a projector throws the shape that it sees onto the ground. Both follow the truck. While the sun's own
// shadows are on, this rests.
class ProjectedShadow final : public engine::Behaviour {
public:
    // Settings of a shadow. Masks hold one bit for each layer.
    struct Settings {
        int resolution = 2048;                     // pixels a side
        float distance = 50;                       // half the side of the square on the ground, metres
        uint32_t ignoreMask = 0, cullingMask = 0;  // layers that get no shadow; layers that cast it
        ProjectedShadowMode mode = ProjectedShadowMode::Simple;

        bool operator==(const Settings&) const;  // distances count as equal within a millionth
    };

    static ProjectedShadow& Create(engine::Transform* target, engine::Transform* light, const Settings&,
                                   bool keepAcrossSceneLoads, bool destroyExisting = true);
    // Takes over the existing shadow if it was made with the same settings.
    static ProjectedShadow& CreateOrRetarget(engine::Transform* target, engine::Transform* light, const Settings&,
                                             bool keepAcrossSceneLoads);
    static void RemoveAll();
    static bool LiesUnder(const engine::Transform& target);

    Settings settings;  // call ApplyChanges after changing them
    void ApplyChanges();

    void SetTarget(engine::Transform*);
    engine::Transform* Target() const { return targetTransform_.Get(); }
    void SetLightTransform(engine::Transform*);  // nullptr: the light stays the same

    void OnAwake() override;
    void OnStart() override;
    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<ProjectedShadow>&);

private:
    void Align();
    bool IsDue();
    void RebuildShadowTexture();
    void RebuildShaders();
    engine::Smooth GetFilterMode() const;

    engine::Ref<engine::Transform> targetTransform_, lightTransform_;
    engine::Vec3 lightOffset_;  // position relative to the target
    engine::Quat drawnTurn_;    // how the target was turned in the present picture
    double drawnAt_ = -1;       // when that picture was made, in game time
    engine::Ref<engine::Camera> projectorCamera_;
    engine::Ref<engine::Projector> projector_;
    engine::Ref<engine::RenderTexture> shadowTexture_;
    engine::Ref<engine::Material> projectorMaterial_;
};

}  // namespace game
