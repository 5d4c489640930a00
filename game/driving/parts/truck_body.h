#pragma once

#include <optional>
#include <vector>

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace game {

class CameraPivot;

// The root of a truck's body: its gadgets, the places of its cameras, and its fading away in the garage.
class TruckBody final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    static constexpr float FadeDuration = 0.35f;

    // Gadgets: fire, exhaust smoke, patrol lights. The template wires each to what it switches.
    engine::WiredEvent<bool> onTruckAction, onExhaustAction, onPatrolLightAction;
    // Which of these gadgets the truck has
    bool onTruckActionEnabled = false, onExhaustActionEnabled = false, onPatrolLightActionEnabled = false;
    Ref<engine::Material> actionMaterial;    // its picture is the icon of the fire button
    std::optional<bool> exhaustActionState;  // none: it was never switched

    Ref<CameraPivot> bonnetPivot, cockpitPivot, donutPivot, orbitPivot;

    void FireAction(bool on) { onTruckAction.Raise(on); }
    void ExhaustAction(bool on);
    void PatrolLightAction(bool on) { onPatrolLightAction.Raise(on); }

    void FadeBody(bool hidden);                      // fades bodywork out or in. You can call it again while it fades
    bool IsFadedOut() const { return fadeHidden_; }  // also while it still fades

    void OnDestroy() override;

    static void Describe(engine::Type<TruckBody>&);

private:
    struct Fading {
        Ref<engine::Renderer> renderer;
        std::vector<Ref<engine::Material>> originals, instances;
    };

    engine::Task<void> Fade(float target);
    void BeginFade();
    void EndFade(bool visible);

    std::vector<Fading> fadeRenderers_;  // only filled while the truck fades
    float fadeValue_ = 1;                // 1: fully visible
    bool fadeHidden_ = false;
    engine::Routine fadeRoutine_;
};

}  // namespace game
