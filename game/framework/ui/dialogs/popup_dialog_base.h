#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/colour.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/dialogs/dialogs_cfg.h"
#include "game/framework/ui/user_interface.h"
#include "game/framework/ui/uxml_dialog.h"

namespace engine::ui::doc {
class Markup;
}

namespace game {

namespace doc = engine::ui::doc;

using Callback = std::function<void()>;

// The words of buttons that nobody has given others.
namespace CommonKeys {
extern const LanguageKey Ok, Cancel, Confirm, Yes, No, Done, Close;
}
inline const LanguageKey& Or(const LanguageKey& key, const LanguageKey& fallback) {
    return key == LanguageKey::None ? fallback : key;
}

// A popup that somebody holds.
class IPopupDialog : public IUserInterface {
public:
    virtual void SetMessage(const LanguageKey&) = 0;
};

// A plate in the middle of a darkened screen. Its document has "dialog", the cover, and in it "plate" and "message"; "title"
// and the row "buttons" where it needs them. A label without a text takes no room. All that is public may be asked of it
// right away, though its elements come two frames later.
class PopupDialogBase : public UXMLDialog, public IPopupDialog {
public:
    enum class AnimationState { Opening, Open, Closing, Closed };  // buttons work only while it is open

    template <std::derived_from<PopupDialogBase> T> static T* CreateDialog(const AssetKey& key) {  // nullptr: no document
        doc::Markup* markup = MarkupOf(key);
        if (!markup) return nullptr;
        T& popup = engine::SceneObject::Create(std::string(engine::RecordOf<T>().ShortName())).template Add<T>();
        popup.Begin(*markup);
        return &popup;
    }
    template <class T> static engine::Task<engine::Ref<T>> CreateDialogAsync(AssetKey key) {
        co_return CreateDialog<T>(key);
    }

    AnimationState AnimState() const { return animState_; }
    void SetOverlayColour(engine::Colour);
    void SetSortingOrder(int order) { sortingOrder_ = order; }  // right after creation. Else it lies above everything

    // From any thread:
    void SetMessage(const LanguageKey&) override;  // None leaves the one it has
    void SetActive(bool) override;
    void CloseDialog();  // it fades, then it is destroyed
    void Dispose() override { CloseDialog(); }
    void Destroy();  // without fading
    void CancelWithToken(engine::Cancel);
    void OnDialogClosed(Callback call) { onDialogClosed_.Add(std::move(call)); }  // when it is gone, however it went
    void OnUIDestroyed(Callback call) override { OnDialogClosed(std::move(call)); }

    void Close() override { CloseDialog(); }
    engine::Task<> HideAsync() override;
    void OnUpdate() override;

    static void Describe(engine::Type<PopupDialogBase>&);

protected:
    enum class Role {
        Plain,
        Primary,  // the one that counts: orange, and it has the focus
        Back,     // the back key presses it
    };

    // Buttons stand in the order they were added. A press starts closing the popup, then calls.
    void AddButton(std::string name, LanguageKey label, Callback pressed, Role = Role::Plain);
    void SetBackButton(std::string name) { backButton_ = std::move(name); }
    void EnableButton(std::string_view name, bool);
    void ShowButton(std::string_view name, bool);
    bool IsButtonShown(std::string_view name);
    void TintButton(std::string_view name, engine::Colour);
    virtual void Press(std::string_view name);
    void CloseAndCall(Callback);

    void SetText(std::string element, LanguageKey);  // of a label or button; any thread. It follows the language

    bool WireUI(doc::Element& root) override;
    virtual void Refresh(doc::Element& root);  // shows what was asked for
    void RefreshIfWired();
    virtual doc::Ptr<doc::Element> FirstFocus();  // null: nothing

    void OnWired() override;
    void OnUnwire() override;
    bool OnBackRequested() override;

private:
    struct Button {
        std::string name;
        Callback pressed;
        bool primary = false, enabled = true, shown = true;
        std::optional<engine::Colour> tint = {};
    };

    static doc::Markup* MarkupOf(const AssetKey&);
    void Begin(doc::Markup&);
    Button& ButtonNamed(std::string_view);
    void ConfigureDocument(doc::Document&) override;
    int PanelSortingOrder() const override;
    bool AllowMultipleInstances() const override { return true; }

    engine::Ref<doc::Markup> markup_;
    std::map<std::string, LanguageKey, std::less<>> texts_;  // by the name of the element
    std::vector<Button> buttons_;
    std::string backButton_;
    std::optional<engine::Colour> screenOverlay_;  // none: that of the sheet
    std::optional<int> sortingOrder_;
    std::vector<engine::Cancel> tokens_;
    AnimationState animState_ = AnimationState::Opening;
    Farewell onDialogClosed_;
};

}  // namespace game
