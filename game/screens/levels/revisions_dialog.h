#pragma once

#include "game/screens/levels/store_dialog.h"

namespace game {

// The player chooses one of a level's revisions.
class RevisionsDialog final : public StoreDialog {
public:
    // `forceNoActiveRevision`: where the level has no active one, the newest does not count as that. `publishedOnly`: its owner,
    // too, chooses only from what everybody can play.
    static RevisionsDialog& Create(HeldLevel, LanguageKey applyCaption, bool showConfirmDialog, bool forceNoActiveRevision,
                                   std::function<void(std::string revisionId)> onRevisionChanged,
                                   bool publishedOnly = false);

    static void Describe(engine::Type<RevisionsDialog>&);

private:
    void Fill() override;
    engine::Task<> List(int count);
    void OnApplyChangesButtonPressed();
    void ApplyChanges();

    HeldLevel level_;
    LanguageKey caption_;
    std::string activeId_, selectedId_;
    bool showConfirmDialog_ = false, forceNoActiveRevision_ = false, publishedOnly_ = false;
    std::function<void(std::string)> onRevisionChanged_;
};

}  // namespace game
