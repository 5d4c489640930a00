#pragma once

#include <string_view>

#include "engine/core/event.h"
#include "game/data/records/championship.h"
#include "game/modes/career/single_events.h"
#include "game/modes/menus/truck_carousel.h"
#include "game/screens/collection/truck_order.h"
#include "game/shell/game_mode_base.h"

namespace game {

class ChampionshipSelectMenu;
class MainMenu;
class Showroom;
class SinglePlayerLevelSelectMenu;
class TruckCollection;

enum class GameModeMainMenuState { Notes, Play, GameMode, Truck, Level, Championship, Info, OrbitCamera, None };

// Where the game begins, and where all other modes return to: the player pages through the trucks, buys one, and chooses
// what to do with it. It always opens on the profile's truck, and each truck that it shows becomes that, owned or not.
// Source files: game_mode_main_menu.cpp (opening, paging, closing), main_menu_commands.cpp (buttons and where they lead),
// main_menu_buying.cpp (what a truck costs and can do, and the first purchase).
class GameModeMainMenu final : public GameModeBase {
public:
    explicit GameModeMainMenu(int truck = 0);
    GameModeMainMenu(const LevelAsset&, const ChampionshipInfo*);  // makes it the current level
    ~GameModeMainMenu() override;

    static inline GameModeMainMenu* instance = nullptr;  // the latest, while it exists
    static inline GameModeMainMenuState state = GameModeMainMenuState::Notes;
    // The result of the last check of the truck's power
    static inline TruckHorsepowerState hpState = TruckHorsepowerState::NotEnoughMaxPower;

    engine::Event<const TruckAsset&> onTruckChanged;

    // While the menu is not open these do nothing.
    void GotoTruck(int oid, bool fromRight, bool makeHome);
    void GotoNextTruck();
    void GotoPreviousTruck();
    void LoadTruckStatistics();
    void MenuButton(std::string_view command);  // does what the button of this name does

    bool IsOpen() const { return isOpen_; }
    void OpenTruckCollection(std::optional<TruckSort> = {});

    TruckAsset& GetSelectedTruck() { return carousel_.GetSelectedTruck(); }
    int GetSelectedTruckOID() { return GetSelectedTruck().oid; }

    engine::Task<> Open(GameModeMachine&) override;
    void Loaded(GameModeMachine&) override { PlayJukebox(); }
    void ManualUpdate(GameModeMachine&) override { OnKeyDowns(); }
    void Refresh() override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;

private:
    struct Command;
    static const Command kCommands[];

    // game_mode_main_menu.cpp
    void Enter(GameModeMainMenuState);
    void OnKeyDowns();
    static void PlayJukebox();
    engine::Task<> Greet();
    static engine::Task<> CatchUpWithBackend(engine::Cancel left);
    void RefreshTruckList();
    void ListenToTruckPages();
    // Wraps a callback, so that it does nothing once the menu is closed
    std::function<void()> WhileOpen(void (GameModeMainMenu::*)());

    // main_menu_commands.cpp
    void FollowMessage(const std::string& action);
    void AskExit();
    void OpenGarage();
    void CreateTruck();
    void OpenLevelEditor();
    void CommunityLevels();
    void SinglePlayer();
    void EventBack();
    const LevelAsset& SelectedLevel() const;
    bool AllowLevelSelection() const;
    void Championship();
    void CloseChampionships();
    void SelectChampionship(int);

    // main_menu_buying.cpp
    void RefreshBuyBack();
    void BuyBackDelegate();
    void TruckCollectionDelegate() { OpenTruckCollection(); }
    void OnCollectionClosed();
    void PurchaseTruck();
    void OnTruckUnlocked();
    void FirstPurchaseShowMenu();
    void ConfirmFirstPurchaseChoice();

    TruckCarousel carousel_;
    lint selectedLevel_{0, 0};  // index in DatabaseAssets::AllLevels
    int homeTruckOID_ = -1;     // the last of their own trucks that the player chose; a button leads back to it
    bool firstPurchase_ = false, isOpen_ = false;

    engine::Ref<Showroom> showroom_;
    engine::Ref<MainMenu> menu_;
    engine::Ref<SinglePlayerLevelSelectMenu> singlePlayerMenu_;
    engine::Ref<ChampionshipSelectMenu> championshipMenu_;
    engine::Ref<TruckCollection> collection_;
    engine::Subscription liveriesChanged_, languageChanged_, loggedIn_, messageFollowed_, arenaShown_;
};

}  // namespace game
