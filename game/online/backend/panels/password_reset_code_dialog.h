#pragma once

#include <optional>
#include <string>

#include "game/framework/localization/language_key.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// Takes the code that was mailed, or that the server's operator tells, and a new password twice. Once the server has accepted
// them, that password is its result:
//     const std::string password = co_await PasswordResetCodeDialog::Open(email, ask).WaitForResult<std::string>();
class PasswordResetCodeDialog final : public UXMLDialog {
public:
    static PasswordResetCodeDialog& Open(std::string email,
                                         std::optional<std::string> ask);  // see RequestPasswordResetAsync

    static void Describe(engine::Type<PasswordResetCodeDialog>&);

private:
    int PanelSortingOrder() const override { return 32755; }  // above the login menu
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    engine::Task<> Submit();
    engine::Task<> Resend();
    void Say(const LanguageKey&);

    std::string email_;
    std::optional<std::string> ask_;
    engine::Task<> request_;
    engine::Subscription otherServer_;
};

}  // namespace game
