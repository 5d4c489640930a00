#include "game/screens/garage/garage_screen.h"

#include <fmt/format.h>
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/data/store/database.h"
#include "game/data/store/game_units.h"
#include "game/data/store/truck_damage.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "game/screens/customisation/truck_reward.h"
#include "game/shell/generator.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

GarageScreenController& GarageScreenController::Open(Garage garage) {
    auto& screen = Spawn<GarageScreenController>();
    screen._garage = std::move(garage);
    return screen;
}

CarController* GarageScreenController::Truck() { return Generator::Trucks::PlayerTruck.Get(); }

// ---- The document

bool GarageScreenController::WireUI(doc::Element& root) {
    _screen = root.Find("garage-screen");
    if (!_screen) return false;
    _partsList = root.Find("parts-list");
    _categoryTabs = root.Find("category-tabs");
    _leftPanel = root.Find("left-panel");
    _bottomBar = root.Find("bottom-bar");
    LocalizeTree(root);
    if (const auto list = root.Find<doc::ScrollView>("parts-list")) DragScrollManipulator().AddTo(*list);

    WireClick(root.Find<doc::Button>("back-button"), [this] { Back(); });
    WireClick(root.Find<doc::Button>("action-button"), [this] { BuySelected(); });
    const std::pair<const char*, std::function<void()>> tapped[] = {
        {"mode-upgrade", [this] { SetMode(Mode::Upgrade); }},
        {"mode-customize", [this] { SetMode(Mode::Customize); }},
        {"repair-button", [this] { OpenRepairChoices(); }},
        {"repair-cash-button", [this] { DoRepair(); }},
        {"repair-cancel-button", [this] { CloseRepairChoices(); }},
        {"bodytoggle-button", [this] { ToggleBody(); }},
        {"undo-button", [this] { HistoryClicked(true); }},
        {"redo-button", [this] { HistoryClicked(false); }},
        {"flextest-button", [this] { ToggleFlexTest(); }},
        {"bodyvision-button", [this] { ToggleVision(_visionBodyHidden); }},
        {"chassisvision-button", [this] { ToggleVision(_visionChassisHidden); }},
    };
    for (const auto& [name, action] : tapped)
        WireClick(root.Find<doc::Button>(name), [action] { SoundManager::Play("TAP"), action(); });
    return true;
}

void GarageScreenController::OnWired() {
    UXMLDialog::OnWired();
    InspectorControlFactory::ClearEditHistory();
    _historyChanged = InspectorControlFactory::EditHistoryChanged.Add([this] { RefreshHistoryButtons(); });
    RefreshHistoryButtons();
    _view.EnableOffsetFraming();  // also for the whole truck, whose wheels would be behind the bar
    SetMode(Mode::Garage);
}

void GarageScreenController::OnUnwire() {
    _view.SetBodyFade(false);
    _view.DisableOffsetFraming();
    _historyChanged.End();
    InspectorControlFactory::ClearEditHistory();
    UXMLDialog::OnUnwire();
}

doc::Element& GarageScreenController::Named(std::string_view name) const {
    if (const auto element = _screen->Find(name)) return *element;
    throw InvalidOperation(fmt::format("The garage's document has no \"{}\"", name));
}

void GarageScreenController::SetText(std::string_view name, std::string_view text) const {
    dynamic_cast<doc::Text&>(Named(name)).Set(text);
}

doc::Element& GarageScreenController::AddElement(doc::Element& parent, std::string_view classes) {
    const auto element = parent.AddNew();
    element->SetClasses(classes);
    return *element;
}

void GarageScreenController::AddLabel(doc::Element& parent, std::string_view classes, std::string_view text) {
    parent.AddNew<doc::Label>(text)->SetClasses(classes);
}

// The gradient keeps the width of the whole bar, and the clip shows a part of it.
void GarageScreenController::SetBar(doc::Element& clip, doc::Element& gradient, float fraction) {
    fraction = Clamp01(fraction);
    clip.Inline().Width(doc::Percent(fraction * 100));
    gradient.Inline().Width(doc::Percent(fraction > 0.001f ? 100 / fraction : 10000));
}

void GarageScreenController::AddStat(doc::Element& list, const StatRow& stat) {
    doc::Element& row = AddElement(list, "statrow");
    doc::Element& top = AddElement(row, "statrow__top");
    AddLabel(top, "statrow__label", GarageText(stat.label));
    AddLabel(top, "statrow__value", stat.value);
    if (!stat.bar) return;
    doc::Element& clip = AddElement(AddElement(row, "statrow__bar"), "statrow__clip");
    SetBar(clip, AddElement(clip, "statrow__grad"), *stat.bar);
}

// ---- Each frame

void GarageScreenController::OnUpdate() {
    if (_mode == Mode::Upgrade && TopModal() == this) StepCategoryByKeys();
    if (_mode == Mode::Customize && TopModal() == this) TakeCustomizeKeys();
    UXMLDialog::OnUpdate();
}

void GarageScreenController::OnLateUpdate() {
    if (IsWired()) _view.Update(FreeSpaceCenter(), Time::UnscaledDelta());
}

