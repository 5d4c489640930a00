#pragma once

#include "game/framework/ui/uxml_controller.h"
#include "game/multiplayer/rooms/room_manager.h"

// The fields "visibility", "runMode" and "level", by which a host says what is played. Both screens have them.
namespace game::MatchChoices {

void Fill(doc::Element& root, const MultiplayerLobbyManager::Settings&);
MultiplayerLobbyManager::Settings Read(doc::Element& root);

std::string LevelTitle(int level);
std::string RunModeTitle(std::string_view key);

}  // namespace game::MatchChoices
