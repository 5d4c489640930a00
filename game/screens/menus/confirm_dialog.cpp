#include "game/screens/menus/confirm_dialog.h"

#include <fmt/format.h>
#include <array>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/input/screen.h"
#include "engine/render/render_texture.h"
#include "engine/types/type.h"
#include "game/data/store/levels.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/screens/levels/level_render_texture.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

static LanguageKey AsShown(const std::string& text) { return text.empty() ? LanguageKey() : LanguageKey::Raw(text); }

static void Dismiss(Ref<PopupDialog>& popup) {
    if (popup) popup->Close();
    popup = nullptr;
}

template <class T> static T& Shared(const Ref<T>& instance, std::string_view path) {
    if (!instance) Assets::Instantiate(path).KeepAcrossLoads();
    return *instance;
}

// ---- The question

UIConfirm& UIConfirm::Instance() { return Shared(instance_, "UI/ui_confirm"); }

void UIConfirm::OnAwake() {
    Menu::OnAwake();
    instance_ = this;
}
void UIConfirm::OnDestroy() {
    Menu::OnDestroy();
    Dismiss(popup_);
}

void UIConfirm::SetEventDelegate(std::function<void()> call) {
    if (call) Listen(std::move(call));
}
void UIConfirm::SetEventDelegate(std::function<void(bool)> call) {
    if (call) Listen(std::move(call));
}
void UIConfirm::SetMultiEventDelegate(std::function<void(int)> call) { Listen(std::move(call)); }
void UIConfirm::Listen(Callback call) {
    confirmed_ = std::move(call);
    image_ = nullptr;
}
void UIConfirm::SetImage(Vec2, Texture* texture) { image_ = texture; }

void UIConfirm::OnVisibility() {
    Dismiss(popup_);
    if (!Visibility()) return;
    Popup shown{.title = AsShown(titleText), .message = AsShown(bodyText), .picture = image_};
    const auto answer = [self = Ref(this)](Answer given) {
        return [self, given] {
            if (self) self->Select(given);
        };
    };
    for (const auto& [text, given] :
         {std::pair(cancelText, Cancelled), std::pair(okText, Ok), std::pair(okOnlyText, OkOnly)})
        if (!text.empty()) shown.buttons.push_back({AsShown(text), answer(given), given != Cancelled});
    shown.back = answer(Cancelled);
    popup_ = PopupDialog::Show(std::move(shown));
}

// The dialog closes before it gives its answer, so that whoever gets it can ask the next question.
void UIConfirm::Select(Answer answer) {
    Destroy(image_.Get());
    Close();
    if (std::holds_alternative<std::function<void(int)>>(confirmed_)) RaiseMultiEvent(answer);
    else RaiseEvent(answer != Cancelled);
}

void UIConfirm::Close() {
    image_ = nullptr;
    SetVisibility(false);
}

void UIConfirm::RaiseEvent(bool yes) {
    const Callback listener = confirmed_;  // a copy, since the callback may set another one
    if (const auto* plain = std::get_if<std::function<void()>>(&listener); plain && *plain) (*plain)();
    if (const auto* choice = std::get_if<std::function<void(bool)>>(&listener)) (*choice)(yes);
}
void UIConfirm::RaiseMultiEvent(int answer) {
    const Callback listener = confirmed_;
    if (const auto* multi = std::get_if<std::function<void(int)>>(&listener); multi && *multi) (*multi)(answer);
}

// ---- A new arena

void UIConfirm::LevelUnlocked(int level, std::function<void()> then) {
    Instance().Announce(level, std::move(then)).Forget();
}

Task<> UIConfirm::Announce(int number, std::function<void()> then) {
    if (!then) then = [] {};
    const LevelAsset* const level = Database::Level(number);
    if (!level) {
        Log::Warning(fmt::format("Unable to find level for int {}", number));
        co_return then();
    }
    while (levelUnlockedRendering_ || Visibility()) co_await NextFrame(Life());

    Ref<RenderTexture> picture;
    levelUnlockedRendering_ = true;
    try {
        picture = co_await LevelRenderTexture::Create(level->prefab);
    } catch (const Error&) {
        Log::Exception(std::current_exception());  // the player is told of the arena even if its picture is missing
    }
    if (IsDestroyed()) co_return Destroy(picture.Get());
    levelUnlockedRendering_ = false;

    const std::array arguments{Value(number)};
    const std::string title = CompositeFormat(Language::GetRawTranslation("level_unlocked"), arguments);
    Generator::UI::Confirm(std::move(then), title, picture.Get(), {1, float(Screen::Height()) / float(Screen::Width())},
                           "OK");
}

void UIConfirm::Describe(Type<UIConfirm>& t) { t.Name("UIConfirm").Base<Menu>(); }

// ---- The notice

UIConfirmInfo& UIConfirmInfo::Instance() { return Shared(instance_, "UI/ui_confirm_info"); }

void UIConfirmInfo::OnAwake() {
    Menu::OnAwake();
    instance_ = this;
}
void UIConfirmInfo::OnDestroy() {
    Menu::OnDestroy();
    Dismiss(popup_);
}

void UIConfirmInfo::OnVisibility() {
    Dismiss(popup_);
    if (Visibility()) popup_ = PopupDialog::Show({.title = AsShown(bodyText), .message = AsShown(tipText)});
}

void UIConfirmInfo::Describe(Type<UIConfirmInfo>& t) { t.Name("UIConfirmInfo").Base<Menu>(); }

}  // namespace game
