#include "game/online/community/views/access_binders.h"

#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/dialogs_cfg.h"
#include "game/online/backend/account.h"

using namespace engine;

namespace game {
namespace {

bool IsPlayers(const IOwnerManageableContent* content) {
    const auto* owned = dynamic_cast<const IOwnedByUser*>(content);
    return owned && ParseAccountAPI::MatchUserID(owned->OwnerUserID());
}

}  // namespace

void OwnerManageableContentBinder::BindData(const Managed& content) {
    using enum PublishedContentStateFlags;
    const auto state = content ? content->PublishState() : None;
    const bool owned = IsPlayers(content.get());
    onBindCanBeHidden.Raise(owned && Has(state, CanBeHidden));
    onBindCanBeDeleted.Raise(owned && Has(state, CanBeDeleted));
    onBindIsHidden.Raise(Has(state, Hidden));
}

void OwnerManageableContentBinder::ToggleContentHidden() {
    if (BoundContent()) SetContentHidden(!Has(BoundContent()->PublishState(), PublishedContentStateFlags::Hidden));
}

Task<bool> OwnerManageableContentBinder::OwnerConfirms(Managed content, std::string questionKey) {
    if (!IsPlayers(content.get()) || IsDestroyed()) co_return false;
    const auto answer = ConfirmDialogBuilder::Create(LanguageKey::FromData(questionKey)).BuildAwaitResult();
    co_return co_await answer == ConfirmDialogResult::Confirmed && !IsDestroyed();
}

Task<> OwnerManageableContentBinder::Delete(Managed content) {
    if (!co_await OwnerConfirms(content, confirmDeleteLocalizationKey)) co_return;
    const Response<> result = co_await Submitting(content->Delete(Life()), "deleting_content", "content_delete");
    if (!result.Success()) co_return;
    if (!IsDestroyed()) onContentDeleted.Raise();
    DialogUtil::ShowInfoDialog({"content_deleted", "Content deleted"});
}

Task<> OwnerManageableContentBinder::Hide(Managed content, bool hidden) {
    if (!co_await OwnerConfirms(content, hidden ? confirmHideLocalizationKey : confirmUnhideLocalizationKey)) co_return;
    const std::string screen = hidden ? "setting_content_hidden_True" : "setting_content_hidden_False";
    const Response<> result = co_await Submitting(content->SetHidden(hidden, Life()), screen, screen + "_");
    if (!result.Success()) co_return;
    DialogUtil::ShowInfoDialog(hidden ? LanguageKey("content_hidden", "Content hidden")
                                      : LanguageKey("content_unhidden", "Content removed from hidden"));
}

void ContentOwnershipBinder::BindData(const std::shared_ptr<IOwnedByUser>& content) {
    const std::string owner = content ? content->OwnerUserID() : "";
    onBindOwnedshipState.Raise(owner.empty() ? playerOwnsAnyUnownedContent : ParseAccountAPI::MatchUserID(owner));
}

void AdminOnlyContentHelper::CheckAdminPermissions() {
    (ParseAccountAPI::UserHasAdminPrivileges() ? onUserHasAdminPrivileges : onUserDoesNotHaveAdminPrivileges).Raise();
}

void SignedInOnlyContentHelper::CheckAdminPermissions() {
    (ParseAccountAPI::IsUserSessionValidated() ? onUserIsSignedIn : onUserIsNotSignedIn).Raise();
}

void OwnerManageableContentBinder::Describe(Type<OwnerManageableContentBinder>& t) {
    t.Name("VYRGames.CommunityContent.OwnerManageableContentBinder"), DescribeBinding(t);
    t.Field("m_confirmDeleteLocalizationKey", &OwnerManageableContentBinder::confirmDeleteLocalizationKey);
    t.Field("m_onBindCanBeDeleted", &OwnerManageableContentBinder::onBindCanBeDeleted);
    t.Field("m_onContentDeleted", &OwnerManageableContentBinder::onContentDeleted);
    t.Field("m_confirmHideLocalizationKey", &OwnerManageableContentBinder::confirmHideLocalizationKey);
    t.Field("m_confirmUnhideLocalizationKey", &OwnerManageableContentBinder::confirmUnhideLocalizationKey);
    t.Field("m_onBindIsHidden", &OwnerManageableContentBinder::onBindIsHidden);
    t.Field("m_onBindCanBeHidden", &OwnerManageableContentBinder::onBindCanBeHidden);
    t.Method("DeleteContent", &OwnerManageableContentBinder::DeleteContent);
    t.Method("SetContentHidden", &OwnerManageableContentBinder::SetContentHidden);
    t.Method("ToggleContentHidden", &OwnerManageableContentBinder::ToggleContentHidden);
}

void ContentOwnershipBinder::Describe(Type<ContentOwnershipBinder>& t) {
    t.Name("VYRGames.CommunityContent.ContentOwnershipBinder"), DescribeBinding(t);
    t.Field("m_playerOwnsAnyUnownedContent", &ContentOwnershipBinder::playerOwnsAnyUnownedContent);
    t.Field("m_onBindOwnedshipState", &ContentOwnershipBinder::onBindOwnedshipState);
}

void LockedForClientBinder::Describe(Type<LockedForClientBinder>& t) {
    t.Name("VYRGames.CommunityContent.LockedForClientBinder"), DescribeBinding(t);
    t.Field("m_onBindIsLocked", &LockedForClientBinder::onBindIsLocked);
}

void AdminOnlyContentHelper::Describe(Type<AdminOnlyContentHelper>& t) {
    t.Name("VYRGames.CommunityContent.AdminOnlyContentHelper").Base<Behaviour>();
    t.Field("m_onUserHasAdminPrivileges", &AdminOnlyContentHelper::onUserHasAdminPrivileges);
    t.Field("m_onUserDoesNotHaveAdminPrivileges", &AdminOnlyContentHelper::onUserDoesNotHaveAdminPrivileges);
    t.Method("CheckAdminPermissions", &AdminOnlyContentHelper::CheckAdminPermissions);
}

void SignedInOnlyContentHelper::Describe(Type<SignedInOnlyContentHelper>& t) {
    t.Name("VYRGames.CommunityContent.SignedInOnlyContentHelper").Base<Behaviour>();
    t.Field("m_onUserIsSignedIn", &SignedInOnlyContentHelper::onUserIsSignedIn);
    t.Field("m_onUserIsNotSignedIn", &SignedInOnlyContentHelper::onUserIsNotSignedIn);
    t.Method("CheckAdminPermissions", &SignedInOnlyContentHelper::CheckAdminPermissions);
}

}  // namespace game
