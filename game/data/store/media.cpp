#include "game/data/store/media.h"

#include "game/data/livery/needed_pictures.h"
#include "game/data/store/database.h"

namespace game::Database {

template <class T> static std::vector<T> Load(std::string_view userId) {
    RecordStore* const store = userId.empty() ? nullptr : ObjectDb();
    if (!store) return {};
    return store->Where<T>([=](const T& record) { return record.userId == userId; });
}
template <class T> static void StoreOwned(T& record) {
    if (!record.userId.empty()) StoreObject(record);
}

std::vector<PosterSlotAssignment> LoadPosterAssignments(std::string_view userId) {
    return Load<PosterSlotAssignment>(userId);
}
std::vector<StoredReplay> LoadStoredReplays(std::string_view userId) { return Load<StoredReplay>(userId); }
std::vector<ReplayAIAsset> LoadReplayAIAssets(std::string_view userId) { return Load<ReplayAIAsset>(userId); }

void StoreStoredReplay(StoredReplay& replay) { StoreOwned(replay); }
void StoreReplayAIAsset(ReplayAIAsset& asset) { StoreOwned(asset); }

void DeleteStoredReplay(const StoredReplay& replay) {
    Delete(replay);
    if (ObjectDb()) detail::Flush();  // at once, since the replay's files are deleted already
}

static std::optional<PosterSlotAssignment> FindPoster(std::string_view userId, std::string_view key) {
    for (PosterSlotAssignment& poster : LoadPosterAssignments(userId))
        if (poster.key == key) return std::move(poster);
    return {};
}

void StorePosterAssignment(const std::string& userId, const std::string& key, const std::string& eventId,
                           const std::string& url, const std::string& updatedAt, bool isInAccount) {
    if (key.empty()) return;
    PosterSlotAssignment poster = FindPoster(userId, key).value_or(PosterSlotAssignment());
    poster.userId = userId;
    poster.key = key;
    poster.eventId = eventId;
    poster.url = url;
    poster.updatedAt = updatedAt;
    poster.isInAccount = isInAccount;
    StoreOwned(poster);
    NoteNeedsOfPosters();
}

void DeletePosterAssignment(std::string_view userId, std::string_view key) {
    if (key.empty()) return;
    if (const auto poster = FindPoster(userId, key)) Delete(*poster);
    NoteNeedsOfPosters();
}

}  // namespace game::Database
