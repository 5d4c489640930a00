#include "engine/input/device.h"
#include "engine/physics/collider.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/doc/document.h"
#include "game/data/records/database_assets.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/problem_list.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/run/player_truck.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

using Generator::Trucks;

class RepairOfferTest : public EngineTest {
protected:
    struct Mode : IRespawnMode {
        bool reloads = true, repairsInPlace = false;
        int repairs = 0;

        void Respawn() override {}
        bool CanReloadTruck() const override { return reloads; }
        bool CanRepairInPlace() const override { return repairsInPlace; }
        void RepairInPlace() override { repairs++; }
        void OnTruckReloaded(TruckRoot& truck) override {
            SetUpPlayerTruck(truck, truck.GetTransform().Position(), Heading(truck.GetTransform()), TvCameras(), nullptr);
            HandOverToPlayer(truck, this);
        }
    };

    RepairOfferTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        SceneObject& ground = SceneObject::Create("Ground");
        ground.SetLayer(10);
        ground.Add<BoxCollider>().SetSize({200, 0.1f, 200});
        mode_->OnTruckReloaded(
            Trucks::Create("player", *DatabaseAssets::TryGetTruck(74), {5, 2, 9}, Quat::Euler({0, 70, 0})));
        controls_.SetVisibility(true);
        Run(1);
    }
    ~RepairOfferTest() override {
        GameModeMachine::Pause(false);
        Trucks::ClearAll();
    }

    static void Break() {
        Trucks::playerTruck->damageController->ApplyWheelLoose(2);
        Run(0.6);
    }
    bool ButtonShown() const { return controls_.Hud().IsVisible(DriveControl::Repair); }
    void Tap() const {
        controls_.Hud().repairTapped.Raise();
        Run(0.5);
    }
    void Press(Key key) const {
        keyboard_->Queue({key});
        Frame();
        keyboard_->Queue({});
        Run(1);
    }

    std::shared_ptr<Mode> mode_ = std::make_shared<Mode>();
    std::shared_ptr<Keyboard> keyboard_ = Keyboard::Add("Test");
    UIButtonDrive& controls_ =
        *Generator::UI::CreateImmediate("ui_button_drive", "Test", "ui_button_drive").Get<UIButtonDrive>();
};

TEST_F(RepairOfferTest, TheButtonComesWithDamageWhereTheModeRepairs) {
    EXPECT_FALSE(ButtonShown());
    mode_->reloads = false;
    Break();
    EXPECT_FALSE(ButtonShown());
    mode_->repairsInPlace = true;
    Run(0.6);
    EXPECT_TRUE(ButtonShown());
    Tap();
    EXPECT_EQ(mode_->repairs, 1);
    EXPECT_FALSE(GameModeMachine::IsPaused());
}

TEST_F(RepairOfferTest, AYesGivesASoundTruckInTheSamePlaceAndView) {
    Break();
    const Ref<TruckRoot> old = Trucks::playerTruck;
    old->cameras->ChangeCamera(2, false);
    const std::string view = Generator::Cameras::CurrentCamera()->displayName;
    const Vec3 place = old->GetTransform().Position();
    Tap();
    Tap();
    ASSERT_EQ(Find::All<PopupDialog>().size(), 1u);
    EXPECT_TRUE(GameModeMachine::IsPaused());
    Press(Key::Enter);

    EXPECT_FALSE(old);
    EXPECT_FALSE(GameModeMachine::IsPaused());
    EXPECT_FALSE(ButtonShown());
    const Transform& fresh = Trucks::playerTruck->GetTransform();
    EXPECT_LT(Length(fresh.Position() - place), 0.5f);
    EXPECT_NEAR(fresh.EulerAngles().y, 70, 3);
    EXPECT_EQ(Generator::Cameras::CurrentCamera()->displayName, view);
}

TEST_F(RepairOfferTest, TheCameraKeyDoesNothingWhileTheEditorOrADroneIsLookedThrough) {
    const CameraBase* const first = Generator::Cameras::CurrentCamera();
    Press(Key::C);
    const CameraBase* const next = Generator::Cameras::CurrentCamera();
    EXPECT_NE(next, first);
    controls_.SetVisibility(false);
    Press(Key::C);
    EXPECT_EQ(Generator::Cameras::CurrentCamera(), next);
}

TEST_F(RepairOfferTest, HoweverItEndsTheGameGoesOn) {
    Break();
    Tap();
    Press(Key::Escape);
    EXPECT_FALSE(GameModeMachine::IsPaused());
    EXPECT_TRUE(ButtonShown());
    Tap();
    EXPECT_TRUE(GameModeMachine::IsPaused());
    Generator::UI::ClearAllFromType("Test");
    Run(0.5);
    EXPECT_FALSE(GameModeMachine::IsPaused());
    EXPECT_FALSE(Find::First<PopupDialog>());
}

TEST_F(RepairOfferTest, ProblemsAreNamedWithTheirCorner) {
    using enum TruckFailureId;
    const auto failure = [](TruckFailureId id, int point, int stage) {
        return TruckFailure{uint8_t(id), TruckFailureParam::Pack(point, stage)};
    };
    const TruckFailure failures[] = {failure(Wheel, 2, 1),  failure(LinkRod, 5, 0), failure(LinkRod, 13, 0),
                                     failure(Engine, 0, 3), failure(AxleOff, 1, 0), failure(TruckFailureId(15), 0, 0)};
    EXPECT_EQ(BuildProblemList(0.125f, failures),
              "12% body damage\n- Wheel torn off (rear left)\n- Snapped link rod (front left)\n"
              "- Snapped link rod (rear right)\n- Engine fire\n- Rear axle torn off\n- Damaged part");
}

}  // namespace game
