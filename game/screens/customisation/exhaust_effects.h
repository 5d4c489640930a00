#pragma once

#include <vector>

#include "engine/core/event.h"
#include "game/screens/customisation/truck_reward.h"

namespace game {

class ExhaustFlame;

// The colours of the flames out of the pipes. They burst when the engine revs up or shifts.
class Reward_ExhaustFlames final : public SocialTruckReward {
public:
    engine::Colour outerFlameColor = engine::Colour32(142, 91, 64, 219);
    engine::Colour baseFlameColor = engine::Colour32(136, 142, 255, 214);

    std::string DataGuid() const override { return "reward_exhaustFlames"; }
    engine::List<engine::Transform*> LooseObjects() override { return {&GetTransform()}; }
    std::string DisplayName() const override { return "Exhaust Flames"; }
    int SocialPointsToUnlock() const override { return 5; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override;
    void OnDefaultCameraMode() override { previewRoutine_.Stop(), TruckReward::OnDefaultCameraMode(); }

    void TriggerFlamesParticles();
    void PreviewFlames();

    void OnAwake() override;
    static void Describe(engine::Type<Reward_ExhaustFlames>&);

private:
    void CreateRows(RowParent) override;
    void FocusCameraExhaust(bool close);
    engine::Task<> Preview();

    engine::Routine previewRoutine_;
    std::vector<engine::Ref<ExhaustFlame>> flames_;  // all flames of the truck, as they were last found
    double nextLook_ = 0;
};

class Reward_ExhaustSmoke final : public TruckReward {
public:
    engine::Colour smokeColor{0.05f, 0.05f, 0.05f, 1};

    std::string DataGuid() const override { return "reward_exhaustSmoke"; }
    engine::List<engine::Transform*> LooseObjects() override { return {&GetTransform()}; }
    std::string DisplayName() const override { return "Exhaust Smoke"; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override;
    void OnDefaultCameraMode() override { previewRoutine_.Stop(), TruckReward::OnDefaultCameraMode(); }

    void TriggerSmokeParticles();
    void PreviewSmoke();

    static void Describe(engine::Type<Reward_ExhaustSmoke>&);

private:
    void CreateRows(RowParent) override;
    void FocusCameraExhaust(bool close);
    engine::Task<> Preview();

    engine::Routine previewRoutine_;
};

}  // namespace game
