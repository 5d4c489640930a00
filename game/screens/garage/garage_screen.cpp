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
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "game/screens/customisation/paint.h"
#include "game/shell/generator.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

GarageScreenController& GarageScreenController::Open(Garage garage) {
    auto& screen = Spawn<GarageScreenController>();
    screen.garage_ = std::move(garage);
    return screen;
}

TruckRoot* GarageScreenController::Truck() { return Generator::Trucks::playerTruck.Get(); }

// ---- The document

bool GarageScreenController::WireUI(doc::Element& root) {
    screen_ = root.Find("garage-screen");
    if (!screen_) return false;
    partsList_ = root.Find("parts-list");
    categoryTabs_ = root.Find("category-tabs");
    leftPanel_ = root.Find("left-panel");
    bottomBar_ = root.Find("bottom-bar");
    LocalizeTree(root);
    if (const auto list = root.Find<doc::ScrollView>("parts-list"))
        DragScrollManipulator{.elasticResistance = 0}.AddTo(*list);

    for (const char* leaving : {"back-button", "go-on-button"})
        WireClick(root.Find<doc::Button>(leaving), [this] { Back(); });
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
        {"bodyvision-button", [this] { ToggleVision(visionBodyHidden_); }},
        {"chassisvision-button", [this] { ToggleVision(visionChassisHidden_); }},
    };
    for (const auto& [name, action] : tapped)
        WireClick(root.Find<doc::Button>(name), [action] { SoundManager::Play("TAP"), action(); });
    return true;
}

void GarageScreenController::OnWired() {
    UXMLDialog::OnWired();
    InspectorControlFactory::ClearEditHistory();
    historyChanged_ = InspectorControlFactory::EditHistoryChanged.Add([this] { RefreshHistoryButtons(); });
    bodyMoved_ = Reward_Chassis::onBodyMoved.Add([this] {
        if (std::exchange(visionBodyHidden_, false)) ApplyVision();
    });
    RefreshHistoryButtons();
    if (!garage_.backLeadsTo.empty()) SetText("back-leads-to", GarageText(garage_.backLeadsTo));
    Named("back-leads-to").Class("hidden", garage_.backLeadsTo.empty());
    if (!garage_.leadsOnTo.empty()) SetText("go-on-button", GarageText(garage_.leadsOnTo));
    Named("go-on-button").Class("hidden", garage_.leadsOnTo.empty());
    view_.EnableOffsetFraming();  // the whole truck is moved aside as well, or its wheels would be behind the bar
    SetMode(Mode::Garage);
}

void GarageScreenController::OnUnwire() {
    view_.SetBodyFade(false);
    view_.DisableOffsetFraming();
    historyChanged_.End();
    bodyMoved_.End();
    InspectorControlFactory::ClearEditHistory();
    UXMLDialog::OnUnwire();
}

doc::Element& GarageScreenController::Named(std::string_view name) const {
    if (const auto element = screen_->Find(name)) return *element;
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

// The gradient is as wide as the whole bar, and the clip shows a part of it.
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
    if (TopModal() == this) {
        if (mode_ == Mode::Upgrade) StepCategoryByKeys();
        if (mode_ == Mode::Customize) TakeCustomizeKeys();
        view_.TurnByKeys(Time::UnscaledDelta());
    }
    UXMLDialog::OnUpdate();
}

std::span<const PadHint> GarageScreenController::PadHints() const {
    static constexpr PadHint kUpgrade[] = {{"LB / RB", "Change tab"},
                                           {"UP / DOWN", "Try a part on"},
                                           {"A", "Fit it"},
                                           {"RIGHT STICK", "Walk around"},
                                           kPadGoesBack},
                             kOthers[] = {kPadNavigates, kPadSelects, {"RIGHT STICK", "Walk around"}, kPadGoesBack};
    return mode_ == Mode::Upgrade ? std::span<const PadHint>(kUpgrade) : kOthers;
}

void GarageScreenController::OnLateUpdate() {
    if (IsWired()) view_.Update(FreeSpaceCenter(), Time::UnscaledDelta());
}

Vec2 GarageScreenController::FreeSpaceCenter() const {
    const Rect screen = screen_->World();
    if (!(screen.width > 0 && screen.height > 0)) return {0.5f, 0.5f};
    const auto stands = [](const doc::Element& panel) {
        return panel.Resolved().Display() != doc::Display::None && std::isfinite(panel.World().x);
    };
    const Vec2 least{stands(*leftPanel_) ? leftPanel_->World().Max().x : screen.x,
                     stands(*categoryTabs_) ? categoryTabs_->World().Max().y : screen.y};
    const Vec2 most{screen.Max().x, stands(*bottomBar_) ? bottomBar_->World().y : screen.Max().y};
    Vec2 middle = (least + most) * 0.5f - screen.Min();
    // The near wheels reach lower than the truck's box. In wide windows, they end this share of the height below its middle
    constexpr float kLower = 0.035f, kWheels = 0.482f;
    if (mode_ == Mode::Garage)
        middle.y = std::min(middle.y - kLower * screen.height, most.y - screen.y - kWheels * screen.height);
    return {std::clamp(middle.x / screen.width, 0.3f, 0.7f), std::clamp(middle.y / screen.height, 0.3f, 0.7f)};
}

