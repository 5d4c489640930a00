#pragma once

#include <any>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/colour.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/dialogs/dialogs_cfg.h"
#include "game/framework/ui/user_interface.h"
#include "game/framework/ui/uxml_dialog.h"

namespace engine {
class Texture;
}
namespace engine::ui::doc {
class Markup;
}

namespace game {

namespace doc = engine::ui::doc;

using Callback = std::function<void()>;

// Default texts of buttons.
namespace CommonKeys {
extern const LanguageKey Ok, Cancel, Confirm, Yes, No, Done, Close;
}
inline const LanguageKey& Or(const LanguageKey& key, const LanguageKey& fallback) {
    return key == LanguageKey::None ? fallback : key;
}

// An entry in a list that the player chooses from. Its name isn't translated.
struct ListSelectionItem {
    std::string displayName;
    Callback onSelected;
    std::any userData = {};        // free for use by the caller
    std::string description = {};  // in small letters below the name
    std::string picture = {};      // the path of a texture, shown beside it
};

// Keeps a player's wish not to be asked again. Whoever asks looks there first.
class IDontShowAgainHandler {
public:
    virtual ~IDontShowAgainHandler() = default;
    virtual LanguageKey ToggleKey() const { return {}; }  // the text beside the check box; None: the usual one
    virtual void DontShowAgain(bool) = 0;                 // called after each click on the check box
};

// A text to type. While the validator disagrees, the primary button and Return do nothing.
struct PopupInput {
    std::function<void(std::string)> entered = {};  // called when the player presses the primary button
    std::function<bool(const std::string&)> validator = {};
    std::function<std::string(std::string)> sanitizer =
        {};  // rewrites the text, and refuses letters of which it leaves nothing
    std::string text = {};
    LanguageKey placeholder = {};
    bool showPasteButton = false, password = false;
};

// Texts, buttons and callbacks of a popup. Empty parts take no space.
struct Popup {
    struct Button {
        LanguageKey label;
        Callback pressed = {};  // called after the popup has begun to close
        bool primary = false;   // the one that counts: orange, and it has the focus
        std::string name = {};  // name of the button's element; empty: "button0" and so on
        bool available = true;  // false: it is grey, and neither a press nor the back key counts
    };
    LanguageKey title = {}, message = {};
    engine::Ref<engine::Texture> picture = {};
    std::vector<ListSelectionItem> items = {};
    std::optional<PopupInput> input = {};
    std::shared_ptr<IDontShowAgainHandler> dontShowAgain = {};
    bool busy = false;  // true: it shows a turning wheel, and no button has the focus until a key or the mouse goes there

    std::vector<Button> buttons = {};  // in the order of reading
    int backButton = -1;               // the index of that which the back key presses; -1: the key does nothing
    Callback back = {};                // if set, the back key closes the popup and calls this instead
    Callback closed = {};              // called when the popup is gone, for whatever reason

    // The popup closes when its lifetime or its token ends. While a lifetime runs, nothing on the screen takes input.
    std::optional<engine::Awaited> lifetime = {};
    engine::Cancel token = {};

    AssetKey document = {};  // another document than UI/PopupDialog, with those of its elements that the popup needs
    std::optional<engine::Colour> background = {};  // none: the colour of the style sheet
    std::optional<int> sortingOrder = {};           // none: above everything
    bool keepAcrossSceneLoads = true;
};

// An open popup, as other code controls it.
class IPopupDialog : public IUserInterface {
public:
    virtual void SetMessage(const LanguageKey&) = 0;
};

// A plate in the middle of a darkened screen: what all popups of the game are, whoever asks for them. Its elements come two
// frames after the call.
class PopupDialog final : public UXMLDialog, public IPopupDialog {
public:
    enum class AnimationState { Opening, Open, Closing, Closed };  // buttons work only while it is open

    static PopupDialog* Show(Popup);  // nullptr: there is no such document
    using UXMLDialog::Show;           // shows it again after Hide

    AnimationState AnimState() const { return animState_; }
    void Press(std::string_view button);  // presses the button as a player would
    void SetButtonAvailable(std::string_view button, bool);

    // Any thread may call these:
    void SetMessage(const LanguageKey&) override;  // LanguageKey::None keeps the present text
    void SetActive(bool) override;
    void CloseDialog();  // the popup fades out and is destroyed
    void Dispose() override { CloseDialog(); }
    void Destroy();  // closes it at once, without fading
    // Called when the popup is gone, however it was closed
    void OnDialogClosed(Callback call) { onDialogClosed_.Add(std::move(call)); }
    void OnUIDestroyed(Callback call) override { OnDialogClosed(std::move(call)); }

    void Close() override { CloseDialog(); }
    engine::Task<> HideAsync() override;
    void OnUpdate() override;

    static void Describe(engine::Type<PopupDialog>&);

private:
    void ConfigureDocument(doc::Document&) override;
    int PanelSortingOrder() const override;
    std::span<const PadHint> PadHints() const override;
    bool AllowMultipleInstances() const override { return true; }

    bool WireUI(doc::Element& root) override;
    void WireItems(doc::Element& list);
    void WireInput(doc::Element& root);
    void OnWired() override;
    void OnUnwire() override;
    bool OnBackRequested() override;

    void Refresh(doc::Element& root);  // shows what was asked for, in the player's present language
    void RefreshIfWired();
    void SetInputText(std::string);
    Popup::Button& ButtonOf(std::string_view name);
    bool IsUsable(const Popup::Button&) const;
    void CloseAndCall(Callback);

    Popup shown_;
    engine::Ref<doc::Markup> markup_;
    AnimationState animState_ = AnimationState::Opening;
    Farewell onDialogClosed_;
};

}  // namespace game
