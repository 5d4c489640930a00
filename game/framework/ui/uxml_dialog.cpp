#include "game/framework/ui/uxml_dialog.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/turns.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/steps.h"
#include "game/framework/ui/focus.h"
#include "game/framework/ui/keys_on_top.h"
#include "game/framework/ui/menu_sounds.h"
#include "game/framework/ui/taken_screen.h"

using namespace engine;

namespace game {

static std::string_view NameOf(const UXMLDialog& dialog) { return RecordOf(dialog).ShortName(); }

// ---- All dialogs

SceneObject& UXMLDialog::NewObject(const TypeRecord& type) {
    SceneObject& object = SceneObject::Create(std::string(type.ShortName()));
    object.KeepAcrossLoads();
    return object;
}
bool UXMLDialog::IsInTheWay(const UXMLDialog& open) {
    if (open.closing_ || open.AllowMultipleInstances()) return false;
    Log::Warning(fmt::format("[{}] Spawn called while an instance is already active; returning existing.", NameOf(open)),
                 &open);
    return true;
}

// The modal dialog on top, by the order in which the screen is drawn.
UXMLDialog* UXMLDialog::TopModal() {
    const auto place = [](const UXMLDialog& dialog) {
        return std::pair(dialog.Doc()->settings ? dialog.Doc()->settings->order : 0, dialog.pushTime_);
    };
    UXMLDialog* top = nullptr;
    for (UXMLDialog* dialog : Find::All<UXMLDialog>()) {
        const bool counts =
            dialog->IsModal() && dialog->IsWired() && !dialog->closing_ && dialog->state_ != VisualState::Hidden;
        const bool isBeneathLogin = counts && TakenScreen::byLogin && place(*dialog).first <= TakenScreen::kLoginOrder;
        if (counts && !isBeneathLogin && (!top || place(*dialog) > place(*top))) top = dialog;
    }
    return top;
}

// ---- The document

std::string UXMLDialog::UxmlResourcePath() const { return "UI/" + std::string(NameOf(*this)); }

doc::PanelSettings* UXMLDialog::CreatePanelSettings() try {
    return &UIPanelSettingsFactory::CreateDialog(PanelSortingOrder());
} catch (...) {
    Destroy(&GetObject());  // otherwise, code that waits for the dialog's end would wait for ever
    throw;
}

void UXMLDialog::ConfigureDocument(doc::Document& document) {
    if (document.markup) return;
    const std::string path = UxmlResourcePath(), fallback = UxmlFallbackResourcePath();
    document.markup = Assets::Load<doc::Markup>(path);
    if (!document.markup && !fallback.empty()) document.markup = Assets::Load<doc::Markup>(fallback);
    if (document.markup) return;
    const std::string second = fallback.empty() ? "" : fmt::format(" (and fallback Resources/{}.uxml)", fallback);
    Log::Error(fmt::format("[{}] Missing Resources/{}.uxml{}", NameOf(*this), path, second), this);
    Destroy(&GetObject());
}

void UXMLDialog::OnWired() {
    dialogRoot_ = nullptr;  // the document may have been loaded anew
    pushTime_ = Time::Real();
    state_ = VisualState::Shown;
    if (IsModal()) TakeKeys();
}

static doc::Element* FocusedIn(const doc::Ptr<doc::Element>& root) {
    return root && root->OnPanel() ? root->OnPanel()->Focused() : nullptr;
}

// The one on top has the keys. The others remember where the focus was, and get it back.
void UXMLDialog::TakeKeys() {
    ui::IgnoreHeldStick();
    const auto root = Root();
    // Taken here, since others look at keys later, when this dialog may have closed
    const doc::Listener listener = root->On<doc::Submit>(
        [](doc::Submit&) {
            for (const Key key : {Key::Enter, Key::NumpadEnter, Key::PadA}) Input::Consume(key);
        },
        doc::Phase::Down);
    const auto holdFocus = [this] {
        doc::Element* const focused = FocusedIn(Root());
        if (focused) focusBefore_ = focused->weak_from_this();
        if (TopModal() != this) {
            navigationPause_.reset();
            return focused ? focused->Blur() : void();
        }
        KeysOnTop::TakeFocus(Doc()->settings->order);
        const auto before = focusBefore_.lock();
        const bool isGone = !before || !before->OnPanel();
        if (focused) focusPlace_ = focused->World().Centre();
        else if (isGone && focusPlace_ && UsesPad()) FocusBeside(*DialogRoot(), *focusPlace_);
        // A click beside everything has taken the focus. Enter means what had it.
        if (!focused && !isGone && Input::Pressed(Key::Enter)) before->Focus();
        if (navigationPause_) return;
        navigationPause_.emplace();
        if (!isGone && !focused) before->Focus();
    };
    const auto eachFrame = std::make_shared<Subscription>(Loop::Add(Turns::kKeysOfDialogs, holdFocus));
    if (!GetObject().Get<KeysOnTop>()) GetObject().Add<KeysOnTop>();
    holdFocus();
    TrackUnwire([this, root, listener, eachFrame] {
        root->Off(listener);
        eachFrame->End();
        ReleaseKeys();
    });
}
void UXMLDialog::ReleaseKeys() {
    navigationPause_.reset();
    if (doc::Element* const focused = FocusedIn(Root())) focused->Blur();
    const UXMLDialog* const top = TopModal();
    if (top && top != this) return;  // the dialog on top takes back its own focus
    KeysOnTop::ReturnFocus();
}

doc::Ptr<doc::Element> UXMLDialog::DialogRoot() {
    if (dialogRoot_) return dialogRoot_;
    const auto root = Root();
    if (!root) return nullptr;
    const std::string name = DialogRootName();
    if (!name.empty()) dialogRoot_ = root->Find(name);
    if (!dialogRoot_) dialogRoot_ = root;
    return dialogRoot_;
}

// ---- Shown, hidden, closed

void UXMLDialog::Guarded(std::string_view what, const std::function<void()>& call) const {
    try {
        call();
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[{}] {} threw: {}", NameOf(*this), what, error.what()), this);
    }
}

void UXMLDialog::Show() {
    if (IsDestroyed() || state_ == VisualState::Showing || state_ == VisualState::Shown) return;
    state_ = VisualState::Showing;
    if (const auto root = DialogRoot()) root->Class("hidden", false);
    state_ = VisualState::Shown;
    pushTime_ = Time::Real();
    Guarded("OnShow", [this] { OnShow(); });
}
void UXMLDialog::Hide() {
    if (IsDestroyed() || state_ == VisualState::Hidden || state_ == VisualState::Hiding) return;
    state_ = VisualState::Hiding;
    if (const auto root = Root()) ShowPadHints(*root, {});  // removed here, since a dialog is also hidden for photos
    if (doc::Element* const focused = FocusedIn(Root())) focusBefore_ = focused->weak_from_this();
    if (const auto root = DialogRoot()) {
        root->Class("hidden", true);
        root->Blur();
    }
    state_ = VisualState::Hidden;
    navigationPause_.reset();
    Guarded("OnHide", [this] { OnHide(); });
}
Task<> UXMLDialog::HideAsync() {
    Hide();
    co_return;
}

void UXMLDialog::Close() {
    if (closing_ || IsDestroyed() || !ConfirmClose()) return;
    closing_ = true;
    Destroy(&GetObject());
}
Task<> UXMLDialog::CloseAsync() {
    if (closing_ || IsDestroyed() || !ConfirmClose()) co_return;
    closing_ = true;
    try {
        co_await HideAsync();
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[{}] HideAsync threw: {}", NameOf(*this), error.what()), this);
    }
    if (!IsDestroyed()) Destroy(&GetObject());
}

// ---- Keys

void UXMLDialog::OnUpdate() {
    if (!IsModal() || closing_ || !IsWired() || TopModal() != this) return;
    ShowPadHints(*Root(), PadHints());
    if (const auto root = DialogRoot()) MoveFocusByKeys(*root);
    TakeBackKey();
}
std::span<const PadHint> UXMLDialog::PadHints() const {
    static constexpr PadHint kHints[] = {kPadNavigates, kPadSelects, kPadGoesBack};
    return kHints;
}
bool UXMLDialog::TakeBackKey() {
    for (const Key back : {Key::Escape, Key::PadB}) {
        if (!Input::Pressed(back)) continue;
        Input::Consume(back);  // so that one press closes only one dialog, or the open list in it
        MenuSounds::OnTap.Raise();
        if (Root() && CloseOpenList(*Root())) return true;
        Guarded("OnBackRequested", [this] { OnBackRequested(); });
        return true;
    }
    return false;
}
bool UXMLDialog::OnBackRequested() {
    Close();
    return true;
}

// ---- The result

void UXMLDialog::CancelResult() {
    if (std::exchange(resultCompleted_, true)) return;
    if (completeWithDefault_) completeWithDefault_();
}
void UXMLDialog::OnUnwire() { CancelResult(); }

void UXMLDialog::LogOtherResult(std::string_view wanted) const {
    Log::Error(fmt::format("[{}] WaitForResult<{}> called after WaitForResult was already typed differently.", NameOf(*this),
                           wanted),
               this);
}

void UXMLDialog::DescribePanel(SnagwirePanelInfo& info) const {
    info.name = NameOf(*this);
    info.modal = IsModal();
}

void UXMLDialog::Describe(Type<UXMLDialog>& t) { t.Name("UXMLDialog").Base<UXMLController>(); }

}  // namespace game
