#include "engine/scene/scene_object.h"
#include "engine/ui/doc/basics.h"
#include "game/driving/hud/damage_indicator.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/failure_feed.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

using Id = TruckFailureId;
using Texts = std::vector<std::string>;

class FailureFeedTest : public EngineTest {
protected:
    FailureFeedTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        TruckFailureFeed::NotifyRepaired();
    }

    static UIButtonDrive& NewHud() {
        auto& controls = *Generator::UI::CreateImmediate("ui_button_drive", "Test", "ui_button_drive").Get<UIButtonDrive>();
        controls.SetVisibility(true);
        controls.Hud().SetVisible(DriveControl::FailureFeed, true);
        Run(0.2);
        return controls;
    }
    static Texts Rows(const UIButtonDrive& controls) {
        Texts rows;
        for (const auto& label : controls.Hud().Element(DriveControl::FailureFeed)->FindAll<doc::Label>())
            rows.push_back(label->Get());
        return rows;
    }
};

TEST_F(FailureFeedTest, TellsEachOnceTwoAtMostAndGraveOnesLonger) {
    TruckFailureFeed::Prewarm();
    TruckFailureFeed::Report(Id::LinkRod, 7, 0);
    const UIButtonDrive& hud = NewHud();
    EXPECT_EQ(Rows(hud), Texts{"FR ARM BENT"});

    TruckFailureFeed::Report(Id::Wheel, 2, 20);
    TruckFailureFeed::Report(Id::Driveshaft, 1, 1);
    TruckFailureFeed::Report(Id::LinkRod, 7, 0);
    TruckFailureFeed::Report(Id(99), 0, 0);
    EXPECT_EQ(Rows(hud), (Texts{"RL WHEEL OFF", "REAR NO POWER"}));
    Run(6.5);
    EXPECT_EQ(Rows(hud), Texts{"RL WHEEL OFF"});
    Run(2.5);
    EXPECT_EQ(Rows(hud), Texts{});

    TruckFailureFeed::NotifyRepaired();
    TruckFailureFeed::Report(Id::LinkRod, 7, 0);
    EXPECT_EQ(Rows(hud), Texts{"FR ARM BENT"});
}

TEST_F(FailureFeedTest, NeitherARepairedFailureNorAnOldDisplayDisturbsTheNext) {
    TruckFailureFeed::Report(Id::Engine, 0, 0);
    TruckFailureFeed::NotifyRepaired();
    UIButtonDrive& old = NewHud();
    EXPECT_EQ(Rows(old), Texts{});

    const auto host = std::make_shared<doc::Element>();
    const auto unmount = TruckFailureFeed::Mount(*host);
    Destroy(&old.GetObject());
    Frame();
    TruckFailureFeed::Report(Id::Engine, 0, 2);
    EXPECT_EQ(host->FindAll<doc::Label>().size(), 1u);
    unmount();
}

TEST(DamageIndicator, ShowsTheWorstOfEachArea) {
    const auto failure = [](Id id, int stage) { return TruckFailure{uint8_t(id), TruckFailureParam::Pack(0, stage)}; };
    const struct {
        std::vector<TruckFailure> failures;
        std::array<int, 8> lamps;  // tyres, brakes, suspension, steering, drivetrain, engine, oil, chassis
    } cases[] = {
        {{failure(Id::Wheel, 0), failure(Id(40), 1)}, {1}},
        {{failure(Id::Wheel, 1), failure(Id::TireDeflate, 0)}, {3}},
        {{failure(Id::LinkRod, 2)}, {0, 0, 3}},
        {{failure(Id::LinkRod, 3)}, {3, 0, 3}},
        {{failure(Id::AxleOff, 0), failure(Id::Engine, 5)}, {3, 0, 3, 0, 3, 3}},
        {{failure(Id::BrakeFade, 1), failure(Id::SteeringRack, 0), failure(Id::OilLeak, 1), failure(Id::ChassisTwist, 0)},
         {0, 2, 0, 1, 0, 0, 2, 1}},
    };
    for (const auto& [failures, lamps] : cases) EXPECT_EQ(TruckDamageIndicator::Severities(failures), lamps);
}

}  // namespace
}  // namespace game
