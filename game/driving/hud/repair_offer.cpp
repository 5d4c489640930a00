// The repair button of the drive controls, and the sound truck that it gives.
#include <algorithm>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/records/truck_asset.h"
#include "game/data/store/truck_damage.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/failure_feed.h"
#include "game/driving/hud/problem_list.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/sound_manager.h"

using namespace engine;
using game::Generator::Cameras;
using game::Generator::Trucks;

namespace game {
namespace {

constexpr double RepairGateInterval = 0.5;  // seconds

IRespawnMode* PlayersMode() { return Trucks::playerTruck ? Trucks::playerTruck->inputController->gameMode : nullptr; }

IRespawnMode* ReloadableMode() {
    IRespawnMode* const mode = PlayersMode();
    return mode && mode->CanReloadTruck() && Trucks::playerTruck->truckInfo ? mode : nullptr;
}

IRespawnMode* InPlaceRepairMode() {
    IRespawnMode* const mode = PlayersMode();
    return mode && mode->CanRepairInPlace() ? mode : nullptr;
}

const DamageController* PlayersDamage() {
    return Trucks::playerTruck ? Trucks::playerTruck->damageController.Get() : nullptr;
}

void ClearSavedDamage(int truckOID) {
    if (Database::GetTruckDamage(truckOID)) Database::SaveTruckDamage(truckOID, {});
}

void LookThrough(TruckRoot& truck, const std::string& camera) {
    const std::vector<std::string>& angles = truck.cameras->CameraAngles();
    if (const auto found = std::ranges::find(angles, camera); found != angles.end())
        truck.cameras->ChangeCamera(int(found - angles.begin()), false);
}

}  // namespace

// ---- The button

void UIButtonDrive::TickRepairButton() {
    // The repair is asked for when the button is released, since a dialog, the pause menu or a world's editor may have taken
    // the press.
    const bool isAskedFor = Input::Released(Key::PadB) && visibility_ && hud_->IsVisible(DriveControl::Repair);
    if (isAskedFor && ScreenIsFree() && !GameModeMachine::IsPaused()) OnRepairTapped();

    if (Time::Unscaled() < nextRepairGate_) return;
    nextRepairGate_ = Time::Unscaled() + RepairGateInterval;
    RefreshRepairButton();
}

void UIButtonDrive::RefreshRepairButton() {
    const bool wanted = (ReloadableMode() || InPlaceRepairMode()) && PlayersDamage() && PlayersDamage()->NeedsRepair();
    if (wanted != hud_->IsVisible(DriveControl::Repair)) hud_->SetVisible(DriveControl::Repair, wanted);
}

void UIButtonDrive::OnRepairTapped() {
    if (IRespawnMode* mode = InPlaceRepairMode()) mode->RepairInPlace();
    else ShowRepairOffer();
}

// ---- The offer

void UIButtonDrive::ShowRepairOffer() {
    const DamageController* const damage = PlayersDamage();
    if (repairOfferOpen_ || !damage || !ReloadableMode()) return;
    SoundManager::Play("TAP");
    if (!damage->NeedsRepair())
        return DialogUtil::ShowInfoDialog({"repair_no_damage", "Your truck has no damage to repair."});

    repairOfferOpen_ = true;
    repairPauseHeld_ = !GameModeMachine::IsPaused();
    if (repairPauseHeld_) GameModeMachine::Pause(true, false);
    LanguageKey question =
        LanguageKey("repair_free_confirm", "Repair your truck for FREE?\n\n{0}", "{0} is the list of damage to the truck")
            .With(BuildProblemList(damage->Total(), damage->GetLatchedFailures()));
    if (Trucks::playerTruck->trickController->score > 0)
        question = LanguageKey::Format("{0}\n\n{1}", question,
                                       LanguageKey("repair_ends_combo", "The combo that is running will be lost."));
    const auto whileAlive = [controls = Ref(this)](void (UIButtonDrive::*step)()) {
        return [controls, step] {
            if (controls) (controls.Get()->*step)();
        };
    };
    const bool shown = ConfirmDialogBuilder::Create(question)
                           .WithConfirmKey({"repair_free_btn", "REPAIR (FREE)"})
                           .WithConfirmCallback(whileAlive(&UIButtonDrive::RepairPlayerTruck))
                           .WithDialogCloseCallback(whileAlive(&UIButtonDrive::CloseRepairOffer))
                           .Build(Life());
    if (!shown) CloseRepairOffer();
}

void UIButtonDrive::CloseRepairOffer() {
    repairOfferOpen_ = false;
    if (std::exchange(repairPauseHeld_, false)) GameModeMachine::Pause(false, false);
}

// ---- A new truck in place of the old

void UIButtonDrive::RepairPlayerTruck() {
    IRespawnMode* const mode = ReloadableMode();
    if (!mode) return;
    TruckRoot& old = *Trucks::playerTruck;
    const TruckAsset& asset = *old.truckInfo;
    const Vec3 position = old.GetTransform().Position();
    const Quat heading = Quat::Euler({0, old.GetTransform().EulerAngles().y, 0});
    const std::string camera = Cameras::CurrentCamera() ? Cameras::CurrentCamera()->displayName : "";

    ClearSavedDamage(asset.oid);
    mode->OnTruckWillReload(old);
    Cameras::ClearAllFromOwner(old);
    Trucks::Remove(&old, false);
    TruckFailureFeed::NotifyRepaired();

    TruckRoot& fresh = Trucks::Create("player", asset, position, heading);
    mode->OnTruckReloaded(fresh);
    LookThrough(fresh, camera);
    RefreshRepairButton();
    fresh.Respawn(position, heading, false);
    SoundManager::Play("UPGRADE");
}

}  // namespace game
