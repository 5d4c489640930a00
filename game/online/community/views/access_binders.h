#pragma once

#include "game/online/community/views/common.h"

// What a screen offers, by who owns the content and who the player is. They hide buttons; rights are for the server to check.
namespace VYRGames::CommunityContent {

// Lets the owner delete and hide what he made, after a question.
class OwnerManageableContentBinder final : public BaseContentDataBinder<std::shared_ptr<IOwnerManageableContent>> {
public:
    std::string m_confirmDeleteLocalizationKey, m_confirmHideLocalizationKey, m_confirmUnhideLocalizationKey;
    engine::WiredEvent<bool> m_onBindCanBeDeleted, m_onBindCanBeHidden, m_onBindIsHidden;
    engine::WiredEvent<> m_onContentDeleted;

    void DeleteContent() { Delete(BoundContent()).Forget(); }
    void SetContentHidden(bool hidden) { Hide(BoundContent(), hidden).Forget(); }
    void ToggleContentHidden();

    static void Describe(engine::Type<OwnerManageableContentBinder>&);

private:
    using Managed = std::shared_ptr<IOwnerManageableContent>;

    void BindData(const Managed&) override;
    engine::Task<bool> OwnerConfirms(Managed, std::string questionKey);
    engine::Task<> Delete(Managed);
    engine::Task<> Hide(Managed, bool hidden);
};

class ContentOwnershipBinder final : public BaseContentDataBinder<std::shared_ptr<IOwnedByUser>> {
public:
    bool m_playerOwnsAnyUnownedContent = false;
    engine::WiredEvent<bool> m_onBindOwnedshipState;

    static void Describe(engine::Type<ContentOwnershipBinder>&);

private:
    void BindData(const std::shared_ptr<IOwnedByUser>&) override;
};

class LockedForClientBinder final : public BaseContentDataBinder<std::shared_ptr<ILockedForClient>> {
public:
    engine::WiredEvent<bool> m_onBindIsLocked;

    static void Describe(engine::Type<LockedForClientBinder>&);

private:
    void BindData(const std::shared_ptr<ILockedForClient>& content) override {
        m_onBindIsLocked.Raise(content && content->IsLocked());
    }
};

class AdminOnlyContentHelper final : public engine::Behaviour {
public:
    engine::WiredEvent<> m_onUserHasAdminPrivileges, m_onUserDoesNotHaveAdminPrivileges;

    void CheckAdminPermissions();

    void OnStart() override { CheckAdminPermissions(); }
    static void Describe(engine::Type<AdminOnlyContentHelper>&);
};

class SignedInOnlyContentHelper final : public engine::Behaviour {
public:
    engine::WiredEvent<> m_onUserIsSignedIn, m_onUserIsNotSignedIn;

    void CheckAdminPermissions();  // whether the session is validated

    void OnStart() override { CheckAdminPermissions(); }
    static void Describe(engine::Type<SignedInOnlyContentHelper>&);
};

}  // namespace VYRGames::CommunityContent
