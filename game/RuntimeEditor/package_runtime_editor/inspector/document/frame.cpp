#include "game/RuntimeEditor/package_runtime_editor/inspector/document/frame.h"

#include "engine/core/log.h"
#include "game/RuntimeEditor/package_runtime_editor/inspector/condition.h"
#include "game/RuntimeEditor/package_runtime_editor/inspector/control_factory.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {
namespace DocumentRows {

static std::shared_ptr<Popup> openPopup;

std::string Translated(std::string_view key) { return key.empty() ? "" : Language::GetTranslation(LanguageKey::FromData(key)); }

Row::Row(doc::Element& parent, const BoundMember& bound, std::string_view text, bool isInline)
    : row(AddPiece(parent, "inspector-row")),
      label(AddPiece<doc::Label>(row, "inspector-row__label", Translated(text))),
      widgetHost(AddPiece(row, "inspector-row__widget")) {
    row.SetName(bound.member->Name());
    row.Class("inspector-row--inline", isInline);
    ApplyConditionalVisibility(row, *bound.obj, *bound.member);
}

void Row::ActivateFromRow(std::function<void()> activate) const {
    for (const auto& part : widgetHost.FindAll()) part->picks = false;
    row.Class("inspector-row--tappable");
    row.Tap(std::move(activate));
}

void ApplyConditionalVisibility(doc::Element& element, IInspectable& obj, const Member& member) {
    const Condition condition(member);
    const auto show = [&element](bool holds) { element.Class("hidden", !holds); };
    show(condition.Holds(obj));
    element.On<doc::Detached>([following = std::make_shared<Subscription>(condition.Follow(obj, show))](doc::Detached&) {
        following->End();
    });
}

doc::Element* Popup::FindPopupHost(doc::Element& from) {
    for (doc::Element* at = &from; at; at = at->Parent())
        if (at->Has("inspector-host")) return at;
    Log::Warning("[InspectorControlFactory] no `inspector-host` ancestor — the screen hosting these controls must mark its "
                 "panel with that class for pickers to open.");
    return nullptr;
}

void Popup::CloseWith(doc::Element& owner) {
    owner.On<doc::Detached>([&owner](doc::Detached&) {
        if (openPopup && openPopup->owner_ == &owner) openPopup->Close(false);
    });
}

void Popup::Open(doc::Element& host, doc::Element& owner, doc::Ptr<doc::Element> overlay, std::function<void(bool)> onShowHide) {
    overlay_ = std::move(overlay), owner_ = &owner, onShowHide_ = std::move(onShowHide);
    host.Add(overlay_);
    openPopup = shared_from_this();
    if (onShowHide_) onShowHide_(true);
}

void Popup::Close(bool notify) {
    if (openPopup.get() != this) return;
    const std::shared_ptr<Popup> self = std::exchange(openPopup, nullptr);
    OnClosing();
    overlay_->Remove();
    if (notify && onShowHide_) onShowHide_(false);
}

}  // namespace DocumentRows

bool InspectorControlFactory::CloseOpenPopup() {
    if (!DocumentRows::openPopup) return false;
    DocumentRows::openPopup->Close(true);
    return true;
}

}  // namespace VYRGames::RuntimeEditor::Inspector
