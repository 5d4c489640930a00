#pragma once

#include <string_view>
#include <vector>

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/scrolling.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

class HeaderContentUI;
class TruckReward;
class UIDragState;

// The areas of a truck in one list on a canvas, except its paint. Toggles lead to them, and follow the scrolling.
class Reward_InspectorMenu final : public engine::Behaviour {
public:
    static constexpr std::string_view REWARD_MENU_VISBILITY = "reward_menu_visibility";

    engine::Ref<canvas::Toggle> flagsToggle, windowToggle, neonLightsToggle, customChassisToggle, customTiresToggle,
        tarpToggle, exhaustFlamesToggle, customSuspensionToggle, partsColorToggle, patrolLightsToggle;
    engine::Ref<canvas::RectTransform> content;
    engine::Ref<HeaderContentUI> header;  // the template of a header, copied for each section
    engine::Ref<canvas::ScrollView> scrollRect;
    engine::Ref<UIDragState> scrollRectDragState, scrollBarDragState;

    // These empty the list at once, and fill it again in the next frame.
    void InitializeRewardMenu();
    void InitializeForTruck(engine::SceneObject& truck);
    static void Refresh();  // refreshes the menu, if there is one

    // The player's truck, unless the menu was given another; nullptr: there is none
    engine::SceneObject* GetTargetTruck() const;
    void SaveToggleState(bool state);

    void OnStart() override;
    static void Describe(engine::Type<Reward_InspectorMenu>&);

private:
    struct ActiveRewardMenu {
        engine::Ref<canvas::Toggle> toggle;
        engine::Ref<canvas::RectTransform> header;
        engine::Subscription toggled;
    };

    engine::Task<> BuildSections();
    template <class T> void CreateRewardMenu(engine::SceneObject& truck, canvas::Toggle&);
    template <class A, class B>
    void CreateGroupedRewardMenu(engine::SceneObject& truck, std::string_view title, canvas::Toggle&);
    void AddHeader(std::string_view title, canvas::Toggle&);

    bool IsDragged() const;
    engine::Task<> ScrollSnapTo(engine::Ref<canvas::RectTransform> header);
    float ScrollFocusPosition(const canvas::RectTransform& header) const;
    void AutoRewardToggle();

    engine::Ref<engine::SceneObject> targetTruck_;
    engine::Ref<TruckReward> truckReward_;  // any area of the truck; it is only used to turn the camera back
    std::vector<ActiveRewardMenu> activeRewardMenus_;
    engine::Task<> building_, snapping_;
    engine::Subscription scrolled_;
};

}  // namespace game
