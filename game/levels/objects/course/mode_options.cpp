#include "game/levels/objects/course/mode_options.h"

#include "engine/assets/preferences.h"
#include "engine/core/wait.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/levels/objects/data_component.h"

namespace game {

static std::map<std::string, ModeOptionsData, std::less<>> _persistentCache;

void ModeOptionsCache::SavePersistentData(std::string gamemodeTag, ModeOptionsData options) {
    _persistentCache.insert_or_assign(std::move(gamemodeTag), std::move(options));
}

const ModeOptionsData* ModeOptionsCache::GetPersistentData(std::string_view gamemodeTag) {
    const auto found = _persistentCache.find(gamemodeTag);
    return found == _persistentCache.end() ? nullptr : &found->second;
}

void ModeOptions::Describe(Type<ModeOptions>& t) { t.Name("ModeOptions").Base<BaseInspectableData>(); }

// ---- Drag races

void DragraceModeOptions::OnAwake() {
    onEnabledProperty_ = true;
    leftSideOptionsToggle_ = Preferences::Int("LeftSideLane") == 1;
    rightSideOptionsToggle_ = Preferences::Int("RightSideLane") == 1;
}

void DragraceModeOptions::Choose(bool& lane, bool& other, bool chosen) {
    lane = chosen;
    if (!chosen) return;
    other = false;
    if (onEnabledProperty_ && ActiveAndEnabled()) StartRoutine(RefreshUI());
}

Task<> DragraceModeOptions::RefreshUI() {
    co_await NextFrame();
    ApplyPropertyChanges();
}

void DragraceModeOptions::ApplyPropertyChanges() {
    if (!onEnabledProperty_) return;
    Preferences::Set("RightSideLane", int(rightSideOptionsToggle_));
    Preferences::Set("LeftSideLane", int(leftSideOptionsToggle_));
    Preferences::Save();
}

void DragraceModeOptions::CreateControlsUI(SceneObject& parent) {
    ToggleGroupProperty(*this, "Left Side", "ModeOptionOne", "DragRaceSide", parent);
    ToggleGroupProperty(*this, "Right Side", "ModeOptiontwo", "DragRaceSide", parent);
}

void DragraceModeOptions::OnDestroy() {
    ModeOptions::OnDestroy();
    onEnabledProperty_ = false;
    ModeOptionsData options{GamemodeTag()};
    options.SetProperty("DragModeOptionOne", leftSideOptionsToggle_);
    options.SetProperty("DragModeOptiontwo", rightSideOptionsToggle_);
    ModeOptionsCache::SavePersistentData(GamemodeTag(), std::move(options));
}

void DragraceModeOptions::Describe(Type<DragraceModeOptions>& t) {
    t.Name("DragraceModeOptions").Base<ModeOptions>();
    t.Field("LeftSideOptionsToggle", &DragraceModeOptions::leftSideOptionsToggle_).With(Saveable{"LeftSideLane"});
    t.Field("RightSideOptionsToggle", &DragraceModeOptions::rightSideOptionsToggle_).With(Saveable{"RightSideLane"});
    t.Property("ModeOptionOne", &DragraceModeOptions::ModeOptionOne, &DragraceModeOptions::SetModeOptionOne);
    t.Property("ModeOptiontwo", &DragraceModeOptions::ModeOptiontwo, &DragraceModeOptions::SetModeOptiontwo);
}

// ---- Free roam

void FreeroamModeOptions::OnAwake() {
    onEnabledProperty_ = true;
    wheelOptionsToggle = Preferences::Int("WheelDamageEnabled") == 1;
}

void FreeroamModeOptions::ApplyPropertyChanges() {
    if (!onEnabledProperty_) return;
    Preferences::Set("WheelDamageEnabled", int(wheelOptionsToggle));
    Preferences::Save();
}

void FreeroamModeOptions::CreateControlsUI(SceneObject& parent) {
    ToggleProperty(*this, "wheel_damage_enabled", "m_wheelOptionsToggle", parent);
}

void FreeroamModeOptions::OnDestroy() {
    ModeOptions::OnDestroy();
    onEnabledProperty_ = false;
    ModeOptionsData options{GamemodeTag()};
    options.SetProperty("FreeroamModeOptionOne", wheelOptionsToggle);
    ModeOptionsCache::SavePersistentData(GamemodeTag(), std::move(options));
}

void FreeroamModeOptions::Describe(Type<FreeroamModeOptions>& t) {
    t.Name("FreeroamModeOptions").Base<ModeOptions>();
    t.Field("m_wheelOptionsToggle", &FreeroamModeOptions::wheelOptionsToggle).With(Saveable{"WheelOptionsKey"});
}

// ---- Mechanical failures

void MechanicalFailuresModeOptions::OnAwake() {
    mechanicalFailures = MechanicalFailures::Enabled(MechanicalFailureScope::SinglePlayer);
}

void MechanicalFailuresModeOptions::ApplyPropertyChanges() {
    MechanicalFailures::SetEnabled(MechanicalFailureScope::SinglePlayer, mechanicalFailures);
}

void MechanicalFailuresModeOptions::CreateControlsUI(SceneObject& parent) {
    ToggleProperty(*this, "mechanical_failures", "m_mechanicalFailures", parent);
}

void MechanicalFailuresModeOptions::Describe(Type<MechanicalFailuresModeOptions>& t) {
    t.Name("MechanicalFailuresModeOptions").Base<ModeOptions>();
    t.Field("m_mechanicalFailures", &MechanicalFailuresModeOptions::mechanicalFailures);
}

}  // namespace game
