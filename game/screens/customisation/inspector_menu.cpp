#include "game/screens/customisation/inspector_menu.h"

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/scene/find.h"
#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/layout.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/tools/screen_pieces.h"
#include "game/screens/customisation/axles.h"
#include "game/screens/customisation/exhaust_effects.h"
#include "game/screens/customisation/flags.h"
#include "game/screens/customisation/lights.h"
#include "game/screens/customisation/paint.h"
#include "game/screens/customisation/part_colours.h"
#include "game/screens/customisation/suspension.h"
#include "game/screens/customisation/tarp_style.h"
#include "game/screens/customisation/tyres.h"
#include "game/screens/customisation/window.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

using Self = Reward_InspectorMenu;

void Self::OnStart() {
    flagsToggle->Set(Preferences::Int(REWARD_MENU_VISBILITY, 1) == 1);
    scrolled_ = scrollRect->changed.Add([this](Vec2) { AutoRewardToggle(); });
    InitializeRewardMenu();
}

void Self::SaveToggleState(bool state) { Preferences::Set(REWARD_MENU_VISBILITY, int(state)); }

SceneObject* Self::GetTargetTruck() const {
    if (targetTruck_) return targetTruck_.Get();
    return Generator::Trucks::playerTruck ? &Generator::Trucks::playerTruck->GetObject() : nullptr;
}

// ---- Building

void Self::Refresh() {
    if (auto* menu = Find::First<Self>(Inactive::Include)) menu->InitializeRewardMenu();
}

void Self::InitializeForTruck(SceneObject& truck) {
    targetTruck_ = &truck;
    InitializeRewardMenu();
}

void Self::InitializeRewardMenu() {
    for (Transform* row : content->GetTransform().Children()) Destroy(&row->GetObject());
    activeRewardMenus_.clear();
    header->GetObject().SetActive(false);
    building_ = BuildSections();  // this stops an earlier one that still waits
}

void Self::AddHeader(std::string_view title, canvas::Toggle& toggle) {
    HeaderContentUI& header = Instantiate(*this->header, &content->GetTransform());
    header.InitializeHeader({title, title});
    const Ref<canvas::RectTransform> place = header.Get<canvas::RectTransform>();
    toggle.GetObject().SetActive(true);
    activeRewardMenus_.emplace_back(&toggle, place, toggle.changed.Add([this, place](bool on) {
        if (on) snapping_ = ScrollSnapTo(place);
    }));
}

template <class T> void Self::CreateRewardMenu(SceneObject& truck, canvas::Toggle& toggle) {
    TruckReward* const part = truck.Get<T>(Where::Below);
    if (!part) return;
    truckReward_ = part;
    AddHeader(part->DisplayName(), toggle);
    part->CreateControlsUI(content->GetObject());
}

template <class A, class B>
void Self::CreateGroupedRewardMenu(SceneObject& truck, std::string_view title, canvas::Toggle& toggle) {
    TruckReward* const parts[] = {truck.Get<A>(Where::Below), truck.Get<B>(Where::Below)};
    if (parts[0] || parts[1]) AddHeader(title, toggle);
    for (TruckReward* part : parts)
        if (part) part->CreateControlsUI(content->GetObject());
}

Task<> Self::BuildSections() {
    co_await NextFrame(Life());
    if (!GetTargetTruck()) co_return;
    SceneObject& truck = *GetTargetTruck();
    CreateRewardMenu<Reward_Flag>(truck, *flagsToggle);
    CreateRewardMenu<Reward_Window>(truck, *windowToggle);
    CreateRewardMenu<Reward_NeonLights>(truck, *neonLightsToggle);
    CreateGroupedRewardMenu<Reward_Chassis, Reward_Axle>(truck, "Chassis Colors", *customChassisToggle);
    CreateRewardMenu<Reward_Tyres>(truck, *customTiresToggle);
    CreateRewardMenu<Reward_Tarp>(truck, *tarpToggle);
    CreateGroupedRewardMenu<Reward_ExhaustFlames, Reward_ExhaustSmoke>(truck, "Exhaust Effects", *exhaustFlamesToggle);
    CreateRewardMenu<Reward_CustomSuspension>(truck, *customSuspensionToggle);
    CreateRewardMenu<Reward_PartUpgradeColors>(truck, *partsColorToggle);
    CreateRewardMenu<Reward_PatrolLight>(truck, *patrolLightsToggle);
}

// ---- Scrolling

bool Self::IsDragged() const { return scrollRectDragState->isDragging || scrollBarDragState->isDragging; }

float Self::ScrollFocusPosition(const canvas::RectTransform& header) const {
    constexpr float kViewHeight = 1020;  // the height of the view in the template
    const float limit = std::max(content->Local().height - kViewHeight, 0.f);
    return std::min(limit, std::abs(header.GetTransform().LocalPosition().y + header.Local().height / 2));
}

Task<> Self::ScrollSnapTo(Ref<canvas::RectTransform> header) {
    co_await NextFrame(Life());
    if (IsDragged() || !header) co_return;
    if (truckReward_) truckReward_->OnDefaultCameraMode();
    canvas::RebuildLayout(*content);
    content->SetAnchored({content->Anchored().x, ScrollFocusPosition(*header)});
    scrollRect->StopMoving();
}

// Opens the section that is in view; its toggle switches the former one off.
void Self::AutoRewardToggle() {
    if (!IsDragged()) return;
    const float y = content->Anchored().y;
    const ActiveRewardMenu* reached = nullptr;
    for (const ActiveRewardMenu& section : activeRewardMenus_)
        if (y > ScrollFocusPosition(*section.header)) reached = &section;
    if (reached && !reached->toggle->On()) reached->toggle->Set(true);
}

void Self::Describe(Type<Self>& t) {
    t.Name("Reward_InspectorMenu").Base<Behaviour>();
    t.Field("m_flagsToggle", &Self::flagsToggle);
    t.Field("m_windowToggle", &Self::windowToggle);
    t.Field("m_neonLightsToggle", &Self::neonLightsToggle);
    t.Field("m_customChassisToggle", &Self::customChassisToggle);
    t.Field("m_customTiresToggle", &Self::customTiresToggle);
    t.Field("m_tarpToggle", &Self::tarpToggle);
    t.Field("m_exhaustFlamesToggle", &Self::exhaustFlamesToggle);
    t.Field("m_customSuspensionToggle", &Self::customSuspensionToggle);
    t.Field("m_partsColorToggle", &Self::partsColorToggle);
    t.Field("m_patrolLightsToggle", &Self::patrolLightsToggle);
    t.Field("m_content", &Self::content);
    t.Field("m_header", &Self::header);
    t.Field("m_scrollRect", &Self::scrollRect);
    t.Field("m_scrollRectDragState", &Self::scrollRectDragState);
    t.Field("m_scrollBarDragState", &Self::scrollBarDragState);
    t.Method("SaveToggleState", &Self::SaveToggleState);
}

}  // namespace game
