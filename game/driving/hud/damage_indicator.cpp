#include "game/driving/hud/damage_indicator.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/ui/doc/element.h"
#include "engine/ui/doc/markup.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;
namespace doc = engine::ui::doc;

namespace game::TruckDamageIndicator {
namespace {

constexpr const char* kDocument = "UI/TruckDamageIndicator";
constexpr int kPollMs = 350;
constexpr const char* AreaNames[kAreas] = {"dmg-tyres",      "dmg-brakes", "dmg-suspension", "dmg-steering",
                                           "dmg-drivetrain", "dmg-engine", "dmg-oil",        "dmg-chassis"};
constexpr const char* kLevels[] = {"hidden", "sev-1", "sev-2", "sev-3"};

// The area of each kind of failure, by TruckFailureId.
constexpr Area kAreaOf[kFailureKinds] = {Tyres, Suspension, Suspension, Tyres, Motor,  Drive,    Tyres,  Tyres,
                                         Drive, Oil,        Drive,      Drive, Brakes, Steering, Chassis};

struct Indicator {
    doc::Ptr<doc::Element> panel;
    std::array<doc::Ptr<doc::Element>, kAreas> chips;
    doc::Timer poll;
    Subscription pause;

    void Refresh() const {
        const TruckRoot* truck = Generator::Trucks::playerTruck.Get();
        if (!truck || !truck->damageController || UIPause::IsPaused()) return panel->Class("hidden");
        const auto severities = Severities(truck->damageController->GetLatchedFailures());
        for (std::size_t area = 0; area < kAreas; area++)
            for (int level = 0; chips[area] && level <= 3; level++)
                chips[area]->Class(kLevels[level], severities[area] == level);
        panel->Class("hidden", std::ranges::max(severities) == 0);
    }
};
std::weak_ptr<Indicator> _instance;  // weak, since the screen that it is mounted on holds it

void OnPanelTapped() {
    if (repairForAll && repairForAll())
        return DialogUtil::ShowConfirmationDialog({"Repair your truck?", "Repair your truck?"},
                                                  [] {
                                                      const auto repair = repairForAll();
                                                      if (!repair) return;  // the match has ended meanwhile
                                                      repair();
                                                      SoundManager::Play("UPGRADE");
                                                  },
                                                  {"REPAIR", "REPAIR"});
    if (UIButtonDrive* controls = UIButtonDrive::Instance(); controls) controls->ShowRepairOffer();
}

}  // namespace

std::array<int, kAreas> Severities(std::span<const TruckFailure> failures) {
    std::array<int, kAreas> severities{};
    const auto mark = [&](Area area, int severity) { severities[area] = std::max(severities[area], std::min(severity, 3)); };
    for (const TruckFailure& failure : failures) {
        if (failure.id >= kFailureKinds) continue;
        const auto id = TruckFailureId(failure.id);
        const int stage = TruckFailureParam::Stage(failure.param);
        mark(kAreaOf[failure.id], stage + 1);
        if ((id == TruckFailureId::Wheel && stage >= 1) || (id == TruckFailureId::LinkRod && stage >= 3)) mark(Tyres, 3);
        if (id == TruckFailureId::AxleOff)
            for (Area area : {Drive, Tyres, Suspension}) mark(area, 3);
    }
    return severities;
}

std::function<void()> Mount(doc::Element& host) {
    const auto* markup = Assets::Load<doc::Markup>(kDocument);
    const auto panel = markup ? markup->CloneInto(host)->Find("damage-indicator") : nullptr;
    if (!panel) return [] {};

    auto indicator = std::make_shared<Indicator>();
    indicator->panel = panel;
    for (std::size_t area = 0; area < kAreas; area++) indicator->chips[area] = panel->Find(AreaNames[area]);
    panel->Tap(OnPanelTapped);
    indicator->pause = UIPause::onPause.Add([](bool) { NotifyDamaged(); });
    indicator->poll = panel->Every(kPollMs, NotifyDamaged);
    indicator->Refresh();
    _instance = indicator;
    return [indicator] {
        if (_instance.lock() == indicator) _instance.reset();
        indicator->pause.End();
        indicator->poll.Stop();
        indicator->panel->Remove();
    };
}

void NotifyDamaged() {
    if (const auto indicator = _instance.lock()) indicator->Refresh();
}

void Prewarm() { Assets::Load<doc::Markup>(kDocument); }

}  // namespace game::TruckDamageIndicator
