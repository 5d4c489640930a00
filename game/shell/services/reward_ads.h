#pragma once

#include <functional>
#include <string>

#include "engine/core/task.h"
#include "game/framework/ui/menu.h"

namespace engine::ui::sprite {
class Control;
}

namespace game {

// An offer on an end screen: take it, or leave it. So far only for sprite menus. While it stands, the screen takes no tap.
class UIRewardAds final : public Menu {
public:
    std::string rewardKey;  // of the advert that belongs to it
    engine::Ref<engine::ui::sprite::Control> adButton, adFreeButton, adCancelButton;
    engine::Ref<engine::SceneObject> adRewardText, adNoInternetText, adWaitingText;
    engine::Ref<engine::ui::sprite::Control> screenButton;  // of the screen that it stands on
    engine::Ref<engine::SceneObject> tap;                   // its hint that a tap goes on

    void SetUp(bool showButton, bool showAd, std::function<void()> action, std::function<void()> cancel, bool legacy);
    void SetUpFree(bool showButton, bool showAd, std::function<void()> action, std::function<void()> actionFree,
                   std::function<void()> cancel, bool legacy);  // the way without an advert has an action of its own

    static UIRewardAds* Instance();  // an active one; nullptr: none
    bool Interactable() const;
    void SetInteractable(bool);  // off while an advert loads

    void OnAwake() override {}  // it is not among the menus that are known by name
    static void Describe(engine::Type<UIRewardAds>&);
};

// Counts the seconds down to an advert.
class UIPreAdvertTimer final : public Menu {
public:
    static constexpr float BUTTON_UNAVAILABLE_TIME = 0.5f;  // seconds, added

    engine::Ref<engine::ui::sprite::Label> timerRemaining;

    void StartTimer(float seconds);
    void StopTimer() { countdown_.Stop(); }

    static void Describe(engine::Type<UIPreAdvertTimer>&);

private:
    engine::Task<> CountDown(float seconds);

    engine::Task<> countdown_;
};

}  // namespace game
