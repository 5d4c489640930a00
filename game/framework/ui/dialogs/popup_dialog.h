#pragma once

#include <any>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/colour.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// An entry of a list to choose from. Its name is shown as it is.
struct ListSelectionItem {
    std::string DisplayName;
    std::function<void()> OnSelected;
    std::any UserData;  // the caller's own
};

// Keeps a player's wish not to be asked again. Whoever asks looks there first.
class IDontShowAgainHandler {
public:
    virtual ~IDontShowAgainHandler() = default;
    virtual LanguageKey ToggleKey() const { return {}; }  // beside the box; None: the usual words
    virtual void DontShowAgain(bool) = 0;                 // after each press of the box
};

// What a popup shows, and whom it tells. What is empty takes no room.
struct Popup {
    struct Button {
        LanguageKey label;
        std::function<void()> pressed = {};  // after the popup was closed
        bool primary = false;                // the one that counts
    };
    struct Input {
        std::string text;
        LanguageKey placeholder;
        std::function<bool(const std::string&)> validator;  // may this be entered?
        std::function<std::string(std::string)> sanitizer;  // none: it stays as written
        std::function<void(std::string)> entered;           // by the primary button or Return
        bool showPasteButton = false;
    };

    LanguageKey title = {}, message = {};
    engine::Ref<engine::Texture> picture = {};
    std::vector<Button> buttons = {};  // from left to right
    std::vector<ListSelectionItem> items = {};
    std::optional<Input> input = {};
    std::shared_ptr<IDontShowAgainHandler> dontShowAgain = {};
    bool busy = false;                  // a wheel turns
    int backButton = -1;                // the index of that which the back key presses; -1: the key does nothing
    std::function<void()> back = {};    // in place of that: the key closes the popup, and this follows
    std::function<void()> closed = {};  // when it is gone, however it went

    int canvasSortingOrder = 0;  // 0: above all that is on the screen
    engine::Colour background{0.12f, 0.1f, 0.09f, 0.62f};
};

// One document for all questions and messages. DialogUtil makes them.
class PopupDialog final : public UXMLDialog {
public:
    static PopupDialog& Show(Popup);
    using UXMLDialog::Show;  // again, after Hide

    void SetMessage(const LanguageKey&);

    static void Describe(engine::Type<PopupDialog>&);

private:
    int PanelSortingOrder() const override;
    bool AllowMultipleInstances() const override { return true; }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;
    bool OnBackRequested() override;

    void WireButtons(doc::Element& row);
    void WireItems(doc::Element& list);
    void WireInput(doc::Element& entry);
    void WireDontShowAgain(const doc::Ptr<doc::Element>& toggle);
    void Press(std::size_t button);
    void CloseAndCall(std::function<void()>);

    Popup popup;
    doc::Ptr<doc::Button> primary;  // or else the first: it has the focus
};

}  // namespace game
