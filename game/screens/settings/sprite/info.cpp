#include "game/screens/settings/sprite/info.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/app/desktop.h"
#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/tween.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/core/version.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/scene/bounds.h"
#include "game/screens/settings/option_menu.h"
#include "game/screens/settings/privacy.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

// ---- The credits

static std::string Credits() {
    const auto document = Assets::Load<ui::doc::Markup>("UI/ui_info")->Clone();
    LocalizeTree(*document);
    std::string text;
    for (const auto& line : document->Find("credits")->FindAll<ui::doc::Label>()) {
        const bool isHeading = !line->Has("names");
        text += (isHeading ? "\n[#FFC53D]" : "[#F6EAD6]") + line->Get() + "\n";
    }
    return text;
}

UIInfo_Old& UIInfo_Old::Create() {
    UIInfo_Old& menu = Shown<UIInfo_Old>("ui_info");
    menu.At("credits").GetTransform().SetLocalPosition(menu.orgPosition_);
    UIOptionMenu::SetActiveMainContainer(false);
    return menu;
}

void UIInfo_Old::OnAwake() {
    ButtonMenu::OnAwake();
    const SceneObject& credits = At("credits");
    auto& text = *credits.Get<sprite::Label>();
    text.Set(Credits());
    constexpr float kScreen = 2;  // high: the last line must have left it
    up_ = std::max(1.7f * text.Size().y, text.Size().y + kScreen);
    orgPosition_ = credits.GetTransform().LocalPosition();
    At("version").Get<sprite::Label>()->Set(Version::Application().Full());

    const PrivacyConfig& pages = Config::Get<PrivacyConfig>();  // a page without an address gets no button
    At("privacy").SetActive(!pages.privacyUrl.empty());
    At("terms").SetActive(!pages.termsOfServiceUrl.empty());
    const auto leadsTo = [this](std::string_view button, void (*open)()) {
        OnTap(button, [this, open] { open(), OnEscapeKey(); });
    };
    leadsTo("privacy", &Privacy::OpenPrivacyPolicyUrl);
    leadsTo("terms", &Privacy::OpenTermsOfServiceUrl);
    OnTap("back", [this] { OnEscapeKey(); });
}

void UIInfo_Old::OnUpdate() {
    constexpr float kSpeed = 0.15f;  // units a second
    Transform& credits = At("credits").GetTransform();
    Vec3 at = credits.LocalPosition();
    at.y += kSpeed * Time::UnscaledDelta();
    if (at.y > orgPosition_.y + up_) at.y -= up_;
    credits.SetLocalPosition(at);
}

void UIInfo_Old::OnEscapeKey() {
    UIOptionMenu::SetActiveMainContainer(true);
    Destroy(&GetObject());
}

void UICredits::OnAwake() {
    const std::vector<Transform*> beside(GetTransform().Children().begin(), GetTransform().Children().end());
    for (Transform* row : beside)
        if (row != &list->GetTransform()) list->Add(row->GetObject());
}

// ---- A message

UIInfoPanel& UIInfoPanel::Create(std::string message, std::function<void()> OnClose) {
    UIInfoPanel& made = Assets::Instantiate<UIInfoPanel>("UI/ui_info_panel");
    Log::Info("[INFOPANEL] " + message);
    made.messageText->text = std::move(message);
    if (OnClose) made.onCloseAction.Add(std::move(OnClose)).Forget();
    SoundManager::Play("TAP");
    // It shrinks at once, then swings back to its size
    ui::Animate(*made.panel, 0.f, 1.f, {.seconds = 0.5f, .ease = ui::Ease::Linear, .realTime = true},
                [panel = made.panel.Get()](float t) {
                    const float swing = std::sin(3 * std::numbers::pi_v<float> * t) * (1 - t);
                    panel->GetTransform().SetLocalScale(Vec3::One() * (1 - 0.4f * swing));
                });
    return made;
}

void UIInfoPanel::OnAwake() { closeButton->clicked.Add(this, &UIInfoPanel::Close); }

void UIInfoPanel::Close() {
    onCloseAction.Raise();
    Destroy(&GetObject());
}

void OpenURLButton::Open() { Desktop::OpenAddress(url); }

// ---- What templates set

void UIInfo_Old::Describe(Type<UIInfo_Old>& t) { t.Name("UIInfo_Old").Base<ButtonMenu>(); }

void UICredits::Describe(Type<UICredits>& t) {
    t.Name("UICredits").Base<Behaviour>();
    t.Field("list", &UICredits::list);
}

void UIInfoPanel::Describe(Type<UIInfoPanel>& t) {
    t.Name("UIInfoPanel").Base<Behaviour>();
    t.Field("panel", &UIInfoPanel::panel);
    t.Field("messageText", &UIInfoPanel::messageText);
    t.Field("closeButton", &UIInfoPanel::closeButton);
}

void OpenURLButton::Describe(Type<OpenURLButton>& t) {
    t.Name("OpenURLButton").Base<Behaviour>();
    t.Field("url", &OpenURLButton::url);
    t.Method("Open", &OpenURLButton::Open);
}

}  // namespace game
