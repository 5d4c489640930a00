#pragma once

#include "game/framework/ui/uxml_controller.h"
#include "game/multiplayer/rooms/room_manager.h"

// The fields "visibility", "gamemode", "runMode" and "level", by which a host says what is played. Both screens have them.
namespace game::MatchChoices {

void Fill(doc::Element& root, const MultiplayerLobbyManager::Settings&);
MultiplayerLobbyManager::Settings Read(doc::Element& root);

// Custom modes come with levels. This tells players who have no such level why they can't choose one.
bool HasLevel(doc::Element& root);

std::string GamemodeTitle(std::string_view key);
// A short description for a waiting room
std::string RulesTitle(std::string_view mode, std::string_view runMode, const std::string& ownMode);
// Takes id and name as the session has them, and the name of the published level: with online chat off, no other is shown.
std::string LevelTitle(const std::string& levelId, const std::string& levelName, const std::string& published);
std::string RunModeTitle(std::string_view key);

}  // namespace game::MatchChoices
