#pragma once

#include "game/framework/ui/dialogs/choice_dialogs.h"
#include "game/framework/ui/dialogs/display_dialogs.h"
#include "game/framework/ui/dialogs/text_input_dialog.h"

// Popups with more than DialogUtil lets one say. Main thread only.
//     ConfirmDialogBuilder::CreateYesNo({"sell", "Sell it?"}).WithConfirmCallback([this] { Sell(); }).Build();
// A key replaces the one before; a callback runs after those before.
namespace game {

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
    Self& WithDialogCloseCallback(Callback call) { return Add(onDialogClosed_, std::move(call)); }
    Self& WithCanvasSortingOrder(int order) { return Set(canvasSortOrder_, order); }  // else above everything
    Self& WithKeepAcrossSceneLoads() { return Set(keepAcrossSceneLoads_, true); }
    Self& WithAssetKey(AssetKey key) { return Set(assetKey_, std::move(key)); }
    Self& WithBackgroundColor(engine::Colour colour) { return Set(backgroundColor_, colour); }

    // nullptr: there is no such document. The token destroys it.
    Dialog* Build(engine::Cancel token = {}) {
        Dialog* popup = This().BuildDialog(assetKey_.Valid() ? assetKey_ : Self::kDefaultAssetKey);
        if (!popup) return nullptr;
        popup->OnDialogClosed(onDialogClosed_);
        if (canvasSortOrder_) popup->SetSortingOrder(*canvasSortOrder_);
        popup->SetOverlayColour(backgroundColor_);
        if (keepAcrossSceneLoads_) popup->GetObject().KeepAcrossLoads();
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

    LanguageKey message_;

private:
    Callback onDialogClosed_;
    AssetKey assetKey_;
    engine::Colour backgroundColor_ = engine::Colour32(60, 60, 60, 140);
    std::optional<int> canvasSortOrder_;
    bool keepAcrossSceneLoads_ = false;
};

enum class ConfirmDialogResult { ClosedWithoutDecision, Denied, Confirmed };

template <class Self, class Dialog> class QuestionBuilder : public PopupDialogBuilder<Self, Dialog> {
public:
    Self& WithConfirmKey(LanguageKey key) { return this->Set(confirmKey_, std::move(key)); }
    Self& WithDenyKey(LanguageKey key) { return this->Set(denyKey_, std::move(key)); }
    Self& WithConfirmCallback(Callback call) { return this->Add(confirmHandler_, std::move(call)); }
    Self& WithDenyCallback(Callback call) { return this->Add(denyHandler_, std::move(call)); }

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
    LanguageKey confirmKey_, denyKey_;
    Callback confirmHandler_, denyHandler_;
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

    std::shared_ptr<IDontShowAgainHandler> dontshowHandler_;
};

class InfoDialogBuilder final : public PopupDialogBuilder<InfoDialogBuilder, InfoDialog> {
public:
    static InfoDialogBuilder Create(LanguageKey message);
    static InfoDialogBuilder CreateRawMessage(std::string_view text);

    InfoDialogBuilder& WithDismissKey(LanguageKey key) { return Set(dismissKey_, std::move(key)); }
    InfoDialogBuilder& WithDismissCallback(Callback call) { return Add(dismissAction_, std::move(call)); }

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = InfoDialog::kDefaultAssetPath;
    InfoDialog* BuildDialog(AssetKey);

    LanguageKey dismissKey_;
    Callback dismissAction_;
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

    std::optional<engine::Awaited> lifetimeTask_;
};

class ListSelectionDialogBuilder final : public PopupDialogBuilder<ListSelectionDialogBuilder, ListSelectionDialog> {
public:
    static ListSelectionDialogBuilder Create(LanguageKey title, LanguageKey message);

    ListSelectionDialogBuilder& WithCancelKey(LanguageKey key) { return Set(cancelKey_, std::move(key)); }
    ListSelectionDialogBuilder& WithCancelCallback(Callback call) { return Add(cancelCallback_, std::move(call)); }
    ListSelectionDialogBuilder& AddItems(const std::vector<ListSelectionItem>&);

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = ListSelectionDialog::kDefaultAssetPath;
    ListSelectionDialog* BuildDialog(AssetKey);

    LanguageKey title_, cancelKey_;
    Callback cancelCallback_;
    std::vector<ListSelectionItem> items_;
};

class TextInputDialogBuilder final : public PopupDialogBuilder<TextInputDialogBuilder, TextInputDialog> {
public:
    static TextInputDialogBuilder Create(TextInputDialog::Validator, LanguageKey message);

    TextInputDialogBuilder& WithCancelKey(LanguageKey key) { return Set(cancelKey_, std::move(key)); }
    TextInputDialogBuilder& WithEnterKey(LanguageKey key) { return Set(enterKey_, std::move(key)); }
    TextInputDialogBuilder& WithPlaceholderText(LanguageKey key) { return Set(placeholder_, std::move(key)); }
    TextInputDialogBuilder& WithCancelCallback(Callback call) { return Add(cancelCallback_, std::move(call)); }
    TextInputDialogBuilder& WithEnterCallback(TextInputDialog::Entered call) { return Add(enterCallback_, std::move(call)); }

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = TextInputDialog::kDefaultAssetPath;
    TextInputDialog* BuildDialog(AssetKey);

    TextInputDialog::Validator validator_;
    LanguageKey cancelKey_, enterKey_, placeholder_;
    Callback cancelCallback_;
    TextInputDialog::Entered enterCallback_;
};

class ThreeOptionDialogBuilder final : public PopupDialogBuilder<ThreeOptionDialogBuilder, ThreeOptionDialog> {
public:
    static ThreeOptionDialogBuilder Create(LanguageKey title, LanguageKey message);

    ThreeOptionDialogBuilder& WithOption1Key(LanguageKey key) { return Set(op1Key_, std::move(key)); }
    ThreeOptionDialogBuilder& WithOption2Key(LanguageKey key) { return Set(op2Key_, std::move(key)); }
    ThreeOptionDialogBuilder& WithOption3Key(LanguageKey key) { return Set(op3Key_, std::move(key)); }
    ThreeOptionDialogBuilder& WithOption1Callback(Callback call) { return Add(op1Handler_, std::move(call)); }
    ThreeOptionDialogBuilder& WithOption2Callback(Callback call) { return Add(op2Handler_, std::move(call)); }
    ThreeOptionDialogBuilder& WithOption3Callback(Callback call) { return Add(op3Handler_, std::move(call)); }

private:
    friend PopupDialogBuilder;
    static constexpr const char* kDefaultAssetKey = ThreeOptionDialog::kDefaultAssetPath;
    ThreeOptionDialog* BuildDialog(AssetKey);

    LanguageKey title_, op1Key_, op2Key_, op3Key_;
    Callback op1Handler_, op2Handler_, op3Handler_;
};

}  // namespace game
