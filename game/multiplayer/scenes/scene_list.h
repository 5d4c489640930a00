#pragma once

#include <string>

#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace game {

// Scenes by their number in content/project.json. Peers send each other these numbers.
namespace MultiplayerScene {

inline constexpr int LevelEditor = 42, MainMenu = 44, Lobby = 45, Matchmaking = 46;
constexpr int Level(int number) { return number; }  // scene of an arena of the career
std::string NameOf(int scene);                      // empty: players of a session never open it

}  // namespace MultiplayerScene

// The scenes that all peers of a session have open: a room, or the level of a match. Its host edits the list, and each
// peer's CustomSceneLoader follows it.
class CustomNetworkSceneManager final : public engine::NetworkBehaviour {
public:
    static constexpr int MAXSCENES = 4;
    static inline engine::Ref<CustomNetworkSceneManager> current;

    engine::NetList<int, MAXSCENES> currentScenes{this};  // in the order in which they were added

    // The host only. False, and a line in the log: there is no such scene, or there are too many.
    bool AddScene(int scene);
    void RemoveScene(int scene);

    void OnSpawned() override;
    void OnDespawned(bool) override;
    static void Describe(engine::Type<CustomNetworkSceneManager>&);

private:
    void SpawnFreeroam() const;
};

}  // namespace game
