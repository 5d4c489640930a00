// The areas of a truck that can be customised, as tiles. Each opens controls of its own in their place.
#include <algorithm>

#include "game/driving/vehicle/car_controller.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/shell/modes/game_mode_garage.h"
#include "game/shell/sound_manager.h"
#include "game/ui/garage/garage_screen.h"
#include "game/ui/garage/truck_reward.h"

using namespace engine;

namespace game {
namespace {

enum class Vision { None, Offered, NoBody, NoBodyNoChassis };  // what is seen through when the area opens

struct Area {
    std::string_view className, icon;
    Vision vision = Vision::None;
};
constexpr Area RewardIcons[] = {
    {"Reward_Flag", "flag"},
    {"Reward_Chassis", "chassis", Vision::NoBody},
    {"Reward_Axle", "axle", Vision::NoBody},
    {"Reward_BodyPaint", "bodypaint", Vision::Offered},
    {"Reward_PartUpgradeColors", "partcolors", Vision::NoBodyNoChassis},
    {"Reward_CustomSuspension", "suspension", Vision::NoBody},
    {"Reward_NeonLights", "neon"},
    {"Reward_Tarp", "tarp"},
    {"Reward_ExhaustSmoke", "smoke"},
    {"Reward_ExhaustFlames", "flames"},
    {"Reward_Tyres", "tyres"},
    {"Reward_PatrolLight", "patrol"},
    {"Reward_Window", "window"},
};

Area AreaOf(const TruckReward& reward) {
    const auto found = std::ranges::find(RewardIcons, RecordOf(reward).ShortName(), &Area::className);
    return found == std::end(RewardIcons) ? Area{"", "fallback"} : *found;
}

bool IsLivery(const CarController* truck) { return truck && truck->TruckInfo && truck->TruckInfo->isLivery; }

}  // namespace

void GarageScreenController::Customize() {
    const bool hasAreas = Truck() && Truck()->Get<TruckReward>(Where::Below, Inactive::Include);
    if (hasAreas || IsLivery(Truck())) SetMode(Mode::Customize);
    else DialogUtil::ShowInfoDialog({"garage_nothing_to_customize", "This truck cannot be customized yet."});
}

// ---- Tiles

void GarageScreenController::BuildRewardTabs() {
    _categoryTabs->Clear();
    _partsList->Clear();
    _partsList->Class("icongrid");
    Named("stats-list").Clear();
    _rewards.clear();
    if (Truck())
        for (TruckReward* reward : Truck()->GetAll<TruckReward>(Where::Below, Inactive::Include)) _rewards.push_back(reward);

    if (IsLivery(Truck()))
        AddTile(GarageText("PAINT"), "paint", [] {
            SoundManager::Play("TAP");
            if (GameModeGarage::Instance) GameModeGarage::Instance->OpenPaintDesigner();
        });
    for (std::size_t i = 0; i < _rewards.size(); i++)
        AddTile(_rewards[i]->DisplayName(), AreaOf(*_rewards[i]).icon, [this, i] { SelectReward(i); });
    if (const auto first = _partsList->Find({}, "icontile")) first->Focus();
}

// Two to a row.
void GarageScreenController::AddTile(std::string_view caption, std::string_view icon, std::function<void()> click) {
    const auto rows = _partsList->Children();
    doc::Element& row =
        !rows.empty() && rows.back()->Children().size() < 2 ? *rows.back() : AddElement(*_partsList, "icongrid__row");
    const auto tile = row.AddNew<doc::Button>();
    tile->SetClasses("icontile");
    AddElement(*tile, "icontile__icon icontile__icon--" + std::string(icon));
    AddLabel(*tile, "icontile__label", caption);
    WireClick(tile, std::move(click));
}

// ---- One area

void GarageScreenController::SelectReward(std::size_t index) {
    _openReward = _rewards.at(index);
    if (!_openReward) return;
    _view.StopSnapBack();
    _openReward->FocusCamera();
    _screen->Class("customize-detail");
    _partsList->Clear();
    _partsList->Class("icongrid", false);
    _openReward->CreateControlsUI(_partsList->Content());
    ShowFlexTest(dynamic_cast<Reward_CustomSuspension*>(_openReward.Get()));

    const Vision vision = AreaOf(*_openReward).vision;
    _screen->Class("reward-vision", vision != Vision::None);
    _visionBodyHidden = vision >= Vision::NoBody;
    _visionChassisHidden = vision == Vision::NoBodyNoChassis;
    ApplyVision();
}

void GarageScreenController::CloseRewardDetail() {
    _screen->Class("customize-detail", false);
    _screen->Class("reward-vision", false);
    StopFlexTest();
    _visionBodyHidden = _visionChassisHidden = false;
    ApplyVision();
    std::exchange(_openReward, {})->OnDefaultCameraMode();
    BuildRewardTabs();
}

void GarageScreenController::ApplyVision() {
    Named("bodyvision-button").Class("is-on", _visionBodyHidden);
    Named("chassisvision-button").Class("is-on", _visionChassisHidden);
    _view.SetBodyFade(_visionBodyHidden);
    if (_visionChassisHidden) _view.Ghost(true);
}

void GarageScreenController::ToggleVision(bool& flag) {
    flag = !flag;
    ApplyVision();
}

// ---- Rocking the truck

void GarageScreenController::ShowFlexTest(Reward_CustomSuspension* part) {
    _flexReward = part;
    _screen->Class("reward-flextest", part != nullptr);
    Named("flextest-button").Class("is-on", part && part->m_flexTestActive);
}

void GarageScreenController::StopFlexTest() {
    if (_flexReward && _flexReward->m_flexTestActive) _flexReward->ToggleSuspensionFlexTest();
    ShowFlexTest(nullptr);
}

void GarageScreenController::ToggleFlexTest() {
    if (!_flexReward) return;
    _flexReward->ToggleSuspensionFlexTest();
    ShowFlexTest(_flexReward.Get());
}

}  // namespace game
