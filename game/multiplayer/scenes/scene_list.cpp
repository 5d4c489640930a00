#include "game/multiplayer/scenes/scene_list.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/multiplayer/rooms/gamemodes.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"

using namespace engine;

namespace game {

std::string MultiplayerScene::NameOf(int scene) {
    if (scene >= 1 && scene <= 40) return fmt::format("level_{:02}", scene);
    if (scene == LevelEditor) return "level_LevelEditor";
    if (scene == Lobby) return "MultiplayerLobby";
    return scene == Matchmaking ? "MultiplayerMatchmaking" : "";
}

void CustomNetworkSceneManager::OnSpawned() {
    current = this;
    GetObject().SetName("FusionCustomSceneManager");
    GetTransform().SetParent(&FusionUtility::instance->GetTransform(), Keep::World);
    if (!IsMine()) return;
    const NetworkSession* const runner = FusionUtility::Runner();
    if (FusionSessionInfo::TryGetSessionString(runner, "GameModeKey") == FusionGamemodes::kFreeroam.key)
        return SpawnFreeroam();
    const bool random = FusionSessionInfo::TryGetSessionString(runner, "SessionVisibility") == "MATCHMAKING";
    AddScene(random ? MultiplayerScene::Matchmaking : MultiplayerScene::Lobby);
}

// Free roam has no waiting room: players drive as soon as they come. A session without a level is one that testers have
// opened.
void CustomNetworkSceneManager::SpawnFreeroam() const {
    NetworkSession& session = Network()->Session();
    const auto level = session.Info()->properties.find("LevelName");
    if (level == session.Info()->properties.end() || level->second.Text().empty()) return;
    session.Spawn(*Assets::Load<SceneObject>(FusionGamemodes::kFreeroam.runner), {}, {}, session.Local());
}

void CustomNetworkSceneManager::OnDespawned(bool) {
    if (current == this) current = nullptr;
}

bool CustomNetworkSceneManager::AddScene(int scene) {
    if (!IsMine() || currentScenes.Contains(scene)) return IsMine();
    if (!MultiplayerScene::NameOf(scene).empty() && currentScenes.Add(scene)) return true;
    Log::Error(fmt::format("[MP][NetworkSceneManager] Scene not added: {} of {}", scene, currentScenes.size()));
    return false;
}

void CustomNetworkSceneManager::RemoveScene(int scene) {
    if (IsMine()) currentScenes.Remove(scene);
}

void CustomNetworkSceneManager::Describe(Type<CustomNetworkSceneManager>& t) {
    t.Name("MultiplayerFusion.CustomNetworkSceneManager").Base<NetworkBehaviour>();
}

}  // namespace game
