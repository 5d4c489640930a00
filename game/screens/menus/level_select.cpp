#include "game/screens/menus/level_select.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "game/data/store/championships.h"
#include "game/data/store/database.h"
#include "game/data/store/game_units.h"
#include "game/data/store/levels.h"
#include "game/data/store/player.h"
#include "game/data/store/upgrades.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/composite_format.h"
#include "game/screens/menus/level_backdrop.h"
#include "game/screens/menus/mode_toggle_config.h"
#include "game/shell/button_sound.h"
#include "game/shell/prizes.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using LevelSelect = SinglePlayerLevelSelectMenu;

static constexpr int kSortingOrder = 110;

LevelSelect& LevelSelect::Create(lint& selectedLevel, const TruckAsset& truck,
                                 std::function<void(std::string_view)> onButton) {
    auto& menu = Assets::Instantiate<LevelSelect>("UI/SinglePlayerLevelSelectMenu");
    menu.selectedLevel_ = &selectedLevel;
    menu.truck_ = &truck;
    menu.onButton_ = onButton;
    menu.closeHandler_ = menu.onClose.Add([onButton] { onButton("event_back"); });
    menu.Refresh();
    return menu;
}

void LevelSelect::EventBack() {
    singleEventLevelController_->Cleanup();
    onClose.Raise();
    Destroy(&GetObject());
}

// ---- What can be pressed

doc::PanelSettings* LevelSelect::CreatePanelSettings() { return &FrontEndPanel(kSortingOrder); }

bool LevelSelect::WireUI(doc::Element& root) {
    if (!root.Find("level-select") || !selectedLevel_) return false;
    WireButtons(root);
    WireToggles(root);
    FocusFollowsMouse(root);
    return true;
}

void LevelSelect::WireButtons(doc::Element& root) {
    const auto wire = [&](std::string_view name, std::function<void()> call) {
        WireClick(root.Find<doc::Button>(name), Tapped(std::move(call)));
    };
    wire("btnNextLevel", [this] { GotoNextLevel(); });
    wire("btnPreviousLevel", [this] { GotoPreviousLevel(); });
    wire("event_back", [this] { EventBack(); });
    for (const char* event :
         {"event_freestyle_button", "event_practice_button", "event_sidebyside_button", "event_drag_button"})
        wire(event, [this, event] { onButton_(event); });
}

void LevelSelect::WireToggles(doc::Element& root) {
    const auto wire = [&](std::string_view name, bool on, void (*store)(bool)) {
        const auto toggle = root.Find<doc::Toggle>(name);
        toggle->SetQuietly(on);
        WireValueChanged<bool>(toggle, [store](doc::Changed<bool>& change) {
            SoundManager::Play("TAP");
            store(change.now);
        });
    };
    using enum MechanicalFailureScope;
    wire("mechanicalFailuresToggle", MechanicalFailures::Enabled(SinglePlayer),
         [](bool on) { MechanicalFailures::SetEnabled(SinglePlayer, on); });
    const auto& modes = Config::Get<ModeToggleConfig>();
    wire("noWheelDamageToggle", modes.GetToggleData(ModeToggleConfig::kNoWheelDamage),
         [](bool on) { Config::Get<ModeToggleConfig>().SetToggleData(ModeToggleConfig::kNoWheelDamage, on); });
    wire("enableVehiclesToggle", modes.GetToggleData(ModeToggleConfig::kVehicles),
         [](bool on) { Config::Get<ModeToggleConfig>().SetToggleData(ModeToggleConfig::kVehicles, on); });
}

void LevelSelect::OnWired() {
    LoadTruckStats();
    ShowLevel(Selected());
}