// ---- Modes

void GarageScreenController::SetMode(Mode mode) {
    const Mode before = std::exchange(mode_, mode);
    if (openReward_) CloseRewardDetail();
    StopFlexTest();
    if (mode != Mode::Upgrade) {
        if (before == Mode::Upgrade) RestoreMount();
        view_.SetBodyFade(mode == Mode::Garage && bodyHidden_);  // first, so that the camera sees how high the truck is
        if (before != Mode::Garage) view_.RestoreTruckCamera();
    }

    screen_->Class("mode-garage", mode == Mode::Garage);
    screen_->Class("mode-upgrade", mode == Mode::Upgrade);
    screen_->Class("mode-customize", mode == Mode::Customize);
    Named("mode-upgrade").Class("is-selected", mode == Mode::Upgrade);
    Named("mode-customize").Class("is-selected", mode == Mode::Customize);
    Named("mode-upgrade").Class("primary", mode == Mode::Garage && garage_.leadsOnTo.empty());
    for (const char* name : {"action-button", "action-divider"}) Named(name).Class("hidden", mode != Mode::Upgrade);
    partsList_->Class("icongrid", mode == Mode::Customize);
    partsList_->Class("partslist--stack", mode == Mode::Upgrade);
    RefreshPower();
    RefreshCash();

    if (mode == Mode::Upgrade) {
        BuildCategoryTabs();
    } else if (mode == Mode::Customize) {
        BuildRewardTabs();
        if (!rewards_.empty()) rewards_.front()->OnDefaultCameraMode();
    } else {
        const bool isStop = before == Mode::Garage && !garage_.leadsOnTo.empty();
        Named(isStop ? "go-on-button" : before == Mode::Customize ? "mode-customize" : "mode-upgrade").Focus();
    }
}

void GarageScreenController::Back() {
    SoundManager::Play("TAP");
    if (InspectorControlFactory::StepBackInPopup()) return;
    if (bottomBar_->Has("repair-open")) return CloseRepairChoices();
    if (openReward_) return CloseRewardDetail();
    if (mode_ != Mode::Garage) return SetMode(Mode::Garage);
    const auto leave = garage_.leave;
    Close();
    leave();
}

// ---- How the truck stands

void GarageScreenController::RefreshPower() {
    const TruckRoot* const truck = Truck();
    if (!truck || !truck->truckInfo) return;
    const int now = Database::FindTruckHorsePower(*truck->truckInfo),
              most = Database::FindTruckMaxHorsePower(truck->truckInfo);
    SetText("power-value", FormatNumber(now, "N0") + " / " + FormatNumber(most, "N0"));
    SetBar(Named("power-clip"), Named("power-grad"), most < 1 ? 0 : float(now) / float(most));
    SetText("truck-name", truck->truckInfo->displayName);
    RefreshCondition();

    doc::Element& stats = Named("garage-stats");
    stats.Clear();
    if (std::string speed = TopSpeedText(*truck); !speed.empty()) AddStat(stats, {"TOP SPEED", std::move(speed)});
    if (const float weight = truck->fitted->EquippedWeightKg(); weight > 0)
        AddStat(stats, {"WEIGHT", GameUnits::MassFromKilograms(weight)});
}

void GarageScreenController::RefreshCash() { SetText("cash-display", "$" + FormatNumber(Database::profile->cash(), "N0")); }

void GarageScreenController::ToggleBody() {
    bodyHidden_ = !bodyHidden_;
    Named("bodytoggle-button").Class("is-on", bodyHidden_);
    view_.SetBodyFade(bodyHidden_);
}

// ---- Repair

void GarageScreenController::RefreshCondition() {
    const DamageController* const damage = Truck()->damageController.Get();
    const bool needsRepair = damage && damage->NeedsRepair();
    SetText("condition-value", FormatNumber(Condition(damage ? damage->Total() : 0), "0") + "%");
    Named("condition-value").Class("is-damaged", needsRepair);
    Named("repair-button").Class("hidden", !needsRepair || mode_ != Mode::Garage);
    CloseRepairChoices();
}

void GarageScreenController::OpenRepairChoices() {
    SetText("repair-cash-label", GarageText("FREE"));
    bottomBar_->Class("repair-open");
    Named("repair-choices").Class("hidden", false);
    Named("repair-cash-button").Focus();
}

void GarageScreenController::CloseRepairChoices() {
    if (!bottomBar_->Has("repair-open")) return;
    bottomBar_->Class("repair-open", false);
    Named("repair-choices").Class("hidden");
    Named(Named("repair-button").Has("hidden") ? "mode-upgrade" : "repair-button").Focus();
}

void GarageScreenController::DoRepair() {
    TruckRoot* const truck = Truck();
    if (!truck || !truck->truckInfo) return;
    const int oid = truck->truckInfo->oid;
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
