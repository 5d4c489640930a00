#pragma once

#include "game/framework/ui/dialogs/choice_dialogs.h"
#include "game/framework/ui/dialogs/display_dialogs.h"
#include "game/framework/ui/dialogs/text_input_dialog.h"

// Popups with more than DialogUtil lets one say. Main thread only.
//     ConfirmDialogBuilder::CreateYesNo({"sell", "Sell it?"}).WithConfirmCallback([this] { Sell(); }).Build();
// A key replaces the one before; a callback runs after those before.
namespace VYRGames::UserInterface::Dialogs {

template <class... A> void Append(std::function<void(A...)>& calls, std::function<void(A...)> next) {
    if (!next) return;
    if (!calls) return void(calls = std::move(next));
    calls = [first = std::move(calls), next = std::move(next)](A... arguments) {
        first(arguments...);
        next(arguments...);
    };
}

// What all have in common. Self is the builder, which knows BuildDialog and kDefaultAssetKey.
template <class Self, class Dialog> class PopupDialogBuilder {
public:
    Self& WithDialogCloseCallback(Callback call) { return Add(m_onDialogClosed, std::move(call)); }
    Self& WithCanvasSortingOrder(int order) { return Set(m_canvasSortOrder, order); }  // else above everything
    Self& WithKeepAcrossSceneLoads() { return Set(m_keepAcrossSceneLoads, true); }
    Self& WithAssetKey(AssetKey key) { return Set(m_assetKey, std::move(key)); }
    Self& WithBackgroundColor(engine::Colour colour) { return Set(m_backgroundColor, colour); }

    // nullptr: there is no such document. The token destroys it.
    Dialog* Build(engine::Cancel token = {}) {
        Dialog* popup = This().BuildDialog(m_assetKey.Valid() ? m_assetKey : Self::kDefaultAssetKey);
        if (!popup) return nullptr;
        popup->OnDialogClosed(m_onDialogClosed);
        if (m_canvasSortOrder) popup->SetSortingOrder(*m_canvasSortOrder);
        popup->SetOverlayColour(m_backgroundColor);
        if (m_keepAcrossSceneLoads) popup->GetObject().KeepAcrossLoads();
        popup->CancelWithToken(std::move(token));
        return popup;
    }
    engine::Promise<engine::Ref<Dialog>> BuildAsync(engine::Cancel token = {}) {  // documents load at once
        engine::Promise<engine::Ref<Dialog>> built;
        built.TrySet(Build(std::move(token)));
        return built;
    }

protected:
    Self& This() { return static_cast<Self&>(*this); }
    template <class F, class V> Self& Set(F& field, V value) {
        field = std::move(value);
        return This();
    }
    template <class F> Self& Add(F& calls, F next) {
        Append(calls, std::move(next));
        return This();
    }

    LanguageKey m_message;

private:
    Callback m_onDialogClosed;
    AssetKey m_assetKey;
    engine::Colour m_backgroundColor = engine::Colour32(60, 60, 60, 140);
    std::optional<int> m_canvasSortOrder;
    bool m_keepAcrossSceneLoads = false;
};

enum class ConfirmDialogResult { ClosedWithoutDecision, Denied, Confirmed };

template <class Self, class Dialog> class QuestionBuilder : public PopupDialogBuilder<Self, Dialog> {
public:
    Self& WithConfirmKey(LanguageKey key) { return this->Set(m_confirmKey, std::move(key)); }
    Self& WithDenyKey(LanguageKey key) { return this->Set(m_denyKey, std::move(key)); }
    Self& WithConfirmCallback(Callback call) { return this->Add(m_confirmHandler, std::move(call)); }
    Self& WithDenyCallback(Callback call) { return this->Add(m_denyHandler, std::move(call)); }

    // Always ends, after the callbacks; also when nothing could be built.
    engine::Promise<ConfirmDialogResult> BuildAwaitResult(Dialog** popup = nullptr, engine::Cancel token = {}) {
        using enum ConfirmDialogResult;
        const engine::Promise<ConfirmDialogResult> result;
        const auto giving = [result](ConfirmDialogResult answer) { return [result, answer] { result.TrySet(answer); }; };
        WithConfirmCallback(giving(Confirmed)).WithDenyCallback(giving(Denied));
        Dialog* built = this->WithDialogCloseCallback(giving(ClosedWithoutDecision)).Build(std::move(token));
        if (!built) result.TrySet(ClosedWithoutDecision);
        if (popup) *popup = built;
        return result;
    }

protected:
    LanguageKey m_confirmKey, m_denyKey;
    Callback m_confirmHandler, m_denyHandler;
};

class ConfirmDialogBuilder final : public QuestionBuilder<ConfirmDialogBuilder, ConfirmDialog> {
public:
    static ConfirmDialogBuilder Create(LanguageKey message);  // Cancel and Yes
    static ConfirmDialogBuilder CreateYesNo(LanguageKey message);

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = ConfirmDialog::kDefaultAssetPath;
    ConfirmDialog* BuildDialog(AssetKey);
};

class DontShowAgainPopupDialogBuilder final
    : public QuestionBuilder<DontShowAgainPopupDialogBuilder, DontShowAgainPopupDialog> {
public:
    static DontShowAgainPopupDialogBuilder Create(std::shared_ptr<IDontShowAgainHandler>, LanguageKey message);

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = DontShowAgainPopupDialog::kDefaultAssetPath;
    DontShowAgainPopupDialog* BuildDialog(AssetKey);

    std::shared_ptr<IDontShowAgainHandler> m_dontshowHandler;
};

class InfoDialogBuilder final : public PopupDialogBuilder<InfoDialogBuilder, InfoDialog> {
public:
    static InfoDialogBuilder Create(LanguageKey message);
    static InfoDialogBuilder CreateRawMessage(std::string_view text);

