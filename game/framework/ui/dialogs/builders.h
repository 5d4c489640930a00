#pragma once

#include <utility>

#include "game/framework/ui/dialogs/popup_dialog.h"

// Builders for each kind of popup, with a call for each thing that it says or does. They fill in a Popup, which Build shows.
// Call that only once, on the main thread.
//     ConfirmDialogBuilder::CreateYesNo({"sell", "Sell it?"}).WithConfirmCallback([this] { Sell(); }).Build();
// A text that is set again replaces the former one. Callbacks are added to the former ones, and run after them.
namespace game {

template <class... A> void Append(std::function<void(A...)>& calls, std::function<void(A...)> next) {
    if (!next) return;
    if (!calls) return void(calls = std::move(next));
    calls = [first = std::move(calls), next = std::move(next)](A... arguments) {
        first(arguments...);
        next(arguments...);
    };
}

template <class Self> class PopupDialogBuilder {
public:
    Self& WithDialogCloseCallback(Callback call) { return Add(popup_.closed, std::move(call)); }
    // If this isn't called, the popup lies above everything
    Self& WithCanvasSortingOrder(int order) { return Set(popup_.sortingOrder, order); }
    Self& WithKeepAcrossSceneLoads() { return Set(popup_.keepAcrossSceneLoads, true); }
    Self& WithAssetKey(AssetKey key) { return Set(popup_.document, std::move(key)); }
    Self& WithBackgroundColor(engine::Colour colour) { return Set(popup_.background, colour); }
    // For actions that can't be undone: the harmless answer has the focus, so a hasty Return or A does no damage.
    Self& WithFocusOnBack() { return Set(focusOnBack_, true); }

    // nullptr: the document doesn't exist. The token closes the dialog.
    PopupDialog* Build(engine::Cancel token = {}) {
        if (focusOnBack_)
            for (int at = 0; Popup::Button & button : popup_.buttons) button.primary = at++ == popup_.backButton;
        popup_.token = std::move(token);
        return PopupDialog::Show(std::move(popup_));
    }
    // the same as Build, since documents load immediately
    engine::Promise<engine::Ref<PopupDialog>> BuildAsync(engine::Cancel token = {}) {
        engine::Promise<engine::Ref<PopupDialog>> built;
        built.TrySet(Build(std::move(token)));
        return built;
    }

protected:
    PopupDialogBuilder(LanguageKey title, LanguageKey message, std::vector<Popup::Button> buttons) {
        popup_.title = std::move(title);
        popup_.message = std::move(message);
        popup_.buttons = std::move(buttons);
        popup_.background = engine::Colour32(60, 60, 60, 140);
        popup_.keepAcrossSceneLoads = false;
    }

    template <class F, class V> Self& Set(F& field, V value) {
        field = std::move(value);
        return static_cast<Self&>(*this);
    }
    template <class F> Self& Add(F& calls, F next) {
        Append(calls, std::move(next));
        return static_cast<Self&>(*this);
    }
    Self& Label(std::size_t button, const LanguageKey& key) {  // None: the button keeps its text
        popup_.buttons[button].label = Or(key, popup_.buttons[button].label);
        return static_cast<Self&>(*this);
    }
    Self& OnPress(std::size_t button, Callback call) { return Add(popup_.buttons[button].pressed, std::move(call)); }

    Popup popup_;

private:
    bool focusOnBack_ = false;
};

enum class ConfirmDialogResult { ClosedWithoutDecision, Denied, Confirmed };

template <class Self> class QuestionBuilder : public PopupDialogBuilder<Self> {
public:
    Self& WithConfirmKey(const LanguageKey& key) { return this->Label(1, key); }
    Self& WithDenyKey(const LanguageKey& key) { return this->Label(0, key); }
    Self& WithConfirmCallback(Callback call) { return this->OnPress(1, std::move(call)); }
    Self& WithDenyCallback(Callback call) { return this->OnPress(0, std::move(call)); }

    // For questions whose answers both lead on, such as CONTINUE and START OVER. The back key then chooses neither: the
    // dialog closes, and nothing happens. Without this, the back key chooses the negative answer, which must do no harm.
    Self& WithTwoWaysOn() {
        return this->Set(this->popup_.back, [] {});
    }

    // Always ends, after the callbacks; also when nothing could be built.
    engine::Promise<ConfirmDialogResult> BuildAwaitResult(PopupDialog** popup = nullptr, engine::Cancel token = {}) {
        using enum ConfirmDialogResult;
        const engine::Promise<ConfirmDialogResult> result;
        const auto giving = [result](ConfirmDialogResult answer) { return [result, answer] { result.TrySet(answer); }; };
        WithConfirmCallback(giving(Confirmed)).WithDenyCallback(giving(Denied));
        PopupDialog* built = this->WithDialogCloseCallback(giving(ClosedWithoutDecision)).Build(std::move(token));
        if (!built) result.TrySet(ClosedWithoutDecision);
        if (popup) *popup = built;
        return result;
    }

protected:
    explicit QuestionBuilder(LanguageKey message)
        : PopupDialogBuilder<Self>({}, std::move(message),
                                   {{.label = CommonKeys::Cancel, .name = "deny"},
                                    {.label = CommonKeys::Confirm, .primary = true, .name = "confirm"}}) {
        this->popup_.backButton = 0;
    }
};

class ConfirmDialogBuilder final : public QuestionBuilder<ConfirmDialogBuilder> {
public:
    static ConfirmDialogBuilder Create(LanguageKey message) { return ConfirmDialogBuilder(std::move(message)); }
    static ConfirmDialogBuilder CreateYesNo(LanguageKey message);

private:
    using QuestionBuilder::QuestionBuilder;
};

class DontShowAgainPopupDialogBuilder final : public QuestionBuilder<DontShowAgainPopupDialogBuilder> {
public:
    static DontShowAgainPopupDialogBuilder Create(std::shared_ptr<IDontShowAgainHandler>, LanguageKey message);

private:
    using QuestionBuilder::QuestionBuilder;
};

class InfoDialogBuilder final : public PopupDialogBuilder<InfoDialogBuilder> {
public:
    static InfoDialogBuilder Create(LanguageKey message) { return InfoDialogBuilder(std::move(message)); }
    static InfoDialogBuilder CreateRawMessage(std::string_view text) { return Create(LanguageKey::Raw(text)); }

