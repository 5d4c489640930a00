#pragma once

#include "game/online/community/views/common.h"

// Shows or hides buttons depending on who owns the content and who the player is. This is only for convenience: the server
// checks the rights.
namespace game {

// Lets owners delete and hide what they made, after a question.
class OwnerManageableContentBinder final : public BaseContentDataBinder<std::shared_ptr<IOwnerManageableContent>> {
public:
    std::string confirmDeleteLocalizationKey, confirmHideLocalizationKey, confirmUnhideLocalizationKey;
    engine::WiredEvent<bool> onBindCanBeDeleted, onBindCanBeHidden, onBindIsHidden;
    engine::WiredEvent<> onContentDeleted;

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
    bool playerOwnsAnyUnownedContent = false;
    engine::WiredEvent<bool> onBindOwnedshipState;

    static void Describe(engine::Type<ContentOwnershipBinder>&);

private:
    void BindData(const std::shared_ptr<IOwnedByUser>&) override;
};

class LockedForClientBinder final : public BaseContentDataBinder<std::shared_ptr<ILockedForClient>> {
public:
    engine::WiredEvent<bool> onBindIsLocked;

    static void Describe(engine::Type<LockedForClientBinder>&);

private:
    void BindData(const std::shared_ptr<ILockedForClient>& content) override {
        onBindIsLocked.Raise(content && content->IsLocked());
    }
};

class AdminOnlyContentHelper final : public engine::Behaviour {
public:
    engine::WiredEvent<> onUserHasAdminPrivileges, onUserDoesNotHaveAdminPrivileges;

    void CheckAdminPermissions();

    void OnStart() override { CheckAdminPermissions(); }
    static void Describe(engine::Type<AdminOnlyContentHelper>&);
};

class SignedInOnlyContentHelper final : public engine::Behaviour {
public:
    engine::WiredEvent<> onUserIsSignedIn, onUserIsNotSignedIn;

    void CheckAdminPermissions();  // checks whether the player's session is validated

    void OnStart() override { CheckAdminPermissions(); }
    static void Describe(engine::Type<SignedInOnlyContentHelper>&);
};

}  // namespace game