    InfoDialogBuilder& WithDismissKey(LanguageKey key) { return Set(m_dismissKey, std::move(key)); }
    InfoDialogBuilder& WithDismissCallback(Callback call) { return Add(m_dismissAction, std::move(call)); }

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = InfoDialog::kDefaultAssetPath;
    InfoDialog* BuildDialog(AssetKey);

    LanguageKey m_dismissKey;
    Callback m_dismissAction;
};

class DisplayOnlyPopupDialogBuilder final
    : public PopupDialogBuilder<DisplayOnlyPopupDialogBuilder, DisplayOnlyPopupDialog> {
public:
    static DisplayOnlyPopupDialogBuilder Create(LanguageKey message);

    DisplayOnlyPopupDialogBuilder& WithLifetime(std::optional<engine::Awaited>);  // throws for a second one

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = InfoDialog::kDefaultAssetPath;  // without a wheel
    DisplayOnlyPopupDialog* BuildDialog(AssetKey);

    std::optional<engine::Awaited> m_lifetimeTask;
};

class ListSelectionDialogBuilder final : public PopupDialogBuilder<ListSelectionDialogBuilder, ListSelectionDialog> {
public:
    static ListSelectionDialogBuilder Create(LanguageKey title, LanguageKey message);

    ListSelectionDialogBuilder& WithCancelKey(LanguageKey key) { return Set(m_cancelKey, std::move(key)); }
    ListSelectionDialogBuilder& WithCancelCallback(Callback call) { return Add(m_cancelCallback, std::move(call)); }
    ListSelectionDialogBuilder& AddItems(const std::vector<ListSelectionItem>&);

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = ListSelectionDialog::kDefaultAssetPath;
    ListSelectionDialog* BuildDialog(AssetKey);

    LanguageKey m_title, m_cancelKey;
    Callback m_cancelCallback;
    std::vector<ListSelectionItem> m_items;
};

class TextInputDialogBuilder final : public PopupDialogBuilder<TextInputDialogBuilder, TextInputDialog> {
public:
    static TextInputDialogBuilder Create(TextInputDialog::Validator, LanguageKey message);

    TextInputDialogBuilder& WithCancelKey(LanguageKey key) { return Set(m_cancelKey, std::move(key)); }
    TextInputDialogBuilder& WithEnterKey(LanguageKey key) { return Set(m_enterKey, std::move(key)); }
    TextInputDialogBuilder& WithPlaceholderText(LanguageKey key) { return Set(m_placeholder, std::move(key)); }
    TextInputDialogBuilder& WithCancelCallback(Callback call) { return Add(m_cancelCallback, std::move(call)); }
    TextInputDialogBuilder& WithEnterCallback(TextInputDialog::Entered call) {
        return Add(m_enterCallback, std::move(call));
    }

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = TextInputDialog::kDefaultAssetPath;
    TextInputDialog* BuildDialog(AssetKey);

    TextInputDialog::Validator m_validator;
    LanguageKey m_cancelKey, m_enterKey, m_placeholder;
    Callback m_cancelCallback;
    TextInputDialog::Entered m_enterCallback;
};

class ThreeOptionDialogBuilder final : public PopupDialogBuilder<ThreeOptionDialogBuilder, ThreeOptionDialog> {
public:
    static ThreeOptionDialogBuilder Create(LanguageKey title, LanguageKey message);

    ThreeOptionDialogBuilder& WithOption1Key(LanguageKey key) { return Set(m_op1Key, std::move(key)); }
    ThreeOptionDialogBuilder& WithOption2Key(LanguageKey key) { return Set(m_op2Key, std::move(key)); }
    ThreeOptionDialogBuilder& WithOption3Key(LanguageKey key) { return Set(m_op3Key, std::move(key)); }
    ThreeOptionDialogBuilder& WithOption1Callback(Callback call) { return Add(m_op1Handler, std::move(call)); }
    ThreeOptionDialogBuilder& WithOption2Callback(Callback call) { return Add(m_op2Handler, std::move(call)); }
    ThreeOptionDialogBuilder& WithOption3Callback(Callback call) { return Add(m_op3Handler, std::move(call)); }

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = ThreeOptionDialog::kDefaultAssetPath;
    ThreeOptionDialog* BuildDialog(AssetKey);

    LanguageKey m_title, m_op1Key, m_op2Key, m_op3Key;
    Callback m_op1Handler, m_op2Handler, m_op3Handler;
};

}  // namespace VYRGames::UserInterface::Dialogs
