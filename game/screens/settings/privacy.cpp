#include "game/screens/settings/privacy.h"

#include <fmt/format.h>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/preferences.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/core/version.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/util/engine_id.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

static constexpr const char* kAccepted = "privacy_accepted";

// ---- The pages

std::string Privacy::QueryString() {
    const std::string& identifier = Application::Info().identifier;
    return fmt::format("?bundleIdentifier={}&language={}", identifier.substr(identifier.rfind('.') + 1),
                       Language::ISOCode());
}
std::string Privacy::PrivacyUrl() { return Config::Get<PrivacyConfig>().privacyUrl + QueryString(); }
std::string Privacy::TermsOfServiceUrl() { return Config::Get<PrivacyConfig>().termsOfServiceUrl + QueryString(); }
void Privacy::OpenPrivacyPolicyUrl() { Desktop::OpenAddress(PrivacyUrl()); }
void Privacy::OpenTermsOfServiceUrl() { Desktop::OpenAddress(TermsOfServiceUrl()); }

void PrivacyConfig::Describe(Type<PrivacyConfig>& t) {
    t.Name("VYRFramework.PrivacyConfig").Base<Config>();
    t.Field("privacyUrl", &PrivacyConfig::privacyUrl);
    t.Field("termsOfServiceUrl", &PrivacyConfig::termsOfServiceUrl);
}

// ---- The screen

void TermsConfirmationMenuUI::OnStart() {
    GetObject().KeepAcrossLoads();
    const Version& version = Version::Application();
    debugId->text = fmt::format("{} {} {}", version.Full(), version.branch, EngineID::ShortID());

    const auto& pages = Config::Get<PrivacyConfig>();
    const bool asks = Preferences::Int(kAccepted) != 1 && !(pages.privacyUrl.empty() && pages.termsOfServiceUrl.empty());
    if (!asks) return void(StartRoutine(StartGame()));
    bubble->SetActive(true);
    loading->SetActive(false);
    buttons_.push_back(accept->clicked.Add([this] { OnClick(); }));
    buttons_.push_back(privacyPolicyButton->clicked.Add(&Privacy::OpenPrivacyPolicyUrl));
    buttons_.push_back(termsOfServiceButton->clicked.Add(&Privacy::OpenTermsOfServiceUrl));
    buttons_.push_back(helpButton->clicked.Add([] { Snagwire::RequestHelp(); }));
}

// Asked in each frame, since the part that answers only starts after this screen.
void TermsConfirmationMenuUI::OnUpdate() { helpButton->GetObject().SetActive(bool(Snagwire::RequestHelp)); }

void TermsConfirmationMenuUI::OnClick() {
    Preferences::Set(kAccepted, 1);
    Preferences::Save();
    StartRoutine(StartGame());
}

Task<> TermsConfirmationMenuUI::StartGame() {
    bubble->SetActive(false);
    loading->SetActive(true);
    onClick.Raise();
    co_await Until([] { return GameModeMachine::Instance() && !GameModeMachine::loading; });
    Destroy();
}

void TermsConfirmationMenuUI::Describe(Type<TermsConfirmationMenuUI>& t) {
    using T = TermsConfirmationMenuUI;
    t.Name("VYRFramework.TermsConfirmationMenuUI").Base<UI>();
    t.Field("debugId", &T::debugId);
    t.Field("accept", &T::accept);
    t.Field("privacyPolicyButton", &T::privacyPolicyButton);
    t.Field("termsOfServiceButton", &T::termsOfServiceButton);
    t.Field("helpButton", &T::helpButton);
    t.Field("bubble", &T::bubble);
    t.Field("loading", &T::loading);
    t.Field("m_onClick", &T::onClick);
}

}  // namespace game
