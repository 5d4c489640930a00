#include "engine/assets/preferences.h"
#include "engine/ui/doc/controls.h"
#include "game/data/store/favorites.h"
#include "game/data/store/settings.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/screens/collection/reward_progression.h"
#include "game/screens/collection/truck_collection.h"
#include "game/screens/collection/truck_info.h"
#include "game/screens/collection/truck_list_preview_item.h"
#include "game/screens/collection/truck_purchase.h"
#include "tests/game/levels/career_fixture.h"

using namespace engine;

namespace game {

class CollectionTest : public CareerModeTest {
protected:
    static constexpr auto kFavorites = Database::SystemPropertyEnum::TruckFavorites;

    static std::vector<int> Order(TruckSort sort, std::string_view search = {}) {
        std::vector<int> oids;
        for (const TruckAsset* truck : SortTrucks(Database::GetTrucks(), sort, search)) oids.push_back(truck->oid);
        return oids;
    }
    static std::vector<int> Favorites() {
        Database::ApplyFavoritesToTrucks();
        std::vector<int> oids;
        for (const TruckAsset* truck : Database::GetTrucks())
            if (truck->isFavorite) oids.push_back(truck->oid);
        std::ranges::sort(oids);
        return oids;
    }
};

TEST_F(CollectionTest, FavoritesAreReadFromWhatIsStored) {
    const std::pair<const char*, std::vector<int>> cases[] = {
        {"v2:t:12, x:5,l:,t:abc,t:7x, t:3 ,l:abcd,", {3, 12}}, {"t:12", {}}, {"v2:", {}}, {"v2:t:99999999999", {}}};
    for (const auto& [stored, wanted] : cases) {
        Database::SetSystemProperty(kFavorites, stored);
        EXPECT_EQ(Favorites(), wanted) << stored;
    }

    Database::SetSystemProperty(kFavorites, "v2:t:12,l:abcd");
    Database::SetTruckFavorite(3, true);
    Database::SetTruckFavorite(12, false);
    EXPECT_EQ(Database::GetSystemProperty(kFavorites)->valString, "v2:t:3,l:abcd");

    Database::Close();
    Database::SetTruckFavorite(12, true);
    for (const Task<> opening = Database::OpenAsync(); !opening.Done();) Frame();
    EXPECT_EQ(Favorites(), (std::vector{3, 12})) << "marked while the store was closed";
    EXPECT_EQ(Database::GetSystemProperty(kFavorites)->valString, "v2:t:3,t:12,l:abcd");
}

TEST_F(CollectionTest, FavoritesLeadButNotPastTheOwnedOnes) {
    Database::SetTruckFavorite(3, true);
    for (const TruckSort sort : {TruckSort::Name, TruckSort::Newest, TruckSort::Cost}) EXPECT_EQ(Order(sort).front(), 3);
    EXPECT_EQ(Order(TruckSort::Owned).at(Database::UnlockedTrucks().size()), 3);
    EXPECT_TRUE(Order(TruckSort::Liveries).empty());
    EXPECT_EQ(Order(TruckSort::Liveries, "snakebite 2004"), std::vector{kTruck});
}

TEST_F(CollectionTest, ATruckIsPaidOnceAndOnlyWithCashThatIsThere) {
    const TruckAsset &one = *Database::Truck(1), &other = *Database::Truck(2);
    Database::profile->AddCash(one.cost - Database::profile->cash());
    EXPECT_TRUE(UITruckPurchase::PurchaseCashTruck(one));
    EXPECT_FALSE(UITruckPurchase::PurchaseCashTruck(other));
    Database::profile->AddCash(one.cost);
    EXPECT_FALSE(UITruckPurchase::PurchaseCashTruck(one));
    EXPECT_EQ(Database::profile->cash(), one.cost);
    EXPECT_FALSE(Database::IsTruckUnlocked(other.oid));
}

TEST_F(CollectionTest, APickerHandsOverAnOwnedTruckAndKeepsThePlayersOrder) {
    Preferences::Set("TruckCollectionSort", int(TruckSort::Cost));
    int picked = 0, closed = 0;
    TruckCollection::Create({.filter = [](const TruckAsset& truck) { return truck.oid == kTruck || truck.oid == 1; },
                             .initialSort = TruckSort::Newest,
                             .onTruckSelected = [&](const TruckAsset& truck) { picked = truck.oid; },
                             .onClose = [&] { closed++; }});
    Run(0.1);
    Press("FIRESTONE 2010");
    ASSERT_TRUE(UXMLDialog::IsOpen<UITruckInfo>());
    Press("closeButton");
    Press("SNAKEBITE 2004");
    EXPECT_EQ(picked, kTruck);
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(Preferences::Int("TruckCollectionSort"), int(TruckSort::Cost));
}

TEST(RewardProgressionTest, TheBarRunsStraightFromRewardToReward) {
    constexpr RewardPreview kRewards[] = {{0, "", "", 0.1f}, {10, "", "", 0.2f}, {10, "", "", 0.4f}, {20, "", "", 0.8f}};
    const std::pair<float, float> cases[] = {{0, 0.1f}, {5, 0.15f}, {10, 0.4f}, {15, 0.6f}, {20, 0.8f}, {25, 0.9f}, {99, 1}};
    for (const auto [progress, place] : cases)
        EXPECT_FLOAT_EQ(RewardProgression{kRewards}.CalculateSliderValue(progress, 30), place) << progress;
}

}  // namespace game
