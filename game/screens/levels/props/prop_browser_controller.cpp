#include "game/screens/levels/props/prop_browser_controller.h"

#include "engine/types/type.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace game {

static constexpr int kTypingPauseMs = 400;

// False: it failed, and the player has been told.
static Task<bool> Submitting(Task<Response<>> call) {
    const ScopedSpinner spinner({"parse_submitting", "Submitting..."});
    const Response<> answer = co_await std::move(call);
    if (!answer.Success()) DialogUtil::ShowErrorDialog(answer);
    co_return answer.Success();
}

void PropBrowserController::Create(PackChosen chosen) {
    Spawn<PropBrowserController>().selectionCallback_ = std::move(chosen);
}

void PropBrowserController::Fill() {
    browser_.emplace(Root(), LanguageKey("props_none_found", "No packs found. Select objects and export them to make one."),
                     [this](Content pack) { HandleContentClicked(pack); });
    TrackUnwire([this] { browser_.reset(), typingPause_.Stop(); });
    WireValueChanged<std::string>(FindElement("search"), [this](auto&) {
        typingPause_.Stop();
        typingPause_ = Root()->After(kTypingPauseMs, [this] { ResetQuery(); });
    });
    OnClick("close-browser", [this] { Close(); });
    Part("search").Focus();
    ResetQuery();
}

void PropBrowserController::OnUpdate() {
    StoreDialog::OnUpdate();
    if (!IsGone() && browser_) browser_->Update();
}

void PropBrowserController::ResetQuery() {
    const auto query = std::make_shared<PropQuery>();
    query->searchFilter = Trim(Part<doc::TextField>("search").Value());
    browser_->SetQuery(query);
}

void PropBrowserController::HandleContentClicked(const Content& content) {
    const auto onImport = [self = Ref(this), chosen = selectionCallback_](CommunityLevelProp::Held pack) {
        if (self) self->Close();
        chosen(std::move(pack));
    };
    PropPreviewDialog::Create(std::dynamic_pointer_cast<CommunityLevelProp>(content), onImport,
                              [self = Ref(this)] { self ? self->ResetQuery() : void(); });
}

void PropBrowserController::Describe(Type<PropBrowserController>& t) {
    t.Name("KRB.OnlineLevelStore.PropBrowserController").Base<StoreDialog>();
}

// ---- One pack

void PropPreviewDialog::Create(CommunityLevelProp::Held pack, PackChosen onImport, std::function<void()> onDeleted) {
    auto& dialog = Spawn<PropPreviewDialog>();
    dialog.prop_ = std::move(pack);
    dialog.onImport_ = std::move(onImport);
    dialog.onDeleted_ = std::move(onDeleted);
}

void PropPreviewDialog::Fill() {
    WriteRaw("title", prop_->Name());
    Part<doc::TextField>("pack-name").SetQuietly(prop_->Name());
    picture_.Show(Part<doc::Image>("picture"), prop_);
    TrackUnwire([this] { picture_.Clear(); });
    OnClick("cancel-import", [this] { Close(); });
    OnClick("delete-pack", [this] { StartRoutine(OnDeleteClicked()); });
    OnClick("import-pack", [this] { StartRoutine(OnImportClicked()); });
    WireCallback<doc::Submit>(FindElement("pack-name"), [this](doc::Submit&) { StartRoutine(OnImportClicked()); });
    Part("import-pack").Focus();
}

Task<> PropPreviewDialog::OnImportClicked() {
    const std::string name(Trim(Part<doc::TextField>("pack-name").Value()));
    if (!name.empty() && name != prop_->Name())
        if (const bool renamed = co_await Submitting(prop_->Rename(name, Life())); !renamed || IsGone()) co_return;
    onImport_(prop_);
    Close();
}

Task<> PropPreviewDialog::OnDeleteClicked() {
    const LanguageKey question = LanguageKey("prop_delete_question", "Delete '{0}'?").With(EscapeRichText(prop_->Name()));
    if (const bool sure = co_await ConfirmLoss(question, Life()); !sure || IsGone()) co_return;
    if (const bool deleted = co_await Submitting(prop_->Delete(Life())); !deleted) co_return;
    onDeleted_();
    Close();
}

void PropPreviewDialog::Describe(Type<PropPreviewDialog>& t) {
    t.Name("KRB.OnlineLevelStore.PropPreviewDialog").Base<StoreDialog>();
}

}  // namespace game
