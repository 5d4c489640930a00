#include "game/replay/library/cloud.h"

#include "engine/core/log.h"
#include "engine/net/parse/codes.h"
#include "engine/net/parse/file.h"
#include "engine/net/web.h"
#include "game/data/store/media.h"
#include "game/framework/collections/stable_sort.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/backend/impersonation.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game::ReplayLibrary {

static constexpr double kCallSeconds = 30, kFetchSeconds = 60, kUploadSeconds = 20;
static constexpr int kUploadAttempts = 3, kStoredFormat = 7;
static constexpr std::size_t kMostHighlights = 64;

bool CanShare() { return Ownership::IsSignedIn(); }
bool CanBackUp() { return CanShare() && !ParseAccountAPI::IsImpersonating(); }

Task<Response<CloudResult>> CallAsync(std::string function, CloudResult parameters) {
    try {
        const auto answer = co_await ParseUtil::CallWithin<Parse::Data>(kCallSeconds, function, std::move(parameters));
        co_return answer.Cast([](const Parse::Data& data) { return data.Map(); });
    } catch (const std::exception&) {
        co_return std::current_exception();
    }
}

Task<Response<CloudResult>> CallForAsync(std::string player, std::string function, CloudResult parameters) {
    if (player != Ownership::Player()) co_return Error("The replay's player is no longer signed in.");
    co_return co_await CallAsync(std::move(function), std::move(parameters));
}

Task<Response<Bytes>> FetchAsync(std::string url) {
    WebReply reply = co_await Web::Send({.url = url, .limit = kFetchSeconds, .foreign = true});
    if (reply.end != WebEnd::Ok) co_return Error("This cannot be fetched: " + reply.error);
    co_return std::move(reply.body);
}

bool IsNotFound(const std::exception_ptr& why) {
    const BackendFault* const fault = ParseUtil::FindParseException(why);
    return fault && fault->Code() == Parse::Code::ObjectNotFound;
}

bool Flag(const CloudResult& result, std::string_view key) { return result[key].To<bool>().value_or(false); }

// The save store takes over these texts, which a friend's server could make as long as it likes.
static bool IsShort(const Parse::Data& replay) {
    std::size_t letters = 0;
    for (const char* field : {"objectId", "file", "name", "by", "code", "shareUrl"}) letters += replay[field].Text().size();
    return letters <= 10'000;
}

Task<Response<CloudList>> ListAsync() {
    constexpr int kPage = 100;  // older servers give no more at once
    constexpr std::size_t kMost = 1000;
    CloudList list;
    while (true) {
        const std::size_t before = list.replays.size();
        const auto page = co_await CallAsync("GetMyReplays_v1", {{"limit", kPage}, {"skip", int(before)}});
        if (!page.Success()) co_return page.Typeless();
        std::set<std::string> listed;
        for (const CloudResult& replay : list.replays) listed.insert(replay["objectId"].Text());
        for (const Parse::Data& replay : page.Value()["replays"].List())
            if (IsShort(replay) && listed.insert(replay["objectId"].Text()).second) list.replays.push_back(replay.Map());
        for (const Parse::Data& id : page.Value()["deleted"].List()) list.known.insert(id.Text());
        list.known.merge(listed);
        list.isWhole = bool(page.Value()["deleted"]);
        const bool isLast = page.Value()["replays"].List().size() < kPage;
        // Older servers have only one page, and give it again
        if (isLast || list.replays.size() == before || list.replays.size() >= kMost) co_return list;
    }
}

CloudResult ShareParameters(const ReplayRecording& recording, const CloudFiles& files, bool isPublic, bool exported,
                            bool pinned) {
    const ReplayMeta& meta = recording.meta;
    std::vector<ReplayHighlight> best = meta.highlights;
    StableSort(best, std::greater(), &ReplayHighlight::score);
    best.resize(std::min(best.size(), kMostHighlights));
    std::vector<Parse::Data> highlights, truckNames;
    for (const ReplayHighlight& one : best)
        highlights.emplace_back(Parse::Map{{"type", one.type}, {"t", one.time}, {"score", one.score}});
    for (const ReplayTruck& truck : recording.trucks) truckNames.emplace_back(truck.name);

    Parse::Map parameters{{"ownId", meta.id},  // so the server recognises a replay that it has, even if its answer was lost
                          {"public", isPublic},
                          {"replayFile", files.replay},
                          {"thumbnail", files.thumbnail},
                          {"durationSec", meta.duration},
                          {"gameMode", meta.gameMode},
                          {"levelKind", meta.levelKind},
                          {"levelKey", meta.levelKey},
                          {"levelName", meta.levelName},
                          {"formatVersion", kStoredFormat},
                          {"appVersion", meta.appVersion},
                          {"highlightScore", meta.highlightScore},
                          {"score", meta.score},
                          {"bestCombo", meta.bestCombo},
                          {"highestJump", meta.highestJump},
                          {"biggestDamage", meta.biggestDamage},
                          {"exported", exported},
                          {"pinned", pinned},
                          {"highlights", std::move(highlights)},
                          {"truckNames", std::move(truckNames)}};
    if (!meta.publishedLevelId.empty()) parameters.Set("publishedLevelId", meta.publishedLevelId);
    if (!meta.revisionId.empty()) parameters.Set("revision", meta.revisionId);
    return parameters;
}

Task<Response<Parse::File>> UploadFile(Bytes content, const char* ending, const char* type) {
    const std::string name = "replay_" + Ownership::Player() + ending, kind = type;
    std::exception_ptr why;
    for (int attempt = 0; attempt < kUploadAttempts; attempt++) {
        try {
            const CancelSource limit({}, kUploadSeconds);
            co_return co_await Parse::Upload(name, content, kind, limit.Token());
        } catch (const std::exception& failure) {
            why = std::current_exception();
            Log::Warning(std::string("[Replay] A file could not be sent: ") + failure.what());
        }
    }
    co_return why;
}

// ---- Rows

std::optional<StoredReplay> Reload(const StoredReplay& row) {
    for (StoredReplay& stored : Database::LoadStoredReplays(row.userId))
        if (stored.replayId == row.replayId) return std::move(stored);
    return {};
}

std::optional<StoredReplay> Apply(StoredReplay& row, const std::function<void(StoredReplay&)>& change) {
    change(row);
    auto stored = Reload(row);
    if (stored) change(*stored), Database::StoreStoredReplay(*stored);
    return stored;
}

void SetShareCode(StoredReplay& row, const CloudResult& server) {
    row.code = server["code"].Text(), row.url = server["shareUrl"].Text();
    row.shared = true;
}

void ClearShare(StoredReplay& row) {
    Apply(row, [](StoredReplay& cleared) {
        for (std::string StoredReplay::* field :
             {&StoredReplay::cloudId, &StoredReplay::code, &StoredReplay::url, &StoredReplay::cloudEditHash,
              &StoredReplay::cloudName, &StoredReplay::cloudLevel, &StoredReplay::cloudFile})
            (cleared.*field).clear();
        cleared.cloudPinned = false;
    });
}

}  // namespace game::ReplayLibrary
