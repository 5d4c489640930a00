#include "game/ui/menus/reward_ads.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/control.h"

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
    visibility = legacy;
    SwitchObject(showButton);
    if (tap) tap->SetActive(!showAd);
    if (screenButton) screenButton->works = !showButton;
    OnTap(adFreeButton.Get(), std::move(action));
    OnTap(adCancelButton.Get(), std::move(cancel));
}

void UIRewardAds::Describe(Type<UIRewardAds>& t) {
    t.Name("UIRewardAds").Base<Menu>();
    t.Field("rewardKey", &UIRewardAds::rewardKey);
    t.Field("adFreeButton", &UIRewardAds::adFreeButton);
    t.Field("adCancelButton", &UIRewardAds::adCancelButton);
    t.Field("screenButton", &UIRewardAds::screenButton);
    t.Field("tap", &UIRewardAds::tap);
}

}  // namespace game
