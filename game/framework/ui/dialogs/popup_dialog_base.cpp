#include "game/framework/ui/dialogs/popup_dialog_base.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/painter.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/main_thread.h"

using namespace engine;

namespace game {

const LanguageKey CommonKeys::Ok("menu_ok", "OK"), CommonKeys::Cancel("menu_cancel", "Cancel"),
    CommonKeys::Confirm("menu_confirm", "Yes"), CommonKeys::Yes("menu_yes", "Yes"), CommonKeys::No("menu_no", "No"),
    CommonKeys::Done("menu_done", "Done"), CommonKeys::Close("menu_close", "Close");

namespace {

constexpr int kHighestOrder = 32767;
constexpr double kExitSeconds = 0.1;  // as in PopupDialog.uss

// A tyre with lugs, seen from the side.
void DrawWheel(ui::Painter& painter) {
    constexpr Vec2 kMiddle{48, 48};
    constexpr int kLugs = 12;
    const auto ring = [&](float radius, float width, Colour colour, float from = 0, float to = 360) {
        painter.Begin();
        painter.Arc(kMiddle, radius, from, to);
        painter.width = width;
        painter.colour = colour;
        painter.Stroke();
    };
    const Colour rubber = {0.09f, 0.07f, 0.06f}, steel = {0.55f, 0.48f, 0.41f}, amber = {1, 0.71f, 0.15f};
    for (int i = 0; i < kLugs; i++) ring(42, 9, rubber, float(i) * 30, float(i) * 30 + 17);
    ring(32, 14, rubber);
    ring(21, 6, steel);
    for (int i = 0; i < 3; i++) ring(32, 5, amber, float(i) * 120, float(i) * 120 + 50);
    ring(7, 6, amber);
}
void Spin(doc::Element& wheel) {
    wheel.Paint(&DrawWheel);
    wheel.Every(16, [&wheel] { wheel.Inline().Rotate(float(std::fmod(Time::Real() * 200, 360))); });
}

}  // namespace

// ---- The beginning

doc::Markup* PopupDialogBase::MarkupOf(const AssetKey& key) {
    const List<std::string> paths = Addresses::Locate(key.key);
    return paths.empty() ? nullptr : Assets::Load<doc::Markup>(paths[0]);
}
void PopupDialogBase::Begin(doc::Markup& markup) {
    markup_ = &markup;
    UI::onCreateUiHook.Raise(*this);
}
void PopupDialogBase::ConfigureDocument(doc::Document& document) { document.markup = markup_; }

int PopupDialogBase::PanelSortingOrder() const {
    if (sortingOrder_) return *sortingOrder_;
    int highest = 0;
    for (const doc::Document* document : doc::Document::All())
        if (document->settings) highest = std::max(highest, TruncateToInt(double(std::ceil(document->settings->order))));
    for (const canvas::Canvas* other : Find::All<canvas::Canvas>()) highest = std::max(highest, other->order);
    return std::min(highest, kHighestOrder - 1) + 1;
}

bool PopupDialogBase::WireUI(doc::Element& root) {
    if (const auto row = root.Find("buttons")) {
        row->Clear();
        for (const Button& button : buttons_) {
            const auto element = row->AddNew<doc::Button>();
            element->SetName(button.name);
            element->Class("primary", button.primary);
            WireClick(element, [this, name = button.name] { Press(name); });
        }
    }
    if (const auto wheel = root.Find("wheel")) Spin(*wheel);
    Refresh(root);
    TrackUnwire([following = std::make_shared<Subscription>(
                     Language::OnLanguageChanged.Add([this](LanguageId) { RefreshIfWired(); }))] { following->End(); });
    return true;
}

void PopupDialogBase::OnWired() {
    if (animState_ == AnimationState::Closing) return;  // before it was ever seen
    const bool isHidden = State() == VisualState::Hidden;
    animState_ = AnimationState::Open;
    UXMLDialog::OnWired();
    Root()->After(1, [cover = DialogRoot().get()] { cover->Class(DialogsCfg::PopupEnterAnimationName(), false); });
    if (isHidden) Hide();
    else if (const auto first = FirstFocus()) first->Focus();
}
doc::Ptr<doc::Element> PopupDialogBase::FirstFocus() {
    const auto primary = Root()->Find<doc::Button>({}, "primary");
    return primary ? primary : Root()->Find<doc::Button>();
}

// ---- What it shows

void PopupDialogBase::Refresh(doc::Element& root) {
    const auto cover = root.Find("dialog");
    cover->Class("from-right", Language::Current().isRightToLeft);
    if (screenOverlay_) cover->Inline().BackgroundColour(*screenOverlay_);
    for (const auto& [name, key] : texts_)
        if (const auto element = root.Find<doc::Text>(name)) element->Set(Language::GetTranslation(key));
    for (const char* name : {"title", "message"})
        if (const auto label = root.Find<doc::Text>(name)) label->Class("hidden", label->Get().empty());
    if (const auto row = root.Find("buttons")) row->Class("hidden", buttons_.empty());
    for (const Button& button : buttons_)
        if (const auto element = root.Find(button.name)) {
            element->Enable(button.enabled);
            element->Class("hidden", !button.shown);
            if (button.tint) element->Inline().BackgroundTint(*button.tint);
        }
}
void PopupDialogBase::RefreshIfWired() {
    if (IsWired()) Refresh(*Root());
}

void PopupDialogBase::SetText(std::string element, LanguageKey key) {
    if (key == LanguageKey::None) return;
    OnMainThread(*this, "UI.LocalizeOnMainThread", [this, element = std::move(element), key = std::move(key)] {
        texts_[element] = key;
        RefreshIfWired();
    });
}
void PopupDialogBase::SetMessage(const LanguageKey& message) { SetText("message", message); }

void PopupDialogBase::SetOverlayColour(Colour colour) {
    screenOverlay_ = colour;
    RefreshIfWired();
}
void PopupDialogBase::SetActive(bool active) {
    OnMainThread(*this, "UI.SetActive", [this, active] { active ? Show() : Hide(); });
}

// ---- Buttons

void PopupDialogBase::AddButton(std::string name, LanguageKey label, Callback pressed, Role role) {
    SetText(name, std::move(label));
    if (role == Role::Back) backButton_ = name;
    buttons_.push_back({std::move(name), std::move(pressed), role == Role::Primary});
}
PopupDialogBase::Button& PopupDialogBase::ButtonNamed(std::string_view name) {
    const auto found = std::ranges::find(buttons_, name, &Button::name);
    if (found == buttons_.end()) throw ArgumentError("The popup has no such button.", std::string(name));
    return *found;
}
void PopupDialogBase::EnableButton(std::string_view name, bool enabled) {
    if (std::exchange(ButtonNamed(name).enabled, enabled) != enabled) RefreshIfWired();
}
void PopupDialogBase::ShowButton(std::string_view name, bool shown) {
    ButtonNamed(name).shown = shown;
    RefreshIfWired();
}
bool PopupDialogBase::IsButtonShown(std::string_view name) { return ButtonNamed(name).shown; }
void PopupDialogBase::TintButton(std::string_view name, Colour tint) {
    ButtonNamed(name).tint = tint;
    RefreshIfWired();
}

void PopupDialogBase::Press(std::string_view name) {
    if (const Button& button = ButtonNamed(name); button.enabled && button.shown) CloseAndCall(button.pressed);
}
void PopupDialogBase::CloseAndCall(Callback call) {
    if (animState_ != AnimationState::Open) return;
    CloseDialog();
    if (call) call();
}
bool PopupDialogBase::OnBackRequested() {
    if (!backButton_.empty()) Press(backButton_);
    return !backButton_.empty();
}

// ---- The end

void PopupDialogBase::CloseDialog() {
    OnMainThread(*this, "PopupDialogBase.CloseDialog", [this] {
        if (animState_ >= AnimationState::Closing) return;
        animState_ = AnimationState::Closing;
        CloseAsync().Forget();
    });
}
// What lies beneath has pointers and keys again at once.
Task<> PopupDialogBase::HideAsync() {
    if (!IsWired() || State() == VisualState::Hidden) co_return;
    ReleaseKeys();
    for (const auto& element : Root()->FindAll()) element->picks = false;
    DialogRoot()->Inline().BackgroundColour(Colour());
    DialogRoot()->Class(DialogsCfg::PopupExitAnimationName());
    co_await RealSeconds(kExitSeconds);
}
void PopupDialogBase::Destroy() {
    OnMainThread(*this, "UI.Destroy", [this] {
        animState_ = std::max(animState_, AnimationState::Closing);
        engine::Destroy(&GetObject());
    });
}

void PopupDialogBase::CancelWithToken(Cancel token) {
    OnMainThread(*this, "PopupDialogBase.CancelWithToken", [this, token] {
        if (token.Requested()) Destroy();
        else tokens_.push_back(token);
    });
}
void PopupDialogBase::OnUpdate() {
    if (std::ranges::any_of(tokens_, &Cancel::Requested)) Destroy();
    else UXMLDialog::OnUpdate();
}

void PopupDialogBase::OnUnwire() {
    UXMLDialog::OnUnwire();
    animState_ = AnimationState::Closed;
    onDialogClosed_.Raise();
}

void PopupDialogBase::Describe(Type<PopupDialogBase>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.PopupDialogBase").Base<UXMLDialog>();
}

}  // namespace game
