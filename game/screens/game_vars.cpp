#include "game/screens/game_vars.h"

#include <charconv>
#include <optional>

#include "engine/assets/preferences.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

static std::string TextOf(const GameVars::Texts& texts, std::string_view key) {
    const auto found = texts.find(key);
    return found == texts.end() ? "" : found->second;
}

static std::optional<int> Whole(std::string_view text) {
    int number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    return error == std::errc() && end == text.end() ? std::optional(number) : std::nullopt;
}

static int Reward(std::string_view key, int otherwise) {
    return Preferences::Has(key) ? Whole(Preferences::Text(key)).value_or(0) : otherwise;
}

GameVars& GameVars::Instance() {
    GameVars* const found = Find::First<GameVars>();
    return found ? *found : SceneObject::Create("GameVars").Add<GameVars>();
}

std::string GameVars::Value(std::string_view key) { return TextOf(gameVars, key); }
std::string GameVars::NewsValue(std::string_view key) { return TextOf(news, key); }

int GameVars::RateReward() { return Reward("RateReward", 150000); }
int GameVars::PhotoReward() { return Reward("PhotoReward", 2000); }

void GameVars::OnStart() {
    launchCount = Preferences::Int("NewsLaunchCount");
    if (launchCount < 1) Preferences::Set("Online", 1);
}

void GameVars::Describe(Type<GameVars>& t) {
    t.Name("GameVars").Base<Behaviour>();
    t.Field("RateURL", &GameVars::rateURL);
    t.Field("RateURLAndroid", &GameVars::rateURLAndroid);
    t.Field("RateURLAmazon", &GameVars::rateURLAmazon);
}

}  // namespace game
