#pragma once

#include <string>

#include "engine/scene/wired_event.h"
#include "game/framework/core/config.h"
#include "game/framework/ui/user_interface.h"

namespace game {

// Where the privacy policy and the terms of service stand. While both are empty there is nothing to accept.
class PrivacyConfig final : public Config {
public:
    std::string privacyUrl, termsOfServiceUrl;

    static void Describe(engine::Type<PrivacyConfig>&);
};

namespace Privacy {
std::string QueryString();  // tells the pages which game asks, and in which language
std::string PrivacyUrl();
std::string TermsOfServiceUrl();
void OpenPrivacyPolicyUrl();  // opens the page in the browser
void OpenTermsOfServiceUrl();
}  // namespace Privacy

// Covers the start of the game until the first mode stands. On the very first start it waits until the player accepts.
class TermsConfirmationMenuUI final : public UI {
public:
    engine::Ref<canvas::Label> debugId;
    engine::Ref<canvas::Button> accept, privacyPolicyButton, termsOfServiceButton, helpButton;
    engine::Ref<engine::SceneObject> bubble, loading;  // the question; what is shown after it
    engine::WiredEvent<> onClick;                      // raised when the game may go on

    void OnClick();

    void OnStart() override;
    void OnUpdate() override;
    static void Describe(engine::Type<TermsConfirmationMenuUI>&);

private:
    engine::Task<void> StartGame();

    std::vector<engine::Subscription> buttons_;
};

}  // namespace game
