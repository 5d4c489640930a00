#pragma once

#include <string>
#include <string_view>

// Where players are and what they get done, for the testers' service. The mode machine reports modes and levels itself.
namespace game {

namespace KrbAnalytics {

void Screen(std::string_view screen, std::string_view previousScreen);
void LevelStart(std::string_view mode, std::string_view map);
void LevelComplete(std::string_view mode, std::string_view map);
void FreeroamEventStarted(std::string_view eventName);
void FreeroamEventEnded(std::string_view eventName);
void BrowseSelection(int index, std::string_view queryKind);

std::string ModeArea(std::string_view modeTypeName);  // "GameModeMainMenu" is "main_menu"
void EnterMode(std::string_view modeTypeName);
void ExitMode();                           // leaves the mode and all areas within it
void EnterSubArea(std::string_view area);  // "settings"
void ExitSubArea(std::string_view area);
void RateCurrentArea(int stars);  // rates the innermost area that the player is in

}  // namespace KrbAnalytics

// Ties together what the players of one match report.
namespace KrbMultiplayer {

struct Match {
    std::string sessionName;
    bool isHost = false;
    std::string region = {}, joinCode = {}, gamemodeKey = {};
};

bool IsLinked();
void EnterMatch(const Match&);
void EnsureLinked(const Match&);  // links this match, unless one is linked already
void LeaveMatch();

}  // namespace KrbMultiplayer
}  // namespace game
