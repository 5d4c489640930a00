#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/render/light.h"
#include "engine/render/render_texture.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/types/codec.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/store/favorites.h"
#include "game/data/store/settings.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/screens/collection/reward_progression.h"
#include "game/screens/collection/stand/truck_display_data.h"
#include "game/screens/collection/truck_collection.h"
#include "game/screens/collection/truck_icons.h"
#include "game/screens/collection/truck_info.h"
#include "game/screens/collection/truck_list_preview_item.h"
#include "game/screens/collection/truck_purchase.h"
#include "game/screens/collection/truck_studio.h"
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
    // The page with all trucks, and what stands in its list
    static doc::ScrollView& List() { return *UXMLDialog::TopModal()->Root()->Find<doc::ScrollView>("trucks"); }
    static TruckListPreviewItem& Shown(std::size_t place) {
        return dynamic_cast<TruckListPreviewItem&>(*List().Content().Children()[place]);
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
    EXPECT_EQ(List().Content().Children().size(), 2u);
    Press("FIRESTONE 2010");
    ASSERT_TRUE(UXMLDialog::IsOpen<UITruckInfo>());
    Press("closeButton");
    Press("SNAKEBITE 2004");
    EXPECT_EQ(picked, kTruck);
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(Preferences::Int("TruckCollectionSort"), int(TruckSort::Cost));
}

TEST_F(CollectionTest, WhatIsTypedChoosesAndWhatIsStarredOrSeenIsKept) {
    Database::profile->latestTruckSeenVersion = "0.0.1";
    TruckCollection::Create({});
    Run(0.1);
    const std::size_t all = List().Content().Children().size();
    UXMLDialog::TopModal()->Root()->Find<doc::TextField>("searchInput")->Set(" defender ");
    Run(0.1);
    EXPECT_LT(List().Content().Children().size(), all / 4);
    const int starred = Shown(0).truckOID;
    Shown(0).SetAsFavoriteTruck();
    Press("collection-back");
    Run(0.1);
    EXPECT_EQ(Favorites(), std::vector{starred});
    EXPECT_NE(Database::profile->latestTruckSeenVersion, "0.0.1");
}

TEST_F(CollectionTest, TheChosenOrderIsKept) {
    const auto choice = [] { return UXMLDialog::TopModal()->Root()->Find<doc::Dropdown>("truckSortDropdown"); };
    TruckCollection::Create({});
    Run(0.1);
    choice()->Choose(int(TruckSort::Cost));
    Run(0.1);
    const int dearest = Order(TruckSort::Cost).front();
    EXPECT_EQ(Shown(0).truckOID, dearest);
    Press("collection-back");
    Run(0.1);
    TruckCollection::Create({});
    Run(0.1);
    EXPECT_EQ(Shown(0).truckOID, dearest);
    EXPECT_EQ(choice()->Index(), int(TruckSort::Cost));
}

TEST_F(CollectionTest, PicturesComeBackWhenThePlayerScrollsBack) {
    TruckCollection::Create({});
    Run(0.1);
    const auto hasPicture = [&first = Shown(0)] { return first.Has("has-picture"); };
    EXPECT_TRUE(Soon(hasPicture));
    List().ScrollTo({0, 9000});
    EXPECT_TRUE(Soon([&] { return !hasPicture(); }));
    List().ScrollTo({});
    EXPECT_TRUE(Soon(hasPicture));
}

static Task<> NameOfPicture(std::string* name) {
    const auto icon = co_await TruckIcons::AcquireIconAsync(*Database::Truck(7), {});
    *name = icon->texture->Name();
}

TEST_F(CollectionTest, ACustomisedTruckGetsAnotherPictureAndWearsItsParts) {
    std::string stock, customised;
    const Task<> first = NameOfPicture(&stock);
    EXPECT_TRUE(Soon([&] { return first.Done(); }));
    Database::SaveTruckReward(kTruck, ToBinary(PropertyMaps{{"reward_body_paint", {{"gloss", 2.f}}}}), false);
    const Task<> second = NameOfPicture(&customised);
    EXPECT_TRUE(Soon([&] { return second.Done(); }));
    EXPECT_NE(stock, customised);

    const TruckStudio studio(*Database::Truck(kTruck));
    EXPECT_TRUE(studio.Truck()->truckUpgrades->TryGetMount(UpgradeType::Engine)->loadedObject);
    const auto lights = [] { return std::ranges::count_if(Find::All<Light>(), &Light::Enabled); };
    const auto before = lights();
    const Colour sky = Lighting::Sky().sky;
    const Temporary picture({64, 64, Format::Colour, 24});
    studio.Draw(*picture, {});
    EXPECT_TRUE(lights() == before && Lighting::Sky().sky == sky) << "the studio's light also falls on what is around it";
}

TEST_F(CollectionTest, AStandShowsTheTruckThatIsPickedAsItsOwnerHasIt) {
    Database::SetUnlockedTruck(1);
    Enter<GameModeGarage>();
    Database::SaveTruck(Truck().GetObject(), 1);
    auto& stand = *Instantiate(*Assets::Load<SceneObject>("Props/Buildings/truck_stand"), {0, 50, 0}, {})
                       .Get<TruckDisplayData>(Where::Below);
    Run(0.1);
    EXPECT_EQ(stand.displayName, "SNAKEBITE 2004");
    stand.OpenTruckPicker();
    Run(0.1);
    Press("FIRESTONE 2010");
    Run(0.1);
    EXPECT_EQ(stand.displayName, "FIRESTONE 2010");
    EXPECT_EQ(stand.SpawnedTruck()->truckInfo->body, Database::Truck(1)->body);
    EXPECT_FALSE(stand.rewardDataBase64.empty());
}

TEST_F(CollectionTest, TheBarMarksWhatIsReached) {
    constexpr RewardPreview kRewards[] = {{1, "Flags", "flag", 0.3f}, {9, "Tarps", "tarp", 0.6f}};
    doc::Element bar;
    RewardProgression{kRewards}.UpdateRewardProgressionBar(bar, 0.4f);
    std::string reached;
    for (const auto& reward : bar.FindAll({}, "reward")) reached += reward->Has("is-unlocked") ? "yes " : "no ";
    EXPECT_EQ(reached, "yes no ");
}

TEST(RewardProgressionTest, TheBarRunsStraightFromRewardToReward) {
    constexpr RewardPreview kRewards[] = {{0, "", "", 0.1f}, {10, "", "", 0.2f}, {10, "", "", 0.4f}, {20, "", "", 0.8f}};
    const std::pair<float, float> cases[] = {{0, 0.1f}, {5, 0.15f}, {10, 0.4f}, {15, 0.6f}, {20, 0.8f}, {25, 0.9f}, {99, 1}};
    for (const auto [progress, place] : cases)
        EXPECT_FLOAT_EQ(RewardProgression{kRewards}.CalculateSliderValue(progress, 30), place) << progress;
}

}  // namespace game
