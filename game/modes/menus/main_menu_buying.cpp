// What a truck costs and can do, and how players buy it.
#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/ui/sprite/kit.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/data/store/upgrades.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/modes/career/knockout/game_mode_knockout.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/modes/menus/showroom.h"
#include "game/screens/collection/truck_collection.h"
#include "game/screens/collection/truck_info.h"
#include "game/screens/collection/truck_purchase.h"
#include "game/screens/menus/main_menu.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

// With the first truck that they pay for, players get many more. The menu says so until they have looked at them, or have
// started the game a few times.
static constexpr const char *kPresentsSeen = "PRESENTS_SEEN", *kPresentsTold = "PRESENTS_TOLD";

static int CountPresents() {
    constexpr int kStarts = 3;
    static const int told = Preferences::Int(kPresentsTold);  // how many starts have shown it before this one
    if (told >= kStarts) return 0;
    Preferences::Set(kPresentsTold, told + 1);
    return int(std::ranges::count_if(Database::UnlockedTrucks(),
                                     [](const TruckAsset* truck) { return !truck->unlocked && !truck->isLivery; }));
}

static bool CanBuy(const TruckAsset& truck) { return !truck.isInApp && Database::profile->cash() >= truck.cost; }

void GameModeMainMenu::LoadTruckStatistics() {
    if (!isOpen_) return;
    const TruckAsset& truck = GetSelectedTruck();
    menu_->ShowTruck({
        .name = Database::GetTruckNameOverride(truck.oid).value_or(truck.displayName),
        .owned = Database::IsTruckUnlocked(truck.oid),
        .price = truck.isInApp ? "" : CashText(truck.cost),
        .affordable = CanBuy(truck),
        .horsePower = Database::FindTruckHorsePower(truck),
        .maxHorsePower = Database::FindTruckMaxHorsePower(&truck),
        .place = carousel_.Selection(),
        .listed = int(carousel_.SortTruckList().size()),
        .ownedTrucks = int(Database::UnlockedTrucks().size()),
        .allTrucks = int(DatabaseAssets::AllTrucks.size()),
    });
    // Not before trucks for sale, whose sign stands where the menu says it.
    const bool tells = Database::IsTruckUnlocked(truck.oid) && !firstPurchase_ && !Preferences::Int(kPresentsSeen);
    menu_->ShowPresents(tells ? CountPresents() : 0);
    showroom_->ShowSecondaryTrucks(carousel_.Following(1), carousel_.Following(2));
}

// ---- Back to the player's own

void GameModeMainMenu::RefreshBuyBack() {
    menu_->ShowBuyBack(!firstPurchase_ && homeTruckOID_ >= 0 && GetSelectedTruckOID() != homeTruckOID_);
}

void GameModeMainMenu::BuyBackDelegate() {
    GotoTruck(homeTruckOID_ >= 0 ? homeTruckOID_ : Database::profile->truck, true, true);
}

// ---- The collection

// Trucks have a page in the collection and in the player's profile. The collection shows the choice when it closes.
void GameModeMainMenu::ListenToTruckPages() {
    UITruckInfo::onTruckSelected = [this](const TruckAsset& truck, const std::function<void()>& close) {
        Database::profile->truck = truck.oid;
        close();
        if (state != GameModeMainMenuState::Info) RefreshTruckList();
    };
    UITruckInfo::onTruckBought = &GameModeGarage::SelectTruckAndReloadGarage;
}

void GameModeMainMenu::OpenTruckCollection(std::optional<TruckSort> sort) {
    Enter(GameModeMainMenuState::Info);
    collection_ = &TruckCollection::Create(
        {.initialSort = sort, .onClose = WhileOpen(&GameModeMainMenu::OnCollectionClosed), .showRewardProgression = true});
    Snagwire::Goal("The truck store opens from the menu", "", "").IsTrue(bool(collection_), "It was not created");
}

void GameModeMainMenu::OnCollectionClosed() {
    Preferences::Set(kPresentsSeen, 1);
    Enter(GameModeMainMenuState::Truck);
    carousel_.StartAt(Database::profile->truck);  // the player may have changed their order
    GotoTruck(Database::profile->truck, true, true);
}

// ---- Buying

void GameModeMainMenu::PurchaseTruck() {
    UITruckPurchase::CreatePrompt(GetSelectedTruck(), WhileOpen(&GameModeMainMenu::OnTruckUnlocked));
}

void GameModeMainMenu::OnTruckUnlocked() {
    if (firstPurchase_) return ConfirmFirstPurchaseChoice();
    const int bought = Database::profile->truck;
    carousel_.StartAt(bought);  // the truck has a new place in the list, since it belongs to the player now
    GotoTruck(bought, true, true);
}

// ---- A new player

void GameModeMainMenu::FirstPurchaseShowMenu() {
    InfoDialogBuilder::Create({"first_purchase_menu_welcome",
                               "Welcome to Gravelmaw!\n\nYou have <color=green>165,000</color> cash.\n\n"
                               "Buy your first truck and hit the road in style!"})
        .WithAssetKey(AssetKey("UI/WelcomeDialog"))
        .WithBackgroundColor({0, 0, 0, 0})
        .Build(CancellationToken());
}

// The player's first event. The arena stays behind the loading picture until the player has read the introduction; then both
// trucks are shown.
class FirstEvent final : public GameModeDrag {
public:
    explicit FirstEvent(Promise<> read) : GameModeDrag(DatabaseAssets::LevelByIndex(0).oid, false, false), read_(read) {}

    Task<> Open(GameModeMachine& machine) override {
        co_await GameModeDrag::Open(machine);
        co_await read_;
    }

private:
    Promise<> read_;
};

void GameModeMainMenu::ConfirmFirstPurchaseChoice() {
    static constexpr const char* kLock = "first_event";
    ui::sprite::Kit::Lock(kLock);
    const LanguageKey text("first_event",
                           "Entering your first event! Drive fast, stay steady, and reach the finish line first!");
    const LanguageKey keys("first_event_keys",
                           "{0}\n\nDrive with W, A, S and D, the arrow keys, or the triggers and the left stick.\n\nTight "
                           "bend? Brake first, then turn the rear wheels, too: Q and E, or both sticks the same way.\n\nThe "
                           "best eight of twelve go on.");
    constexpr int kOverLoading = 1100;  // above the loading picture and its spinner
    const Promise<> read;
    InfoDialogBuilder::Create(keys.With(text))
        .WithDismissKey({"first_event_go", "LET'S GO"})
        .WithCanvasSortingOrder(kOverLoading)
        .WithKeepAcrossSceneLoads()
        .WithDialogCloseCallback([read] {
            ui::sprite::Kit::Unlock(kLock);
            read.TrySet();
        })
        .Build();
    GameModeMachine::Instance()->SetMode(std::make_shared<FirstEvent>(read));
}

}  // namespace game
