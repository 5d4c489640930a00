#pragma once

#include <map>
#include <string>
#include <string_view>

#include "engine/scene/behaviour.h"

namespace game {

// Named values that a server could change after the release. Nothing does so at present, so they keep their defaults.
class GameVars final : public engine::Behaviour {
public:
    using Texts = std::map<std::string, std::string, std::less<>>;

    static GameVars& Instance();  // creates the component if the scene has none

    static inline Texts gameVars, news;
    static inline bool success = false;
    int launchCount = 0;
    std::string rateURL, rateURLAndroid, rateURLAmazon;  // the game's pages in the stores; a scene may set them

    static std::string Value(std::string_view key);  // empty: there is no such value
    static std::string NewsValue(std::string_view key);
    static bool Success() { return success; }

    static int RateReward();  // returns cash, as the next function does
    static int PhotoReward();

    void OnStart() override;
    static void Describe(engine::Type<GameVars>&);
};

}  // namespace game
