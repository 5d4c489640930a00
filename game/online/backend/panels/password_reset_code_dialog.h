#pragma once

#include <string>

#include "game/framework/ui/uxml_dialog.h"

namespace game {

// Takes the code that was mailed, and a new password twice. Once the server has accepted them, that password is its result:
//     const std::string password = co_await PasswordResetCodeDialog::Open(email).WaitForResult<std::string>();
class PasswordResetCodeDialog final : public UXMLDialog {
public:
    static PasswordResetCodeDialog& Open(std::string email);

    static void Describe(engine::Type<PasswordResetCodeDialog>&);

private:
    int PanelSortingOrder() const override { return 32755; }  // above the login menu
    bool WireUI(doc::Element& root) override;
    engine::Task<> Submit();
    engine::Task<> Resend();
    void Say(std::string_view key);

    std::string email_;
    engine::Task<> request_;
};

}  // namespace game
