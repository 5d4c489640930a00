#include <gtest/gtest.h>

#include "engine/types/codec.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/editor/saving/sign_words.h"

using namespace engine;

namespace game {
namespace {

TEST(OnlineChat, WithoutItTrucksShowNothingThatTheirPlayersWroteOrPainted) {
    TruckSpawnPayload truck;
    truck.displayName = "CALL ME", truck.liveryEventObjectId = "painted", truck.liveryKtx2Url = "http://somewhere";
    truck.rewardData = ToBinary(PropertyMaps{
        {"tarp_style", {{"tarpText", Value("CALL ME")}, {"tarpTexture", Value("Skull")}, {"logoScale", Value(3.f)}}},
        {"flags", {{"aiFlagEventIdLeft", Value("painted")}, {"mainTextureKeyLeft", Value("Skull")}}}});
    truck.ForgetWords();
    EXPECT_EQ(truck.displayName + truck.liveryEventObjectId + truck.liveryKtx2Url, "");
    const auto parts = FromAuto<PropertyMaps>(truck.rewardData);
    const PropertyMap &tarp = parts.at("tarp_style"), &flags = parts.at("flags");
    EXPECT_FALSE(tarp.contains("tarpText") || flags.contains("aiFlagEventIdLeft"));
    EXPECT_TRUE(tarp.contains("tarpTexture") && tarp.contains("logoScale") && flags.contains("mainTextureKeyLeft"));

    truck.rewardData = Bytes(9, std::byte(0xff));  // invalid data, so the truck has no customisation
    truck.ForgetWords();
    EXPECT_TRUE(truck.rewardData.empty());
}

TEST(OnlineChat, WithoutItSignsKeepOnlyWhatWasWrittenThereBefore) {
    SavedEntityCollection signs;
    for (const char* text : {"JUMP", "CALL ME"})
        signs.entities.emplace_back().propertyMaps["text_data"] = {{"text", Value(text)}, {"font", Value("Block")}};
    signs.entities.emplace_back().propertyMaps["stadium"] = {{"bannertext", Value("CALL ME")}};
    ClearSigns(signs, {"JUMP"});
    EXPECT_EQ(WordsOnSigns(signs), (std::set<std::string>{"", "JUMP"}));
    EXPECT_EQ(*signs.entities[1].propertyMaps["text_data"]["font"].As<std::string>(), "Block");
}

}  // namespace
}  // namespace game
