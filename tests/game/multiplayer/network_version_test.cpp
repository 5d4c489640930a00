#include "engine/assets/assets.h"
#include "engine/net/session/replica.h"
#include "engine/scene/scene_object.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

class NetworkVersionTest : public EngineTest {
protected:
    NetworkVersionTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
};

// A game that knows an object with another state can't follow the match, or waits for a world for ever.
TEST_F(NetworkVersionTest, GamesThatMeetKnowTheSameState) {
    constexpr std::pair<const char*, std::size_t> kWords[] = {
        {"Chassis/skeleton", 947},
        {"Events/NetworkEventCollectible", 3},
        {"Events/NetworkEventProp", 11},
        {"Events/NetworkEventWaypoint", 5},
        {"Events/NetworkEventZone", 8},
        {"Multiplayer/DragRaceRunner", 670},
        {"Multiplayer/FreeroamRunner", 567},
        {"Multiplayer/FreestylePlayerData", 4},
        {"Multiplayer/FreestyleRunner", 420},
        {"Multiplayer/NetworkBot", 39},
        {"Multiplayer/NetworkPlayer", 572},
        {"Multiplayer/SceneManager", 328},
        {"Multiplayer/ScriptedRunner", 3324},
        {"Multiplayer/SessionInfo", 1},
    };
    for (const auto& [name, words] : kWords)
        EXPECT_EQ(Replica::WordsOf(*Assets::Load<SceneObject>(name)->Get<NetworkObject>()), words)
            << name << " has another state. Raise networkVersion in main.cpp, and write the new number down here";
}

}  // namespace
}  // namespace game