void LevelSelect::OnUpdate() {
    if (!IsWired()) return;
    doc::Element& root = *Root();
    root.Class("loading", singleEventLevelController_->Loading());
    ShowKeyHints(root);
    const MenuKeys::Step step = keys_.Read();
    if (!ScreenIsFree()) return;
    if (const int turn = step.right + Swipe()) {
        SoundManager::Play("TAP");
        turn > 0 ? GotoNextLevel() : GotoPreviousLevel();
    } else if (step.down || !root.OnPanel()->Focused()) StepFocus(root, step.down);
}

// ---- From level to level

const LevelAsset& LevelSelect::Selected() const { return DatabaseAssets::LevelByIndex(selectedLevel_->Value()); }

void LevelSelect::GotoNextLevel() { LoadLevel(DatabaseAssets::LevelByIndex(selectedLevel_->Next())); }
void LevelSelect::GotoPreviousLevel() { LoadLevel(DatabaseAssets::LevelByIndex(selectedLevel_->Previous())); }
void LevelSelect::Refresh() { LoadLevel(Selected()); }

void LevelSelect::LoadLevel(const LevelAsset& level) {
    if (IsWired()) ShowLevel(level);
    singleEventLevelController_->LoadSingleEventLevel(level.prefab, Database::IsLevelUnlocked(level));
    LevelAsset::current = &level;
    Database::profile->level = level.oid;
    Database::SaveProfile();
}

void LevelSelect::ShowLevel(const LevelAsset& level) {
    doc::Element& root = *Root();
    const auto score = Database::GetFreestyleScore(level.oid);
    const auto drag = Database::FindBestDragResult(level.oid);
    const ChampionshipInfo* const series = Database::Championship(level.championship);
    WriteText(root, "levelName", level.levelName);
    WriteText(root, "series", series ? series->championshipName : "");
    WriteText(root, "firstPrize", CashText(Prizes::ForEvent(level, 1).Cash()));
    WriteText(root, "requiredHorsepower",
              level.requiredPower ? GameUnits::Power(std::to_string(level.requiredPower)) : "N/A");
    WriteText(root, "statPoints", score ? FormatNumber(score->points, "0,0") : "0");
    WriteText(root, "statTimeDrag", drag ? TimeHelperS::SSmmmDot(drag->Total()) : "-");

    const bool unlocked = Database::IsLevelUnlocked(level);
    const bool wasLocked = root.Find("gameModes")->Has("hidden");
    ShowElement(root, "gameModes", unlocked);
    ShowElement(root, "locked", !unlocked);
    ShowElement(root, "event_sidebyside_button", level.requiredPower > 0);
    root.Find("reqs")->Class("met", Database::FindTruckHorsePower(*truck_) >= level.requiredPower);
    ShowCareer();
    if (unlocked && wasLocked) root.Blur();  // the back button only had the focus because no other could be pressed
    StepFocus(root, 0);
}

// A lamp for each level: open, locked, or the one in view.
void LevelSelect::ShowCareer() {
    doc::Element& row = *Root()->Find("career");
    const auto& levels = Database::Levels();
    while (row.Children().size() < levels.size()) row.AddNew()->Class("pip");
    for (std::size_t i = 0; i < levels.size(); i++) {
        doc::Element& pip = *row.Children()[i];
        pip.Class("open", Database::IsLevelUnlocked(levels[i]));
        pip.Class("here", &levels[i] == &Selected());
        pip.Class("new-series", i > 0 && levels[i].championship != levels[i - 1].championship);
    }
}

void LevelSelect::LoadTruckStats() {
    WriteText(*Root(), "truckName", truck_->displayName);
    WriteText(*Root(), "horsepower", GameUnits::Power(std::to_string(Database::FindTruckHorsePower(*truck_))));
    WriteText(*Root(), "cash", CashText(Database::profile->cash()));
}

void LevelSelect::Describe(Type<LevelSelect>& t) {
    t.Name("SinglePlayerLevelSelectMenu").Base<UXMLController>();
    t.Field("m_singleEventLevelController", &LevelSelect::singleEventLevelController_);
}

}  // namespace game
