#include "game/screens/levels/revisions_dialog.h"

#include "engine/types/type.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/screens/levels/level_views.h"

using namespace engine;

namespace KRB::OnlineLevelStore {

RevisionsDialog& RevisionsDialog::Create(HeldLevel level, LanguageKey applyCaption, bool showConfirmDialog,
                                         bool forceNoActiveRevision, std::function<void(std::string)> onRevisionChanged) {
    auto& dialog = Spawn<RevisionsDialog>();
    dialog.level_ = std::move(level);
    dialog.caption_ = std::move(applyCaption);
    dialog.m_showConfirmDialog = showConfirmDialog;
    dialog.m_forceNoActiveRevision = forceNoActiveRevision;
    dialog.OnRevisionChanged = std::move(onRevisionChanged);
    return dialog;
}

void RevisionsDialog::Fill() {
    Write("apply-revision", caption_);
    OnClick("apply-revision", [this] { OnApplyChangesButtonPressed(); });
    OnClick("cancel-revision", [this] { Close(); });
    Part("cancel-revision").Focus();
    StartRoutine(Setup());
}

Task<> RevisionsDialog::Setup() {
    const Revision::List history = (co_await level_->GetRevisions(kRevisionsShown)).Value();
    if (IsGone() || history.empty()) co_return;
    if (level_->ActiveRevision) m_activeId = level_->ActiveRevision->Id();
    else if (!m_forceNoActiveRevision) m_activeId = history.back()->Id();
    AddRevisionItems(Part("entries"), history, m_activeId, [this](std::string id) {
        m_selectedId = std::move(id);
        Part("apply-revision").Enable(m_selectedId != m_activeId);
    });
}

void RevisionsDialog::OnApplyChangesButtonPressed() {
    if (m_selectedId.empty()) return DialogUtil::ShowInfoDialog(LanguageKey::Raw("No revision selected"));
    if (!m_showConfirmDialog) return ApplyChanges();
    DialogUtil::ShowConfirmationDialog(
        LanguageKey::Raw("All unsaved changes will be lost"), [self = Ref(this)] { self ? self->ApplyChanges() : void(); },
        LanguageKey::Raw("Apply Changes"));
}

void RevisionsDialog::ApplyChanges() {
    OnRevisionChanged(m_selectedId);
    Close();
}

void RevisionsDialog::Describe(Type<RevisionsDialog>& t) {
    t.Name("KRB.OnlineLevelStore.RevisionsDialog").Base<StoreDialog>();
}

}  // namespace KRB::OnlineLevelStore
