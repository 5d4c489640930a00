#include "game/replay/viewer/share_dialog.h"

#include "engine/input/screen.h"
#include "engine/types/type.h"
#include "engine/ui/doc/basics.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/backend/account.h"
#include "game/replay/library/sharing.h"
#include "game/replay/session/replay_session.h"

using namespace engine;

namespace game {

void ReplayShareDialog::Open(const ReplayLibrary::StoredReplay& replay) { Spawn<ReplayShareDialog>().replay_ = replay; }
void ReplayShareDialog::Open(const ReplayRecording::Shared& recording) { Spawn<ReplayShareDialog>().recording_ = recording; }

bool ReplayShareDialog::WireUI(doc::Element& root) {
    if (!root.Find("card") || !root.Find<doc::Label>("code")) return false;
    LocalizeTree(root);
    for (const char* close : {"login-cancel-btn", "decline-btn", "done-btn"})
        WireClick(root.Find<doc::Button>(close), [this] { Close(); });
    WireClick(root.Find<doc::Button>("login-btn"), [this] {
        ParseAccountAPI::OpenLoginMenu("", [this, self = Ref(this)] {
            if (self && !IsClosing() && ReplayLibrary::CanShare()) BeginShare();
        });
    });
    WireClick(root.Find<doc::Button>("accept-btn"), [this] { AcceptTermsAsync().Forget(); });
    for (const char* copy : {"copy-btn", "post-btn"})
        WireClick(root.Find<doc::Button>(copy), [this, copy] {
            Screen::SetClipboard(copy == std::string_view("post-btn") ? replay_.url : replay_.code);
            ShowCopied(copy);
        });
    return true;
}

void ReplayShareDialog::OnWired() {
    UXMLDialog::OnWired();
    ReplayLibrary::CanShare() ? BeginShare() : SetState("is-login");
}

void ReplayShareDialog::BeginShare() {
    if (recording_) {
        const bool isLast = recording_ == ReplaySession::LastRecording();
        const auto stored = ReplayLibrary::Store(recording_, isLast ? ReplaySession::LastThumbnail() : Span());
        if (!stored.Success()) return Fail(stored);
        replay_ = stored.Value();
        recording_.reset();
    }
    ShareAsync().Forget();
}

Task<> ReplayShareDialog::ShareAsync() {
    using ReplayLibrary::ShareResult;
    SetState("is-busy");
    const bool goesOut = co_await OnlineChat::MayPublish();
    if (IsDestroyed() || IsClosing()) co_return;
    if (!goesOut) co_return Close();
    const auto shared = co_await ReplayLibrary::ShareAsync(replay_);
    if (IsDestroyed() || IsClosing()) co_return;
    if (!shared.Success()) co_return Fail(shared);
    if (shared.Value() == ShareResult::TermsRequired) co_return SetState("is-consent");
    if (shared.Value() == ShareResult::LevelNotPublished) {
        Close();
        DialogUtil::ShowInfoDialog(
            {"replay_share_level_here",
             "Nobody else could watch this replay: its level is on this machine only. Publish the level, "
             "drive there again, and share that run."});
        co_return;
    }
    if (shared.Value() == ShareResult::StorageFull) {
        Close();
        DialogUtil::ShowInfoDialog(
            {"replay_share_storage_full",
             "No room to share this replay: your online storage is full of bookmarked replays. Remove a "
             "bookmark or delete one, then try again."});
        co_return;
    }
    replay_ = ReplayLibrary::Find(replay_.replayId).value_or(replay_);
    DialogRoot()->Find<doc::Label>("code")->Set(replay_.code);
    ShowCopied("");
    SetState("is-code");
}

Task<> ReplayShareDialog::AcceptTermsAsync() {
    SetState("is-busy");
    const Response<> accepted = co_await ReplayLibrary::AcceptTermsAsync();
    if (IsDestroyed() || IsClosing()) co_return;
    if (!accepted.Success()) co_return Fail(accepted);
    ShareAsync().Forget();
}

void ReplayShareDialog::ShowCopied(std::string_view copied) {
    for (const auto& [name, text] : {std::pair("copy-btn", "replay_share_copy"), {"post-btn", "replay_share_copy_link"}}) {
        const auto button = DialogRoot()->Find<doc::Button>(name);
        button->Class("is-copied", copied == name);
        button->Set(Language::GetTranslation(LanguageKey::FromData(copied == name ? "replay_share_copied" : text)));
    }
    FindElement("post-btn")->Class("hidden", replay_.url.empty());
}

void ReplayShareDialog::SetState(std::string_view state) {
    constexpr std::pair<const char*, const char*> kStates[] = {
        {"is-login", "login-btn"}, {"is-busy", ""}, {"is-consent", "accept-btn"}, {"is-code", "copy-btn"}};
    for (const auto& [each, first] : kStates) {
        FindElement("card")->Class(each, each == state);
        if (each == state && *first) FindElement(first)->Focus();
    }
}

void ReplayShareDialog::Fail(const Response<>& failure) {
    const std::string id = !replay_.replayId.empty() ? replay_.replayId : recording_ ? recording_->meta.id : "";
    Close();
    DialogUtil::ShowReportableError({"replay_share_failed", "Couldn't share the replay."}, failure, "Replay share " + id);
}

void ReplayShareDialog::Describe(Type<ReplayShareDialog>& t) { t.Name("ReplayShareDialog").Base<UXMLDialog>(); }

}  // namespace game
