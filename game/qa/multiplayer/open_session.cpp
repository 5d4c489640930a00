#include "game/qa/multiplayer/open_session.h"

#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"

using namespace engine;

namespace game {

Task<NetworkPlayer*> EnterOpenSession(std::string name) {
    FusionLauncher& launcher = *FusionUtility::Open().fusionLauncher;
    if (!launcher.networkRunner) launcher.SetupNetworkRunner();
    const FusionLauncher::LobbyCreateArgs lobby{.sessionName = name, .visibility = "PUBLIC", .gamemodeKey = "freeroam"};
    const bool isNew = co_await launcher.JoinSession(name, "", {.reclaimMemory = false, .quietGameNotFound = true});
    if (isNew) co_await launcher.CreateSession(lobby, true);
    if (FusionLauncher::connectionStatus != FusionConnectionStatus::Connected) throw Error("The session cannot be entered");
    while (!FusionSessionInfo::Current()) co_await NextFrame();
    FusionSessionInfo::Current()->MarkMatchPlaying();
    co_return &FusionUtility::instance->SpawnNetworkPlayer();
}

}  // namespace game
