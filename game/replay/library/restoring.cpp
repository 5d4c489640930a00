#include "game/replay/library/restoring.h"

#include "engine/core/log.h"
#include "game/data/store/media.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/cache/growth.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/online/backend/ownership.h"
#include "game/replay/library/surroundings.h"
#include "game/replay/library/sync.h"

using namespace engine;

namespace game::ReplayLibrary {
namespace {

using Shared = ReplayRecording::Shared;

// Files of a replay that the server lists and this machine lacks.
struct Fetched {
    std::optional<Bytes> replay, thumbnail, level;

    std::size_t Size() const {
        std::size_t bytes = 0;
        for (const auto* file : {&replay, &thumbnail, &level}) bytes += *file ? (*file)->size() : 0;
        return bytes;
    }
};

// Whether so much more may come by itself: see growth.h. Counts all replays on this machine, with their thumbnails and levels.
bool Fits(std::size_t bytes) {
    constexpr Growth::Limits kByThemselves{.most = std::uintmax_t(4) << 30};
    const std::uintmax_t there = Growth::BytesIn(Folder()) + FileCache::BytesFrom(CacheKeys::kReplayLevel);
    return Growth::MayCome(Folder(), there, bytes, kByThemselves);
}

Response<> TakeCut(StoredReplay row, const ReplayRecording& theirs, const std::string& file) {
    if (theirs.meta.id != row.replayId) return Error("The server has another replay under this id.");
    const auto written = WriteLocal(theirs);
    if (!written.Success()) return written;
    Apply(row, [&](StoredReplay& taken) { taken.cloudEditHash = taken.editHash, taken.cloudFile = file; });
    return Response<>::Successful();
}

void TakeName(StoredReplay& row, const CloudResult& listed) {
    const std::string& name = listed["name"].Text();
    if (name != row.cloudName) row.name = name.empty() ? std::nullopt : std::optional(name);
    row.cloudName = name;
}

void TakeLevel(StoredReplay& row, const std::optional<Bytes>& level) {
    if (!level) return;
    ReplaySurroundings::TakeLevel(row, *level);
    row.cloudLevel = row.keptLevel;
}

// Stores a replay that was never here, or whose file has been deleted.
Response<> Restore(const CloudResult& listed, const Fetched& files) try {
    const auto recording = ReplayRecording::FromBytes(*files.replay);
    if (!recording.Success()) return recording;
    const std::string& id = recording.Value()->meta.id;
    // If the replay here is newer, only its row notes the server's copy again.
    const auto known = MakeOwn(Find(id).value_or(StoredReplay()));
    if (!known.Success()) return known;
    StoredReplay row = known.Value();
    const bool isHere = !row.replayId.empty() && IsAvailable(row);
    if (isHere && !row.cloudId.empty()) return Response<>::Successful();
    if (!isHere) {
        const auto written = WriteLocal(*recording.Value(), true, *files.thumbnail);
        if (!written.Success()) return written;
        row = written.Value();
    }
    Apply(row, [&](StoredReplay& restored) {
        restored.cloudId = listed["objectId"].Text(), restored.cloudEditHash = EditHash(*recording.Value());
        restored.cloudFile = listed["file"].Text(), restored.by = listed["by"].Text();
        restored.saved = restored.cloudPinned = true;
        if (!isHere) TakeName(restored, listed), TakeLevel(restored, files.level);
        if (Flag(listed, "public")) SetShareCode(restored, listed);
    });
    return Response<>::Successful();
} catch (const std::exception&) {
    return std::current_exception();
}

// Takes over what the server has newer of a replay that hasn't changed here since it was sent or fetched.
Response<> Follow(StoredReplay row, const CloudResult& listed, const Fetched& files) try {
    if (files.replay) {
        const auto recording = ReplayRecording::FromBytes(*files.replay);
        if (!recording.Success()) return recording;
        if (const Response<> taken = TakeCut(row, *recording.Value(), listed["file"].Text()); !taken.Success()) return taken;
    }
    Apply(row, [&](StoredReplay& changed) { TakeName(changed, listed), TakeLevel(changed, files.level); });
    return Response<>::Successful();
} catch (const std::exception&) {
    return std::current_exception();
}

// Whether some replay would have to make room at once if this one lost its star.
bool StarKeepsFilm(const StoredReplay& row) {
    std::vector<StoredReplay> rows = Database::LoadStoredReplays(row.userId);
    const std::size_t before = RolledOff(rows).size();
    for (StoredReplay& one : rows)
        if (one.replayId == row.replayId) one.saved = one.cloudPinned = false;
    return RolledOff(std::move(rows)).size() > before;
}

// Takes over a star that was set or taken away on another machine, unless it was changed here and is still to be sent.
bool TakeStar(StoredReplay& row, bool isSet) {
    const bool isAsSent = row.saved == row.cloudPinned;
    if (!isAsSent || row.saved == isSet || (!isSet && StarKeepsFilm(row))) return false;
    Apply(row, [isSet](StoredReplay& taken) { taken.saved = taken.cloudPinned = isSet; });
    return true;
}

struct Missing {
    std::string address;
    std::optional<Bytes> Fetched::* file;
};
std::vector<Missing> MissingOf(const std::optional<StoredReplay>& row, const CloudResult& listed) {
    const bool isCutElsewhere = row && listed["file"] && listed["file"].Text() != row->cloudFile;
    std::vector<Missing> missing;
    if (!row || isCutElsewhere) missing.push_back({listed["replayUrl"].Text(), &Fetched::replay});
    if (!row) missing.push_back({listed["thumbnailUrl"].Text(), &Fetched::thumbnail});
    if (listed["levelUrl"] && (!row || row->keptLevel.empty()))
        missing.push_back({listed["levelUrl"].Text(), &Fetched::level});
    return missing;
}
Task<Response<Fetched>> Fetch(std::vector<Missing> missing) {
    Fetched files;
    for (const auto& [address, file] : missing) {
        auto fetched = co_await FetchAsync(address);
        if (!fetched.Success()) co_return fetched.Typeless();
        files.*file = std::move(fetched).Value();
    }
    co_return files;
}

// Sends the player's latest favourites again if the server has lost them, because it was put back to an older state. Those
// that were deleted on another machine are not sent.
void SendLostOnesAnew(const std::string& user, const CloudList& mine) {
    if (!mine.isWhole) return;
    for (StoredReplay& row : Database::LoadStoredReplays(user))
        if (row.saved && row.cloudPinned && !mine.known.contains(row.cloudId)) ClearShare(row);
}

}  // namespace

Task<Restored> RestoreAsync(std::string user) {
    const auto mine = co_await ListAsync();
    if (!mine.Success()) {
        Log::Warning("[Replay] Couldn't list favourites to restore: " + MessageOf(mine.Exception()));
        co_return {};
    }
    Restored restored;
    bool isFull = false;
    for (const CloudResult& listed : mine.Value().replays) {
        const std::string id = listed["objectId"].Text();
        const bool isPinned = Flag(listed, "pinned");
        std::optional<StoredReplay> row;
        for (const StoredReplay& one : Database::LoadStoredReplays(user))
            if (!id.empty() && one.cloudId == id && IsAvailable(one)) row = one;
        if (row && TakeStar(*row, isPinned)) restored.count++;
        if (id.empty() || !isPinned) continue;
        std::vector<Missing> missing = MissingOf(row, listed);
        if (!missing.empty() && (isFull = isFull || !Fits(0))) continue;
        const auto files = co_await Fetch(std::move(missing));
        if (Ownership::Player() != user) co_return restored;
        if (!files.Success()) {
            Log::Warning("[Replay] Couldn't download favourite " + id + ": " + MessageOf(files.Exception()));
            co_return restored;
        }
        if (files.Value().Size() > 0 && (isFull = !Fits(files.Value().Size()))) continue;
        const bool isAsListed =
            row && !files.Value().replay && !files.Value().level && listed["name"].Text() == row->cloudName;
        if (isAsListed) continue;
        const Response<> done = row ? Follow(*row, listed, files.Value()) : Restore(listed, files.Value());
        if (done.Success()) restored.count++;
        else Log::Warning("[Replay] Couldn't restore favourite " + id + ": " + MessageOf(done.Exception()));
    }
    if (isFull) Log::Warning("[Replay] The account has more favourites than come by themselves");
    SendLostOnesAnew(user, mine.Value());
    restored.isAll = true;
    co_return restored;
}

Task<Response<>> KeepBothCuts(StoredReplay row, CloudResult theirs) {
    const auto file = co_await FetchAsync(theirs["replayUrl"].Text());
    if (!file.Success()) co_return file.Typeless();
    const Response<Shared> recording = ReplayRecording::FromBytes(file.Value());
    if (!recording.Success()) co_return recording.Typeless();
    // Equal hashes: the server has this very cut, and only its answer was lost. Otherwise the player's cut is kept as a
    // copy.
    if (EditHash(*recording.Value()) != row.editHash)
        if (const auto copy = Duplicate(row); !copy.Success()) co_return copy.Typeless();
    const Response<> taken = TakeCut(row, *recording.Value(), theirs["file"].Text());
    Changed.Raise();
    co_return taken;
}

}  // namespace game::ReplayLibrary