Vec2 GarageScreenController::FreeSpaceCenter() const {
    const Rect screen = _screen->World();
    if (!(screen.width > 0 && screen.height > 0)) return {0.5f, 0.5f};
    const auto stands = [](const doc::Element& panel) {
        return panel.Resolved().Display() != doc::Display::None && std::isfinite(panel.World().x);
    };
    const Vec2 least{stands(*_leftPanel) ? _leftPanel->World().Max().x : screen.x,
                     stands(*_categoryTabs) ? _categoryTabs->World().Max().y : screen.y};
    const Vec2 most{screen.Max().x, stands(*_bottomBar) ? _bottomBar->World().y : screen.Max().y};
    const Vec2 middle = (least + most) * 0.5f - screen.Min();
    return {std::clamp(middle.x / screen.width, 0.3f, 0.7f), std::clamp(middle.y / screen.height, 0.3f, 0.7f)};
}

// ---- Modes

void GarageScreenController::SetMode(Mode mode) {
    const Mode before = std::exchange(_mode, mode);
    if (_openReward) CloseRewardDetail();
    StopFlexTest();
    if (mode != Mode::Upgrade) {
        if (before == Mode::Upgrade) RestoreMount();
        _view.SetBodyFade(mode == Mode::Garage && _bodyHidden);  // first, so that the camera sees how high the truck is
        if (before != Mode::Garage) _view.RestoreTruckCamera();
    }

    _screen->Class("mode-garage", mode == Mode::Garage);
    _screen->Class("mode-upgrade", mode == Mode::Upgrade);
    _screen->Class("mode-customize", mode == Mode::Customize);
    Named("mode-upgrade").Class("is-selected", mode == Mode::Upgrade);
    Named("mode-customize").Class("is-selected", mode == Mode::Customize);
    for (const char* name : {"action-button", "action-divider"}) Named(name).Class("hidden", mode != Mode::Upgrade);
    _partsList->Class("icongrid", mode == Mode::Customize);
    _partsList->Class("partslist--stack", mode == Mode::Upgrade);
    RefreshPower();
    RefreshCash();

    if (mode == Mode::Upgrade) {
        BuildCategoryTabs();
    } else if (mode == Mode::Customize) {
        BuildRewardTabs();
        if (!_rewards.empty()) _rewards.front()->OnDefaultCameraMode();
    } else {
        Named(before == Mode::Customize ? "mode-customize" : "mode-upgrade").Focus();
    }
}

void GarageScreenController::Back() {
    SoundManager::Play("TAP");
    if (InspectorControlFactory::CloseOpenPopup()) return;
    if (_bottomBar->Has("repair-open")) return CloseRepairChoices();
    if (_openReward) return CloseRewardDetail();
    if (_mode != Mode::Garage) return SetMode(Mode::Garage);
    const auto leave = _garage.leave;
    Close();
    leave();
}

// ---- How the truck stands

void GarageScreenController::RefreshPower() {
    const CarController* const truck = Truck();
    if (!truck || !truck->TruckInfo) return;
    const int now = Database::FindTruckHorsePower(*truck->TruckInfo),
              most = Database::FindTruckMaxHorsePower(truck->TruckInfo);
    SetText("power-value", FormatNumber(now, "N0") + " / " + FormatNumber(most, "N0"));
    SetBar(Named("power-clip"), Named("power-grad"), most < 1 ? 0 : float(now) / float(most));
    SetText("truck-name", truck->TruckInfo->displayName);
    RefreshCondition();

    doc::Element& stats = Named("garage-stats");
    stats.Clear();
    if (std::string speed = TopSpeedText(*truck); !speed.empty()) AddStat(stats, {"TOP SPEED", std::move(speed)});
    if (const float weight = truck->EquippedWeightKg(); weight > 0)
        AddStat(stats, {"WEIGHT", GameUnits::MassFromKilograms(weight)});
}

void GarageScreenController::RefreshCash() { SetText("cash-display", "$" + FormatNumber(Database::profile->cash(), "N0")); }

void GarageScreenController::ToggleBody() {
    _bodyHidden = !_bodyHidden;
    Named("bodytoggle-button").Class("is-on", _bodyHidden);
    _view.SetBodyFade(_bodyHidden);
}

// ---- Repair

void GarageScreenController::RefreshCondition() {
    const DamageController* const damage = Truck()->damageController.Get();
    const bool needsRepair = damage && damage->NeedsRepair();
    SetText("condition-value", FormatNumber(Condition(damage ? damage->Total() : 0), "0") + "%");
    Named("condition-value").Class("is-damaged", needsRepair);
    Named("repair-button").Class("hidden", !needsRepair || _mode != Mode::Garage);
    CloseRepairChoices();
}

void GarageScreenController::OpenRepairChoices() {
    SetText("repair-cash-label", GarageText("FREE"));
    _bottomBar->Class("repair-open");
    Named("repair-choices").Class("hidden", false);
    Named("repair-cash-button").Focus();
}

void GarageScreenController::CloseRepairChoices() {
    if (!_bottomBar->Has("repair-open")) return;
    _bottomBar->Class("repair-open", false);
    Named("repair-choices").Class("hidden");
    Named(Named("repair-button").Has("hidden") ? "mode-upgrade" : "repair-button").Focus();
}

void GarageScreenController::DoRepair() {
    CarController* const truck = Truck();
    if (!truck || !truck->TruckInfo) return;
    const int oid = truck->TruckInfo->OID;
    const auto targets = truck->GetAll<DamageTarget>(Where::Below);
    auto record = Database::GetTruckDamage(oid);
    if (!record) record = DamageTarget::GetDamageInfo(oid, targets);
    DamageTarget::Repair(&*record, targets);
    Database::SaveTruckDamage(oid, *record);
    SoundManager::Play("UPGRADE");
    RefreshPower();
}

void GarageScreenController::Describe(Type<GarageScreenController>& t) {
    t.Name("GarageScreenController").Base<UXMLDialog>();
}

}  // namespace game
