#include "game/screens/settings/info_menu.h"

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "game/framework/core/taken_actions.h"
#include "game/framework/core/version.h"
#include "game/framework/localization/document_texts.h"
#include "game/screens/settings/licenses_dialog.h"
#include "game/screens/settings/option_menu.h"
#include "game/screens/settings/privacy.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr float kOffScreenPosition = -760;  // the height at which the text comes in again
static constexpr float kGoneAfter = 1.2f;          // how far it rolls before that, in heights of the text

// A page without an address gets no button.
static bool HasPrivacyPolicy() { return !Config::Get<PrivacyConfig>().privacyUrl.empty(); }
static bool HasTermsOfService() { return !Config::Get<PrivacyConfig>().termsOfServiceUrl.empty(); }

UIInfo& UIInfo::Create() {
    auto& menu = Spawn<UIInfo>();
    menu.risen_ = 0;
    return menu;
}

bool UIInfo::WireUI(doc::Element& root) {
    credits_ = root.Find("credits");
    if (!credits_) return false;
    LocalizeTree(root);
    WriteText(root, "version", "v." + Version::Application().Full());
    ShowElement(root, "privacy", HasPrivacyPolicy());
    ShowElement(root, "terms", HasTermsOfService());

    const auto wire = [&](std::string_view button, std::function<void()> action) {
        WireClick(root.Find<doc::Button>(button), [action = std::move(action)] {
            SoundManager::Play("TAP");
            action();
        });
    };
    wire("privacy", &Privacy::OpenPrivacyPolicyUrl);
    wire("terms", &Privacy::OpenTermsOfServiceUrl);
    wire("licenses", &ThirdPartyLicensesDialog::Open);
    wire("info_back", [this] { Close(); });
    FocusFollowsMouse(root);
    UIOptionMenu::SetActiveMainContainer(false);
    return true;
}

void UIInfo::OnUnwire() {
    UIOptionMenu::SetActiveMainContainer(true);
    UXMLDialog::OnUnwire();
}

void UIInfo::OnUpdate() {
    if (!IsWired()) return;
    const TakenActions areOurs;
    Roll();
    doc::Element& root = *Root();
    ShowPadHints(root, PadHints());
    const MenuKeys::Step step = keys_.Read();
    if (TopModal() != this || TakeBackKey()) return;
    if (step.down || !root.OnPanel()->Focused()) StepFocus(root, step.down);
}

void UIInfo::Roll() {
    risen_ += scrollSpeed * Time::UnscaledDelta();
    if (risen_ > kGoneAfter * credits_->Layout().height) risen_ = kOffScreenPosition;
    credits_->Inline().Translate(doc::Shift{0.f, -risen_});
}

void UIInfo::Describe(Type<UIInfo>& t) { t.Name("UIInfo").Base<UXMLDialog>(); }

void UICreditsRoll::Fill(OptionList& list) {
    list.AddButton("VIEW CREDITS", &UIInfo::Create);
    if (HasPrivacyPolicy()) list.AddButton("PRIVACY POLICY", &Privacy::OpenPrivacyPolicyUrl);
    if (HasTermsOfService()) list.AddButton("TERMS OF SERVICE", &Privacy::OpenTermsOfServiceUrl);
}

}  // namespace game