    InfoDialogBuilder& WithDismissKey(const LanguageKey& key) { return Label(0, key); }
    InfoDialogBuilder& WithDismissCallback(Callback call) { return OnPress(0, std::move(call)); }
    InfoDialogBuilder& WithWheel() { return Set(popup_.busy, true); }

private:
    explicit InfoDialogBuilder(LanguageKey message);
};

class DisplayOnlyPopupDialogBuilder final : public PopupDialogBuilder<DisplayOnlyPopupDialogBuilder> {
public:
    static DisplayOnlyPopupDialogBuilder Create(LanguageKey message) {
        return DisplayOnlyPopupDialogBuilder({}, std::move(message), {});
    }

    DisplayOnlyPopupDialogBuilder& WithLifetime(std::optional<engine::Awaited>);  // throws if it is called twice
    DisplayOnlyPopupDialogBuilder& WithWheel() { return Set(popup_.busy, true); }

private:
    using PopupDialogBuilder::PopupDialogBuilder;
};

class ListSelectionDialogBuilder final : public PopupDialogBuilder<ListSelectionDialogBuilder> {
public:
    static ListSelectionDialogBuilder Create(LanguageKey title, LanguageKey message);

    ListSelectionDialogBuilder& WithCancelKey(const LanguageKey& key) { return Label(0, key); }
    ListSelectionDialogBuilder& WithCancelCallback(Callback call) { return OnPress(0, std::move(call)); }
    ListSelectionDialogBuilder& AddItems(const std::vector<ListSelectionItem>&);

private:
    using PopupDialogBuilder::PopupDialogBuilder;
};

class TextInputDialogBuilder final : public PopupDialogBuilder<TextInputDialogBuilder> {
public:
    static TextInputDialogBuilder Create(std::function<bool(const std::string&)> validator, LanguageKey message);

    TextInputDialogBuilder& WithCancelKey(const LanguageKey& key) { return Label(0, key); }
    TextInputDialogBuilder& WithEnterKey(const LanguageKey& key) { return Label(1, key); }
    TextInputDialogBuilder& WithPlaceholderText(LanguageKey key) { return Set(popup_.input->placeholder, std::move(key)); }
    TextInputDialogBuilder& WithCancelCallback(Callback call) { return OnPress(0, std::move(call)); }
    TextInputDialogBuilder& WithEnterCallback(std::function<void(std::string)> call) {
        return Add(popup_.input->entered, std::move(call));
    }
    PopupInput& Input() { return *popup_.input; }  // for all other settings of the field

private:
    using PopupDialogBuilder::PopupDialogBuilder;
};

// The back key presses the option Cancel, if there is one.
class ThreeOptionDialogBuilder final : public PopupDialogBuilder<ThreeOptionDialogBuilder> {
public:
    static ThreeOptionDialogBuilder Create(LanguageKey title, LanguageKey message);

    ThreeOptionDialogBuilder& WithOption1Key(const LanguageKey& key) { return Option(0, key); }
    ThreeOptionDialogBuilder& WithOption2Key(const LanguageKey& key) { return Option(1, key); }
    ThreeOptionDialogBuilder& WithOption3Key(const LanguageKey& key) { return Option(2, key); }
    ThreeOptionDialogBuilder& WithOption1Callback(Callback call) { return OnPress(0, std::move(call)); }
    ThreeOptionDialogBuilder& WithOption2Callback(Callback call) { return OnPress(1, std::move(call)); }
    ThreeOptionDialogBuilder& WithOption3Callback(Callback call) { return OnPress(2, std::move(call)); }

private:
    using PopupDialogBuilder::PopupDialogBuilder;
    ThreeOptionDialogBuilder& Option(std::size_t, const LanguageKey&);
};

}  // namespace game
