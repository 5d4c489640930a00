#include "game/screens/levels/revisions_dialog.h"

#include "engine/types/type.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/screens/levels/level_views.h"

using namespace engine;

namespace game {

RevisionsDialog& RevisionsDialog::Create(HeldLevel level, LanguageKey applyCaption, bool showConfirmDialog,
                                         bool forceNoActiveRevision, std::function<void(std::string)> onRevisionChanged,
                                         bool publishedOnly) {
    auto& dialog = Spawn<RevisionsDialog>();
    dialog.level_ = std::move(level);
    dialog.caption_ = std::move(applyCaption);
    dialog.showConfirmDialog_ = showConfirmDialog;
    dialog.forceNoActiveRevision_ = forceNoActiveRevision;
    dialog.publishedOnly_ = publishedOnly;
    dialog.onRevisionChanged_ = std::move(onRevisionChanged);
    return dialog;
}

void RevisionsDialog::Fill() {
    Write("apply-revision", caption_);
    OnClick("apply-revision", [this] { OnApplyChangesButtonPressed(); });
    OnClick("cancel-revision", [this] { Close(); });
    Part("cancel-revision").Focus();
    StartRoutine(List(kRevisionsShown));
}

Task<> RevisionsDialog::List(int count) {
    auto asking = publishedOnly_ ? level_->GetPublishedRevisions(count) : level_->GetRevisions(count);
    const Revision::List history = (co_await std::move(asking)).Value();
    if (IsGone() || history.empty()) co_return;
    if (level_->activeRevision) activeId_ = level_->activeRevision->Id();
    else if (!forceNoActiveRevision_) activeId_ = history.back()->Id();
    AddRevisionItems(Part("entries"), history, activeId_, [this](std::string id) {
        selectedId_ = std::move(id);
        Part("apply-revision").Enable(selectedId_ != activeId_);
    });
    AddOlderRevisions(Part("entries"), history, count, [this](int more) { StartRoutine(List(more)); });
}

void RevisionsDialog::OnApplyChangesButtonPressed() {
    if (selectedId_.empty()) return DialogUtil::ShowInfoDialog({"lvl_no_revision", "No revision selected"});
    if (!showConfirmDialog_) return ApplyChanges();
    DialogUtil::ShowLossDialog({"lvl_changes_lost", "All unsaved changes will be lost"},
                               [self = Ref(this)] { self ? self->ApplyChanges() : void(); },
                               {"lvl_apply_changes", "Apply Changes"});
}

void RevisionsDialog::ApplyChanges() {
    onRevisionChanged_(selectedId_);
    Close();
}

void RevisionsDialog::Describe(Type<RevisionsDialog>& t) {
    t.Name("KRB.OnlineLevelStore.RevisionsDialog").Base<StoreDialog>();
}

}  // namespace game
