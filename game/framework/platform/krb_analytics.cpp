#include "game/framework/platform/krb_analytics.h"

#include <fmt/format.h>
#include <algorithm>
#include <cctype>
#include <ranges>
#include <vector>

#include "engine/core/log.h"
#include "game/framework/qa/snagwire.h"

using namespace game;

namespace game {
namespace {

// The names of areas. For other modes it is their name without "GameMode", in small letters.
constexpr std::pair<std::string_view, std::string_view> kAreas[] = {
    {"GameModeSideBySide", "side_by_side"},  {"GameModeCommunityPlay", "community_play"},
    {"GameModeMainMenu", "main_menu"},       {"GameModeLiveryDesigner", "livery_designer"},
    {"GameModeLevelEditor", "level_editor"}, {"GameModeMultiplayerMainMenu", "multiplayer"},
    {"GameModeCommunityLeague", "league"},
};

std::string s_modeArea, s_currentId;
std::vector<std::string> s_subAreas;  // the areas that the player is in now, in the order in which they were entered

}  // namespace

void KrbAnalytics::Screen(std::string_view screen, std::string_view previousScreen) {
    Snagwire::SetContext("screen", screen);
    Snagwire::LogScreen(screen, previousScreen);
}

void KrbAnalytics::LevelStart(std::string_view mode, std::string_view map) {
    Snagwire::SetContext("map", map);
    Snagwire::LogProgression("start", mode, map);
}

void KrbAnalytics::LevelComplete(std::string_view mode, std::string_view map) {
    Snagwire::LogProgression("complete", mode, map);
    Snagwire::SetContext("map", {});
}

void KrbAnalytics::FreeroamEventStarted(std::string_view eventName) {
    Snagwire::SetContext("freeroam_event", eventName);
    Snagwire::LogProgression("start", "FreeRoamEvent", eventName);
}

void KrbAnalytics::FreeroamEventEnded(std::string_view eventName) {
    Snagwire::LogProgression("complete", "FreeRoamEvent", eventName);
    Snagwire::SetContext("freeroam_event", {});
}

void KrbAnalytics::BrowseSelection(int index, std::string_view queryKind) {
    Snagwire::SetContext("browse_index", std::to_string(index));
    Snagwire::SetContext("browse_query", queryKind);
    Snagwire::LogDesign("community_level_selected", {{"index", std::to_string(index)}, {"query", std::string(queryKind)}});
}

// ---- Areas

std::string KrbAnalytics::ModeArea(std::string_view name) {
    for (const auto& [mode, area] : kAreas)
        if (mode == name) return std::string(area);
    constexpr std::string_view kPrefix = "GameMode";
    std::string area(name.starts_with(kPrefix) ? name.substr(kPrefix.size()) : name);
    for (char& letter : area) letter = char(std::tolower(static_cast<unsigned char>(letter)));
    return area;
}

void KrbAnalytics::EnterMode(std::string_view modeTypeName) {
    ExitMode();
    s_modeArea = ModeArea(modeTypeName);
    Snagwire::EnterArea(s_modeArea);
}

void KrbAnalytics::ExitMode() {
    for (const std::string& area : s_subAreas | std::views::reverse) Snagwire::ExitArea(area);
    s_subAreas.clear();
    Snagwire::ExitArea(std::exchange(s_modeArea, {}));
}

void KrbAnalytics::EnterSubArea(std::string_view area) {
    if (std::ranges::count(s_subAreas, area) == 0) s_subAreas.emplace_back(area);
    Snagwire::EnterArea(area);
}

void KrbAnalytics::ExitSubArea(std::string_view area) {
    if (std::erase(s_subAreas, area) > 0) Snagwire::ExitArea(area);
}

void KrbAnalytics::RateCurrentArea(int stars) {
    Snagwire::RateArea(s_subAreas.empty() ? s_modeArea : s_subAreas.back(), stars);
}

// ---- Matches

bool KrbMultiplayer::IsLinked() { return !s_currentId.empty(); }

void KrbMultiplayer::EnterMatch(const Match& match) {
    if (match.sessionName.empty() || match.sessionName == s_currentId) return;
    if (IsLinked()) LeaveMatch();
    s_currentId = match.sessionName;

    const char* const role = match.isHost ? "host" : "client";
    Snagwire::Properties info{
        {"role", role}, {"region", match.region}, {"joinCode", match.joinCode}, {"gamemode", match.gamemodeKey}};
    std::erase_if(info, [](const auto& pair) { return pair.second.empty(); });
    Snagwire::JoinLinkedSession(s_currentId, info);
    engine::Log::Info(fmt::format("[Snagwire] Linked session {} — key='{}' role={}{}", match.isHost ? "CREATED" : "JOINED",
                                  s_currentId, role, match.region.empty() ? "" : " region=" + match.region));
}

void KrbMultiplayer::EnsureLinked(const Match& match) {
    if (!IsLinked()) EnterMatch(match);
}

void KrbMultiplayer::LeaveMatch() {
    s_currentId.clear();
    Snagwire::LeaveLinkedSession();
}

}  // namespace game
