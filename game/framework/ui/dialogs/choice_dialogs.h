#pragma once

#include <any>
#include <memory>

#include "game/framework/ui/dialogs/popup_dialog_base.h"

// Popups that end with the press of a button. Each Create gives nullptr where the document is missing; a key that is not
// valid means the kind's own. The builders are the handy way to call them.
namespace game {

class InfoDialog : public PopupDialogBase {
public:
    static constexpr const char* kDefaultAssetPath = "UI/PopupDialog";

    static InfoDialog* CreateInfoDialog(LanguageKey message, LanguageKey dismissKey, Callback dismissed, AssetKey = {});

    static void Describe(engine::Type<InfoDialog>&);

private:
    bool WireUI(doc::Element& root) override;
};

class ConfirmDialog : public PopupDialogBase {
public:
    static constexpr const char* kDefaultAssetPath = "UI/ConfirmDialog";

    template <std::derived_from<ConfirmDialog> T = ConfirmDialog>
    static T* CreateConfirmDialog(LanguageKey message, LanguageKey denyKey, LanguageKey confirmKey, Callback denied,
                                  Callback confirmed, AssetKey key = {}) {
        T* popup = CreateDialog<T>(key.Valid() ? key : T::kDefaultAssetPath);
        if (!popup) return nullptr;
        popup->SetMessage(message);
        popup->AddButton("deny", Or(denyKey, CommonKeys::Cancel), std::move(denied), Role::Back);
        popup->AddButton("confirm", Or(confirmKey, CommonKeys::Confirm), std::move(confirmed), Role::Primary);
        return popup;
    }

    void SetConfirmButtonKey(LanguageKey key) { SetText("confirm", std::move(key)); }
    void SetDenyButtonKey(LanguageKey key) { SetText("deny", std::move(key)); }
    void SetYesBackground(engine::Colour tint) { TintButton("confirm", tint); }  // for a yes that hurts

    static void Describe(engine::Type<ConfirmDialog>&);
};

// Keeps a player's wish not to be asked again. Whoever asks looks there first.
class IDontShowAgainHandler {
public:
    virtual ~IDontShowAgainHandler() = default;
    virtual LanguageKey ToggleKey() const { return {}; }  // beside the box; None: the usual words
    virtual void DontShowAgain(bool) = 0;                 // after each press of the box
};

class DontShowAgainPopupDialog : public ConfirmDialog {
public:
    static constexpr const char* kDefaultAssetPath = "UI/DontShowAgainPopupDialog";

    static DontShowAgainPopupDialog* CreateDontShowAgainDialog(std::shared_ptr<IDontShowAgainHandler>, LanguageKey message,
                                                               LanguageKey denyKey, LanguageKey confirmKey, Callback denied,
                                                               Callback confirmed, AssetKey = {});

    static void Describe(engine::Type<DontShowAgainPopupDialog>&);

private:
    bool WireUI(doc::Element& root) override;
    void Refresh(doc::Element& root) override;

    std::shared_ptr<IDontShowAgainHandler> dontshowHandler_;
};

// The back key presses the option that says Cancel, if there is one.
class ThreeOptionDialog : public PopupDialogBase {
public:
    static constexpr const char* kDefaultAssetPath = "UI/ThreeOptionDialog";

    static ThreeOptionDialog* CreateTheOptionDialog(LanguageKey title, LanguageKey message, LanguageKey key1,
                                                    LanguageKey key2, LanguageKey key3, Callback chosen1, Callback chosen2,
                                                    Callback chosen3, AssetKey = {});

    void SetOption1Key(LanguageKey key) { SetText("option1", std::move(key)); }
    void SetOption2Key(LanguageKey key) { SetText("option2", std::move(key)); }
    void SetOption3Key(LanguageKey key) { SetText("option3", std::move(key)); }
    void SetLeftButtonKey(LanguageKey key) { SetOption1Key(std::move(key)); }
    void SetMiddleButtonKey(LanguageKey key) { SetOption2Key(std::move(key)); }
    void SetRightButtonKey(LanguageKey key) { SetOption3Key(std::move(key)); }

    static void Describe(engine::Type<ThreeOptionDialog>&);
};

// An entry of a list to choose from. Its name is shown as it is.
struct ListSelectionItem {
    std::string displayName;
    Callback onSelected;
    std::any userData = {};  // the caller's own
};

class ListSelectionDialog : public PopupDialogBase {
public:
    static constexpr const char* kDefaultAssetPath = "UI/ListSelectionDialog";

    static ListSelectionDialog* CreateListSelectionDialog(LanguageKey title, LanguageKey message,
                                                          std::vector<ListSelectionItem>, LanguageKey cancelKey,
                                                          Callback cancelled, AssetKey = {});

    static void Describe(engine::Type<ListSelectionDialog>&);

private:
    bool WireUI(doc::Element& root) override;

    std::vector<ListSelectionItem> items_;
};

}  // namespace game
