#pragma once

#include <array>
#include <optional>

#include "engine/physics/joint.h"
#include "game/screens/customisation/flex_lifts.h"
#include "game/screens/customisation/truck_reward.h"

namespace game {

// How a truck stands and rides: its height, springs and dampers, and where its weight lies. Values are steps, of which 0
// leaves the truck as its parts make it. It lies beside the car controller.
class Reward_CustomSuspension final : public SocialTruckReward {
public:
    int frontSuspensionHeight = 0, backSuspensionHeight = 0;
    int frontDamping = 0, backDamping = 0;
    int frontStiffness = 0, backStiffness = 0;
    int frontAxleFlex = 0, backAxleFlex = 0;
    int comHeight = 0, comFwd = 0;

    // How it stood when it had come to rest, for where it is shown without physics.
    bool hasTransformSaved = false;
    float chassisXRotation = 0;
    engine::Vec3 frontTransformPosition, backTransformPosition;
    engine::Quat frontTransformRotation, backTransformRotation;

    std::string DataGuid() const override { return "reward_customSuspension"; }
    std::string DisplayName() const override { return "Custom Suspension"; }
    int SocialPointsToUnlock() const override { return 25; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override { ShowTruck({-40, 14, 5.5f}); }

    struct AxleGeometry {
        int width = 0, position = 0;  // steps; more is wider, and further from the middle
    };
    void SetAxleGeometry(AxleGeometry front, AxleGeometry back);
    void ResetSuspensionSettings();  // also resets the width and the place of the axles

    bool ApplySavedPose();           // false: no pose was saved
    void CaptureSettledPose();       // stores the pose when the truck has come to rest, or after a while
    void FlushPendingPoseCapture();  // stores the pose now, without waiting

    void ToggleSuspensionFlexTest();
    bool FlexTestActive() const { return flexTestActive_; }

    void OnAwake() override;
    void OnDisable() override;
    void OnDataLoaded() override;
    static void Describe(engine::Type<Reward_CustomSuspension>&);

private:
    struct Axle {
        engine::Ref<engine::Joint> joint;
        engine::Drive travel, roll;  // the values that the truck's parts give
        engine::Vec3 anchor;
        AxleGeometry geometry;
        int widthOnTruck = 0;
    };
    struct Tuning {
        int height, damping, stiffness, flex;
    };

    std::string FeatureKey() const override { return "Custom Suspensions"; }
    void CreateRows(RowParent) override;
    void OnSuspensionBuilt();
    void ApplySavedDampingAndStiffness();
    void TuneJoints();
    static engine::Vec3 Tune(const Axle&, Tuning, float outwards);  // gives how far the axle is from where it was built
    void ApplyAxleWidth();
    void ApplyCentreOfMass();
    void ShowComMarker(bool);
    engine::Task<> Settle();
    void SavePose();
    engine::Task<> MoveLifts();

    engine::Ref<TruckRoot> car_;
    Axle front_, back_;
    engine::Vec3 baseCom_;
    engine::Ref<engine::SceneObject> comMarker_;
    engine::Routine settleCapture_, liftMove_;
    FlexLifts lifts_;
    bool flexTestActive_ = false;
};

}  // namespace game
