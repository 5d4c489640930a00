#pragma once

#include "engine/core/task.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/levels/objects/zones/occupants.h"

namespace engine {
class ParticleSystem;
}

namespace game {

// When a firework goes off. All but two wait for the tagged event "FireworkTrigger" to carry their name.
enum class FireworkTriggerConditions {
    Vicinity,  // a truck enters its box
    Overtime,
    Timer,  // repeated every 10 s
    PointsCelebration,
    ObjectCollision,          // goes off while a truck is in its box
    FireworkVicinityTrigger,  // a trigger that sets off all fireworks whose boxes touch its own
    FreestyleStart,
    FreestyleEnd,
    PodiumFinish
};

class FireworkData final : public BaseInspectableData {
public:
    template <class T> using Ref = engine::Ref<T>;
    static constexpr int MaxParticlesPerSystem = 4000;

    engine::Colour baseColour{0.5f, 0.5f, 0.5f}, trailColour = baseColour, otherColour = baseColour;
    std::string fireworkObjectKey, fireworkTriggerKey;
    float triggerSize = 1;  // multiplies the width and depth of its box

    // Each option is a particle system with its trail as first child, followed by its sparks
    Ref<ObjectPropertyOptions> fireworkType;
    Ref<engine::SceneObject> gameObjectEntity, fireworkContainer;
    engine::Vec3 defaultTriggerSize;  // zero: that of the box. A template field, so that a copy does not scale it twice

    engine::Event<> fired;  // raised before the effect begins
    engine::Event<FireworkData&> onFireworkTriggered;

    void Fire();
    void DisableFirework();                          // stops it, and clears the sky
    void FireworkTrigger(const std::string& event);  // wired to the tagged event
    void PreviewFirework();                          // shows the firework while game time stands still, without an event
    void PreviewEvent();
    static std::vector<std::string> GetFireworkTriggerOptions();

    std::string DataGuid() const override { return "firework_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider& other) override { trucksInside_.Leave(other); }
    static void Describe(engine::Type<FireworkData>&);

private:
    void OnEnableStateChanged(bool enabled) override;
    void OnDrawGizmo() override;
    void ShowType();
    void OnPlayModeChanged(bool) { EndRun(); }
    void EndRun();

    engine::Task<> Burn(bool preview);
    engine::Task<> FireRepeatedly();
    void LinkTo(FireworkData*);
    void HandleNearbyFireworkTriggered(FireworkData&);
    engine::Task<> Follow(Ref<FireworkData>);

    FireworkTriggerConditions fireworkTrigger_ = FireworkTriggerConditions::Vicinity;
    Ref<engine::SceneObject> currentFirework_;
    std::string previousFireworkObjectKey_;
    std::vector<Ref<engine::ParticleSystem>> systems_;  // of the current type: base, trail, sparks
    Ref<engine::BoxCollider> boxCollider_;
    Occupants<TruckRoot> trucksInside_;
    engine::Routine burning_;
    bool hasTriggered_ = false, isFireworkInVicinity_ = false;
};

}  // namespace game
