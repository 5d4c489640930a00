#include "game/shell/services/reward_ads.h"

#include <cmath>

#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"

using namespace engine;

namespace game {

static void OnTap(ui::sprite::Control* button, std::function<void()> action) {
    if (!button) return;
    button->input = [action = std::move(action)](const ui::sprite::Input& input) {
        if (const auto run = action; run && input.gesture == ui::sprite::Gesture::Tap) run();  // it may set up anew
    };
}

void UIRewardAds::SetUp(bool showButton, bool showAd, std::function<void()> action, std::function<void()> cancel,
                        bool legacy) {
    SetUpFree(showButton, showAd, action, action, std::move(cancel), legacy);
}

void UIRewardAds::SetUpFree(bool showButton, bool showAd, std::function<void()> action, std::function<void()> actionFree,
                            std::function<void()> cancel, bool legacy) {
    visibility_ = legacy;
    SwitchObject(showButton);
    if (tap) tap->SetActive(!showAd);
    if (screenButton) screenButton->works = !showButton;
    if (adRewardText) adRewardText->SetActive(true);
    for (const auto& notice : {adNoInternetText, adWaitingText})
        if (notice) notice->SetActive(false);
    if (legacy && adButton) adButton->GetObject().SetActive(false);
    if (legacy && adFreeButton) adFreeButton->GetObject().SetActive(true);
    OnTap(adButton.Get(), std::move(action));
    OnTap(adFreeButton.Get(), std::move(actionFree));
    OnTap(adCancelButton.Get(), std::move(cancel));
}

UIRewardAds* UIRewardAds::Instance() { return Find::First<UIRewardAds>(); }

bool UIRewardAds::Interactable() const { return adButton && adButton->works; }

void UIRewardAds::SetInteractable(bool on) {
    for (const auto& button : {adButton, adFreeButton})
        if (button) button->works = on;
}

void UIPreAdvertTimer::StartTimer(float seconds) {
    GetObject().SetActive(true);
    countdown_ = CountDown(seconds + BUTTON_UNAVAILABLE_TIME);
}

Task<> UIPreAdvertTimer::CountDown(float seconds) {
    for (; seconds > 0; seconds -= Time::UnscaledDelta()) {
        timerRemaining->Set(std::to_string(int(std::ceil(seconds))));
        co_await NextFrame(Life());
    }
    timerRemaining->Set("0");
}

void UIPreAdvertTimer::Describe(Type<UIPreAdvertTimer>& t) {
    t.Name("UIPreAdvertTimer").Base<Menu>();
    t.Field("timerRemaining", &UIPreAdvertTimer::timerRemaining);
}

void UIRewardAds::Describe(Type<UIRewardAds>& t) {
    t.Name("UIRewardAds").Base<Menu>();
    t.Field("rewardKey", &UIRewardAds::rewardKey);
    t.Field("adRewardText", &UIRewardAds::adRewardText);
    t.Field("adNoInternetText", &UIRewardAds::adNoInternetText);
    t.Field("adWaitingText", &UIRewardAds::adWaitingText);
    t.Field("adButton", &UIRewardAds::adButton);
    t.Field("adFreeButton", &UIRewardAds::adFreeButton);
    t.Field("adCancelButton", &UIRewardAds::adCancelButton);
    t.Field("screenButton", &UIRewardAds::screenButton);
    t.Field("tap", &UIRewardAds::tap);
}

}  // namespace game
