#include "game/screens/social/admin_panel.h"

#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/impersonation.h"

using namespace engine;

namespace game {

bool AdminPanel::WireUI(doc::Element& root) {
    if (!root.Find("ap-start") || !root.Find("ap-active")) return false;
    WireClick(root.Find<doc::Button>("ap-close"), [this] { Close(); });
    WireClick(root.Find<doc::Button>("ap-go"), [this] { StartRoutine(OnGo()); });
    WireClick(root.Find<doc::Button>("ap-stop"), [this] { StartRoutine(OnStop()); });
    for (const char* name : {"ap-active-name", "ap-status"}) root.Find<doc::Label>(name)->SetMarkup(false);
    RefreshView();
    return true;
}

void AdminPanel::OnUnwire() {
    cts_.Request();
    UXMLDialog::OnUnwire();
}

void AdminPanel::RefreshView() {
    const bool active = ParseAccountAPI::IsImpersonating();
    ShowElement(*Root(), "ap-start", !active);
    ShowElement(*Root(), "ap-active", active);
    WriteText(*Root(), "ap-active-name", "Impersonating " + ParseAccountAPI::ImpersonatedUsername());
    SetBusy(false, "");
}

void AdminPanel::SetBusy(bool busy, std::string_view status) {
    for (const char* name : {"ap-go", "ap-stop", "ap-target", "ap-reason"}) Root()->Find(name)->Enable(!busy);
    WriteText(*Root(), "ap-status", status);
}

static std::string WhyNot(const std::exception_ptr& failure, const char* otherwise) {
    const std::string message = failure ? MessageOf(failure) : "";
    return message.empty() ? otherwise : message;
}

Task<> AdminPanel::OnGo() {
    const std::string target(Trim(Root()->Find<doc::TextField>("ap-target")->Value()));
    if (target.empty()) co_return SetBusy(false, "Enter a username or email.");
    SetBusy(true, "Starting impersonation…");
    const std::string typed(Trim(Root()->Find<doc::TextField>("ap-reason")->Value()));
    const auto reason = typed.empty() ? std::nullopt : std::optional(typed);
    const auto answer = co_await ParseAccountAPI::BeginImpersonationAsync(target, reason, cts_.Token());
    if (answer.Success()) RefreshView();
    else SetBusy(false, WhyNot(answer.Exception(), "Impersonation failed."));
}

Task<> AdminPanel::OnStop() {
    SetBusy(true, "Restoring your account…");
    const auto answer = co_await ParseAccountAPI::EndImpersonationAsync(cts_.Token());
    if (answer.Success()) Close();
    else SetBusy(false, WhyNot(answer.Exception(), "Your account could not be restored."));
}

void AdminPanel::Describe(Type<AdminPanel>& t) { t.Name("AdminPanel").Base<UXMLDialog>(); }

}  // namespace game
