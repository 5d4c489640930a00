#pragma once

#include "game/framework/ui/dialogs/popup_dialog_base.h"

namespace game {

// A message without buttons. Its owner closes it, or it goes when its lifetime ends, however that ends. While a lifetime
// runs, nothing on the screen takes input.
class DisplayOnlyPopupDialog : public PopupDialogBase {
public:
    static constexpr const char* kDefaultAssetPath = "UI/OperationPopupDialog";

    template <std::derived_from<DisplayOnlyPopupDialog> T = DisplayOnlyPopupDialog>
    static T* CreateDisplayOnlyDialog(LanguageKey message, std::optional<engine::Awaited> lifetime = {}, AssetKey key = {}) {
        T* popup = CreateDialog<T>(key.Valid() ? key : T::kDefaultAssetPath);
        if (!popup) return nullptr;
        popup->SetMessage(message);
        if (lifetime) popup->LiveAsLongAs(std::move(*lifetime));
        return popup;
    }

    static void Describe(engine::Type<DisplayOnlyPopupDialog>&);

private:
    void LiveAsLongAs(engine::Awaited);
};

class CancellableDisplayPopupDialog : public DisplayOnlyPopupDialog {
public:
    static constexpr const char* kDefaultAssetPath = "UI/CancellableSpinnerPopupDialog";

    static CancellableDisplayPopupDialog* CreateCancellableDisplayDialog(LanguageKey message, AssetKey = {});

    bool IsCancelled() const { return cancelled_; }
    void OnDialogCancelled(Callback);  // at once if that has happened, or if it is gone
    void SetCancelButtonAvailable(bool available) { EnableButton("cancel", available); }

    static void Describe(engine::Type<CancellableDisplayPopupDialog>&);

private:
    Farewell onDialogCancelled_;
    bool cancelled_ = false;
};

}  // namespace game
