#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/event.h"

// How far away the regions of engine::Regions are, and where the player wants to play. Pings are milliseconds.
namespace game::RegionPingService {

inline constexpr int NoPingLimit = 0;
inline constexpr int MaxPingChoices[] = {100, 150, 200, 250, 300, NoPingLimit};
inline constinit engine::Event<> OnPingsUpdated;

bool HasRelay();       // whether others can join; the relay inside this process is out of their reach
void EnsureStarted();  // measures the pings, unless that was done in the last two minutes
bool IsReady();
std::vector<std::string> RegionKeys();  // regions that have answered, the fastest first
std::optional<int> TryGetPing(std::string_view key);
bool IsWithinLimit(std::string_view key, int maximum);

std::string PreferredRegion();  // the region that the player has chosen; empty: the game chooses
void SetPreferredRegion(std::string_view key);
int MaxPingMs();
void SetMaxPingMs(int);

std::string BestRegionKey();  // may be known from an earlier run
std::string HomeRegionKey();
std::vector<std::string> SearchRegions();  // the player's own region, then the others within the ping limit

std::string DisplayName(std::string_view key);
std::string Describe(std::string_view key);  // a text like "US East (87ms)"

}  // namespace game::RegionPingService
