#include "game/driving/hud/signs.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/sprite/placement.h"
#include "game/driving/hud/start_lights.h"
#include "game/framework/core/delayed.h"
#include "game/framework/core/singleton.h"
#include "game/shell/generator.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

void UIProgress::Create(std::string_view text) {
    if (!instance_)
        instance_ = Generator::UI::CreateImmediate("ui_progress", "ui_progress", "ui_progress").Get<UIProgress>();
    SetProgress(0);
    SetMessage(text);
}
float UIProgress::Progress() { return instance_ ? instance_->progressBar->Value() : 0; }
void UIProgress::SetProgress(float share) {
    if (instance_) instance_->progressBar->Set(share);
}
void UIProgress::SetMessage(std::string_view text) {
    if (instance_) instance_->message->Set(text);
}

void UIPointToPoint::LeaveLights() {
    Delayed::Seconds(*this, UILightSimple::kStayGreen, [this] {
        constexpr float kMargin = 38;
        goals->offset.x = kMargin;
        goals->Apply();
    });
}

void UITrophyOld::Set(int val) {
    for (int each = 0; const auto& trophy : trophies) trophy->Hide(each++ != val);
}

UICameraOrtho& UICameraOrtho::Instance() { return FindOrCreate<UICameraOrtho>("UICameraOrtho"); }

// ---- What templates set

void UIProgress::Describe(Type<UIProgress>& t) {
    t.Name("UIProgress").Base<Behaviour>();
    t.Field("progressBar", &UIProgress::progressBar);
    t.Field("message", &UIProgress::message);
}

void UIPointToPoint::Describe(Type<UIPointToPoint>& t) {
    t.Name("UIPointToPoint").Base<Menu>();
    t.Field("timerHolder", &UIPointToPoint::timerHolder);
    t.Field("timer", &UIPointToPoint::timer);
    t.Field("objective1Text", &UIPointToPoint::objective1Text);
    t.Field("objective2Text", &UIPointToPoint::objective2Text);
    t.Field("objective3Text", &UIPointToPoint::objective3Text);
    t.Field("star1", &UIPointToPoint::star1);
    t.Field("star2", &UIPointToPoint::star2);
    t.Field("star3", &UIPointToPoint::star3);
    t.Field("goals", &UIPointToPoint::goals);
}

void UILocked::Describe(Type<UILocked>& t) {
    t.Name("UILocked").Base<Menu>();
    t.Field("message", &UILocked::message);
}

void UIMultiScores::Describe(Type<UIMultiScores>& t) {
    t.Name("UIMultiScores").Base<Menu>();
    t.Field("scores", &UIMultiScores::scores);
    t.Field("practiseLeavers", &UIMultiScores::practiseLeavers);
}

void UITrophyOld::Describe(Type<UITrophyOld>& t) {
    t.Name("UITrophyOld").Base<Behaviour>();
    t.Field("trophies", &UITrophyOld::trophies);
}

void UIScreenButton::Describe(Type<UIScreenButton>& t) {
    t.Name("UIScreenButton").Base<Menu>();
    t.Field("screenButton", &UIScreenButton::screenButton);
}

void UICameraOrtho::Describe(Type<UICameraOrtho>& t) { t.Name("UICameraOrtho").Base<Behaviour>(); }

}  // namespace game
