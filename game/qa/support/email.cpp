#include "game/qa/support/email.h"

#include "engine/assets/preferences.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialogs_cfg.h"
#include "game/framework/util/trim.h"

using namespace engine;

namespace game {

bool MayBeAddress(const std::string& typed) {
    const std::string_view text = Trim(typed);
    const std::size_t at = text.find('@');
    return text.empty() || (at != 0 && at + 1 < text.size() && at == text.rfind('@') && text.size() <= 320 &&
                            text.find_first_of(" \t\r\n") == text.npos);
}

Task<> OfferEmail() {
    constexpr const char* kAsked = "qz_feedback_email_asked";
    if (Preferences::Int(kAsked) == 1) co_return;
    Preferences::Set(kAsked, 1);
    const Promise<> closed;
    auto builder = TextInputDialogBuilder::Create(
        &MayBeAddress,
        {"qa_email_prompt",
         "Want updates when the team replies?\n\nOptional — we'll only email you when someone posts a reply."});
    builder.WithAssetKey(DialogsCfg::TextInputDialogAsset()).WithPlaceholderText(LanguageKey::Raw("anna@example.com"));
    builder.WithCancelKey({"Skip", "Skip"}).WithEnterKey({"Save", "Save"});
    builder.WithEnterCallback([](std::string address) {
        if (const std::string_view text = Trim(address); !text.empty()) Preferences::Set(kSupportEmail, text);
        Preferences::Save();
    });
    // Also called if the dialog was closed together with its scene.
    builder.WithDialogCloseCallback([closed] { closed.TrySet(); });
    if (builder.Build()) co_await closed;
}

}  // namespace game
