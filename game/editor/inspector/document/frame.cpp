#include "game/editor/inspector/document/frame.h"

#include "engine/core/log.h"
#include "game/editor/inspector/condition.h"
#include "game/editor/inspector/control_factory.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {
namespace DocumentRows {

static std::shared_ptr<Popup> openPopup;

std::string Translated(std::string_view key) {
    return key.empty() ? "" : Language::GetTranslation(LanguageKey::FromData(key));
}

Row::Row(doc::Element& parent, const BoundMember& bound, std::string_view text, bool isInline)
    : bound(bound),
      row(AddPiece(parent, "inspector-row")),
      label(AddPiece<doc::Label>(row, "inspector-row__label", Translated(text))),
      widgetHost(AddPiece(row, "inspector-row__widget")) {
    row.SetName(bound.member->Name());
    row.Class("inspector-row--inline", isInline);
    row.On<doc::FocusIn>([&row = row](doc::FocusIn&) { row.Class("has-focus"); });
    row.On<doc::FocusOut>([&row = row](doc::FocusOut&) { row.Class("has-focus", false); });
    ApplyConditionalVisibility(row, *bound.obj, *bound.member);
}

void Row::ActivateFromRow(std::function<void()> activate) const {
    for (const auto& part : widgetHost.FindAll()) part->picks = part->focusable = false;
    row.Class("inspector-row--tappable");
    row.focusable = true;
    row.Tap(activate);
    row.On<doc::Submit>([activate](doc::Submit&) { activate(); });
}

static void KeepWhileAttached(doc::Element& element, Subscription subscription) {
    element.On<doc::Detached>(
        [kept = std::make_shared<Subscription>(std::move(subscription))](doc::Detached&) { kept->End(); });
}

void Row::Follow(std::function<void(const Value&)> show) const {
    show(bound.Get());
    KeepWhileAttached(row, BoundMember::onWritten.Add([show, bound = bound](const IInspectable& written) {
        if (&written == bound.obj.Get()) show(bound.Get());
    }));
}

void ApplyConditionalVisibility(doc::Element& element, IInspectable& obj, const Member& member) {
    const Condition condition(member);
    const auto show = [&element](bool holds) { element.Class("hidden", !holds); };
    show(condition.Holds(obj));
    KeepWhileAttached(element, condition.Follow(obj, show));
}

doc::Element* Popup::FindPopupHost(doc::Element& from) {
    for (doc::Element* at = &from; at; at = at->Parent())
        if (at->Has("inspector-host")) return at;
    Log::Warning(
        "[InspectorControlFactory] no `inspector-host` ancestor — the screen hosting these controls must mark its "
        "panel with that class for pickers to open.");
    return nullptr;
}

void Popup::CloseWith(doc::Element& owner) {
    owner.On<doc::Detached>([&owner](doc::Detached&) {
        if (openPopup && openPopup->owner_ == &owner) openPopup->Close(false);
    });
}

// Rows under an open popup are disabled, so that keys can't reach them.
static void SetRowsEnabled(doc::Element& host, bool enabled) {
    for (const auto& child : host.Children())
        if (!child->Find({}, "inspector-popup")) child->Enable(enabled);
}

void Popup::Open(doc::Element& host, doc::Element& owner, doc::Ptr<doc::Element> overlay,
                 std::function<void(bool)> onShowHide) {
    overlay_ = std::move(overlay), owner_ = &owner, onShowHide_ = std::move(onShowHide);
    host.Add(overlay_);
    overlay_->Class("keeps-focus");
    openPopup = shared_from_this();
    SetRowsEnabled(host, false);
    const auto chosen = overlay_->Find<doc::Button>({}, "is-selected");
    (chosen ? chosen : overlay_->Find<doc::Button>())->Focus();
    if (onShowHide_) onShowHide_(true);
}

void Popup::Close(bool notify) {
    if (openPopup.get() != this) return;
    const std::shared_ptr<Popup> self = std::exchange(openPopup, nullptr);
    OnClosing();
    if (doc::Element* host = overlay_->Parent()) SetRowsEnabled(*host, true);
    overlay_->Remove();
    for (doc::Element* row = owner_; notify && row; row = row->Parent())
        if (row->Has("inspector-row")) row->Focus();
    if (notify && onShowHide_) onShowHide_(false);
}

}  // namespace DocumentRows

bool InspectorControlFactory::CloseOpenPopup() {
    if (!DocumentRows::openPopup) return false;
    DocumentRows::openPopup->Close(true);
    return true;
}

bool InspectorControlFactory::StepBackInPopup() {
    return (DocumentRows::openPopup && DocumentRows::openPopup->LetGo()) || CloseOpenPopup();
}

}  // namespace game
