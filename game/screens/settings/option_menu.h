#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "game/framework/core/token_bucket.h"
#include "game/framework/localization/language_info.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/screens/settings/option_list.h"

namespace game {

// The options: a row of tabs, and the settings of the one that is chosen. It lies over whatever opened it, and has the keys
// until it closes. Left and right change the tab while the row of tabs has the focus; Q, E and the shoulders of a pad always.
class UIOptionMenu final : public UXMLDialog {
public:
    // Which tabs are offered. There is none for rating the game.
    enum ActiveOptions {
        None = 0,
        Controls = 1,
        Audio = 2,
        Graphics = 4,
        Language = 8,
        Debug = 16,
        Rate = 32,
        Parental = 128,
        Credits = 256,
        Gameplay = 512,
        SavedGames = 1024,
        Multiplayer = Controls | Audio | Graphics | Parental | Gameplay,
        Singleplayer = Multiplayer | Language | Debug | Rate,
        All = Singleplayer | Credits | SavedGames,  // saved games replace the career, so they are never offered during a run
    };

    // Opens the options on their first tab. Menus and driving controls are hidden meanwhile. `onHide` is called when it has
    // closed.
    static void Show(std::function<void()> onHide, ActiveOptions);
    using UXMLDialog::Show;
    static void SetActiveMainContainer(bool);  // false: it makes room for a screen that it has opened

    void OnUpdate() override;
    static void Describe(engine::Type<UIOptionMenu>&);

private:
    struct Tab;
    static const Tab kTabs[];

    int PanelSortingOrder() const override { return 2000; }
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(PanelSortingOrder()); }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;

    void Choose(std::size_t offeredTab);
    void StepTab(int direction);
    void FillList();

    ActiveOptions active_ = All;
    std::function<void()> onHide_;
    TokenBucket::Token disableLegacyUiToken_;

    std::vector<const Tab*> offered_;
    std::size_t chosen_ = 0;
    std::optional<OptionList> list_;
    std::unique_ptr<UIOptionTab> tab_;
    LanguageId shownLanguage_{};
    MenuKeys keys_;
};

}  // namespace game
