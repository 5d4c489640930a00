#pragma once

#include <optional>
#include <tuple>

#include "engine/render/particles.h"
#include "game/levels/objects/moving/previewed_data.h"

namespace game {

// An effect that plays all the time, with the values of its template scaled. During play it saves work: it thins out with
// the camera's distance from its guide box, and a wide one is born only in a square that goes with the camera.
class ParticleSystemData final : public PreviewedData {
public:
    using Vec3 = engine::Vec3;
    using System = engine::Ref<engine::ParticleSystem>;

    float intensity = 1, sizeMultiplier = 1, speedMultiplier = 1;
    // White and this grey keep the colours of the template
    engine::Colour color1 = engine::Colour::White(), color2{0.5f, 0.5f, 0.5f};

    System mainParticleSystem;
    std::vector<System> otherParticleSystems;
    bool distanceLodEnabled = true, cameraFootprintEnabled = false;
    float lodFullQualityDistance = 60, lodCullDistance = 180, cameraFootprintSize = 80;  // metres

    // A system as its template had it. The list is a template field: a copy must not scale what is scaled already.
    struct Authored {
        System system;
        engine::Amount rate, ratePerMetre, size;
        float speed = 1;
        engine::Tint colour;
        Vec3 place, scale;
        float footprintRate = 1;
        static void Describe(engine::Type<Authored>&);
    };

    std::string DataGuid() const override { return "particle_system"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<ParticleSystemData>&);

private:
    void OnPreviewChanged(bool running) override;
    void StepPreview() override;

    void Capture();
    void TakeShare();
    void SetEmission(float factor);
    void Restart(bool prewarm);

    engine::Camera* FindWorldCamera() const;
    engine::Bounds GuideBox() const;
    void UpdateDistance();
    void SetCulled(bool);
    void UpdateFootprint();
    // How far particles should appear ahead of the camera; none: the camera has jumped
    std::optional<Vec3> Lead(Vec3 camera);
    void RestoreFullQuality();

    std::vector<Authored> lodSystems_;
    std::optional<int> share_;  // how many of the level's particles it may have
    static inline int shareOfAll_ = 0;
    std::optional<std::tuple<float, float, float, engine::Colour, engine::Colour>> applied_;
    engine::Ref<engine::Camera> lodCamera_;
    float lodTimer_ = 0, lodFactor_ = 1;
    bool lodApplied_ = false, lodCulled_ = false;
    std::optional<Vec3> lastCamPos_;
    Vec3 camVelocity_;
};

}  // namespace game
