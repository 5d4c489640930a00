#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/data/records/media.h"

// Posters, replays, and stickers and sounds for replays. Players who share the machine see only their own; without a user id
// nothing is found and nothing stored.
namespace game::Database {

std::vector<PosterSlotAssignment> LoadPosterAssignments(std::string_view userId);
void StorePosterAssignment(const std::string& userId, const std::string& key, const std::string& eventId,
                           const std::string& url, const std::string& updatedAt,
                           bool isInAccount = false);  // replaces the poster that hung in the slot
void DeletePosterAssignment(std::string_view userId, std::string_view key);

std::vector<StoredReplay> LoadStoredReplays(std::string_view userId);
void StoreStoredReplay(StoredReplay&);  // adds a new replay, or updates one that was loaded
void DeleteStoredReplay(const StoredReplay&);

std::vector<ReplayAIAsset> LoadReplayAIAssets(std::string_view userId);
void StoreReplayAIAsset(ReplayAIAsset&);

}  // namespace game::Database
