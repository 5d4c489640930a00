#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// The interface over the showroom: the template "ui_main_menu". Once it IsWired, it shows what the game mode tells it. It
// decides nothing: each button sends its name, and left and right send the names of the arrows.
class MainMenu final : public UXMLController {
public:
    enum class Page { None, Showroom, Play, Orbit };

    struct TruckFacts {
        std::string name;
        bool owned = false;
        std::string price;  // empty: the truck can't be bought with cash
        bool affordable = false;
        int horsePower = 0, maxHorsePower = 1;
        int place = 0, listed = 0;           // the truck's place in the carousel, from 0, and how many trucks that has
        int ownedTrucks = 0, allTrucks = 0;  // how many trucks of the catalogue the player has, and how many there are
    };

    static MainMenu* Instance();  // nullptr: there is no main menu

    std::function<void(std::string_view command)> menuButton;

    void ShowPage(Page);
    Page CurrentPage() const { return page_; }
    void ShowTruck(const TruckFacts&);
    void ShowBuyBack(bool);
    void ShowPresents(int trucks);  // how many trucks the player gets as presents; 0: none
    void ShowNewBodies(bool);       // whether there are new bodies that can be painted
    void ShowFirstPurchase();       // hides everything that leads away from buying a truck

    static bool ToggleEnabled(int index);  // for the numbers of toggles see ModeToggleConfig

    void OnUpdate() override;
    static void Describe(engine::Type<MainMenu>&);

private:
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnWantsDisableLegacyUIChanged(bool disableLegacyUI);
    static bool HasKeys();
    void Send(std::string_view command) const;
    void ShowCash();
    void ShowPower();
    void ShowUnread();  // shows whether there are unread messages
    void ShowWhoPlays();
    void ShowWaysToAccount();
    void NameIcon();

    Page page_ = Page::None;
    std::array<std::weak_ptr<doc::Element>, 4> chosen_;  // the buttons that the player last selected on each page
    MenuKeys keys_;
    int shownCash_ = -1;
    int power_ = 0, shownPower_ = 0, powerBefore_ = 0;
    double powerSince_ = 0;  // when the gauge began to move, in unscaled time
    bool isFirstPurchase_ = false;
    std::string shownUnread_, shownUser_;
    std::string ownerOffline_;  // says who plays while no server knows them; empty: the machine's own career is open
    const doc::Element *reachedByKeys_ = nullptr, *namedIcon_ = nullptr;  // never used as pointers, only compared
    engine::Subscription stepsAside_, signedOut_;
};

}  // namespace game
