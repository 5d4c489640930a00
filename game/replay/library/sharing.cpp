#include "game/replay/library/sharing.h"

#include <algorithm>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/util/profanity_filter.h"
#include "game/framework/util/trim.h"
#include "game/levels/files/local_levels.h"
#include "game/replay/library/sync.h"

using namespace engine;

namespace game::ReplayLibrary {

using Shared = ReplayRecording::Shared;

// Such a replay can't be shared, since nobody else has a level that was never published.
static bool IsOnLevelOfThisMachine(const StoredReplay& row) {
    const auto meta = ReplayRecording::MetaFromBytes(Files::Read(PathOf(row)).value_or(Bytes()));
    if (!meta.Success() || meta.Value().levelKind != "community" || !meta.Value().revisionId.empty()) return false;
    const std::string& level = meta.Value().publishedLevelId;
    return std::ranges::none_of(LocalLevels::Templates(),
                                [&](const LevelPtr& one) { return LocalLevels::IdOf(*one) == level; });
}

static Task<Response<ShareResult>> PublishAsync(StoredReplay row) {
    const auto uploaded = co_await UploadAsync(row, true);
    if (!uploaded.Success()) co_return uploaded.Typeless();
    if (Flag(uploaded.Value(), "tosRequired")) co_return ShareResult::TermsRequired;
    if (Flag(uploaded.Value(), "storageFull")) co_return ShareResult::StorageFull;
    SyncInBackground();
    co_return ShareResult::Shared;
}

Task<Response<ShareResult>> ShareAsync(StoredReplay row) {
    if (IsOnLevelOfThisMachine(row)) co_return ShareResult::LevelNotPublished;
    const Gate::Place place = co_await LockSync();
    const auto own = MakeOwn(row);
    if (!own.Success()) co_return own.Typeless();
    row = own.Value();
    const Response<> pushed = co_await PushChangesAsync(row.userId);
    if (!pushed.Success()) co_return pushed;
    row = Reload(row).value_or(row);

    // The server may still have the replay. Then its code may be valid, or the replay is made public again, as it must be
    // after a month.
    if (!row.code.empty()) {
        const auto found = co_await CallAsync("GetReplayByCode_v1", {{"code", row.code}});
        if (found.Success()) co_return ShareResult::Shared;
        if (!IsNotFound(found.Exception())) co_return found.Typeless();
    }
    if (!row.cloudId.empty()) {
        const auto answer =
            co_await CallForAsync(row.userId, "UpdateReplay_v1", {{"replayId", row.cloudId}, {"public", true}});
        if (answer.Success()) {
            if (Flag(answer.Value(), "tosRequired")) co_return ShareResult::TermsRequired;
            if (Flag(answer.Value(), "storageFull")) co_return ShareResult::StorageFull;
            Apply(row, [&](StoredReplay& shared) { SetShareCode(shared, answer.Value()); });
            co_return ShareResult::Shared;
        }
        if (!IsNotFound(answer.Exception())) co_return answer.Typeless();
    }
    ClearShare(row);
    co_return co_await PublishAsync(row);
}

Task<Response<>> AcceptTermsAsync() { return ToResponse(CallAsync("RecordTosAcceptance_v1", {{"version", "1"}})); }

// ---- Replays of other players

// Cleans a text that a player may have typed. A decent text keeps its line breaks.
static void Clean(std::string& text) {
    std::string words;
    for (const char c : text)
        if (const bool blank = std::string_view(" \t\r\n").contains(c); !blank) words += c;
        else if (!words.empty() && words.back() != ' ') words += ' ';
    if (std::string clean = LocalProfanityFilter::CleanProfanities(text); Trim(clean) != Trim(words))
        text = std::move(clean);
}

static void CleanTexts(ReplayRecording& recording) {
    ReplayMeta& meta = recording.meta;
    ReplayBranding& branding = meta.edit.branding;
    for (std::string* text :
         {&meta.playerName, &meta.modeName, &meta.levelName, &meta.levelAuthor, &meta.seriesName, &meta.roundName})
        Clean(*text);
    const auto cleanWords = [](std::string& text) { text = OnlineChat::Passed(std::move(text)), Clean(text); };
    for (std::string* text : {&branding.seriesName, &branding.ticker, &branding.handle}) cleanWords(*text);
    for (ReplayOverlay& overlay : meta.edit.overlays) cleanWords(overlay.text), cleanWords(overlay.subtext);
    for (ReplayTruck& truck : recording.trucks) Clean(truck.playerName);
    for (ReplayStanding& standing : meta.standings) Clean(standing.name);
    for (const ReplayRound& round : recording.rounds) Clean(round.source->meta.roundName);
}

// Gives the replay a new id if it is another copy of one that is here already, which must not change with it. All players of
// the machine keep their replays in one folder.
static void KeepApart(ReplayMeta& meta) {
    const auto isTaken = [](const std::string& id) {
        std::error_code ignored;
        return !IsSafeId(id) || Contains(id) || std::filesystem::exists(Files::In(Folder(), id + ".krbr"), ignored);
    };
    if (isTaken(meta.id)) meta.id = NewReplayId();
    if (isTaken(meta.eventId)) meta.eventId.clear();
}

Task<Response<Shared>> DownloadAsync(std::string replayUrl, std::string ownerName) {
    const auto file = co_await FetchAsync(std::move(replayUrl));
    if (!file.Success()) co_return file.Typeless();
    const Response<Shared> read = ReplayRecording::FromBytes(file.Value());
    if (!read.Success()) co_return read;
    read.Value()->downloaded = true;
    if (!ownerName.empty()) read.Value()->meta.playerName = std::move(ownerName);
    CleanTexts(*read.Value());
    KeepApart(read.Value()->meta);
    co_return read;
}

Task<Response<Shared>> DownloadByCodeAsync(std::string code) {
    const auto found = co_await CallAsync("GetReplayByCode_v1", {{"code", code}});
    if (!found.Success()) co_return found.Typeless();
    co_return co_await DownloadSharedAsync(found.Value());
}

Task<Response<Shared>> DownloadSharedAsync(CloudResult shared) {
    const auto recording = co_await DownloadAsync(shared["replayUrl"].Text(), shared["ownerName"].Text());
    if (recording.Success()) recording.Value()->cloudId = shared["objectId"].Text();
    co_return recording;
}

Task<Response<Explored>> ExploreAsync(std::string sort, int days, int skip) {
    const auto answer = co_await CallAsync("ExploreReplays_v1", {{"sort", sort}, {"days", days}, {"skip", skip}});
    co_return answer.Cast([](const CloudResult& result) {
        Explored page{.more = Flag(result, "more")};
        for (const Parse::Data& replay : result["replays"].List()) page.replays.push_back(replay.Map());
        return page;
    });
}

Task<Response<Texture*>> FetchThumbnailAsync(std::string url) {
    const auto bytes = co_await FetchAsync(std::move(url));
    if (!bytes.Success()) co_return bytes.Typeless();
    Texture* const picture = DecodeThumbnail(bytes.Value());
    if (!picture) co_return Error("The thumbnail is no picture.");
    co_return picture;
}

void LogView(std::string cloudId) {
    [](std::string id) static -> Task<> {
        const auto answer = co_await CallAsync("LogReplayView_v1", {{"replayId", id}});
        if (!answer.Success()) Log::Warning("[Replay] LogReplayView_v1 failed: " + MessageOf(answer.Exception()));
    }(std::move(cloudId))
                                     .Forget();
}

Task<Response<std::map<std::string, int>>> FetchViewsAsync() {
    co_return (co_await ListAsync()).Cast([](const CloudList& mine) {
        std::map<std::string, int> views;
        for (const CloudResult& replay : mine.replays) views[replay["objectId"].Text()] = replay["views"].Int();
        return views;
    });
}

}  // namespace game::ReplayLibrary
