#include "game/multiplayer/worlds/host_store.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/web.h"
#include "engine/types/codec.h"
#include "game/framework/io/deflate.h"
#include "game/online/backend/failures.h"
#include "game/online/worlds/build_world_client.h"

using namespace engine;

namespace game {

using Outcome = BuildHostStore::Outcome;

// Seconds. Changes are stored when everybody pauses, but at the latest so long after the first of them.
static constexpr double kQuiet = 2.5, kAtMost = 5;
static constexpr double kLongSilence = 10;
static constexpr double kRetryBase = 5, kRetryMost = 120, kFlushSeconds = 120, kDownload = 30;
// Additions to a file may become as large as the file itself, or as this many bytes, before all is stored as a whole
static constexpr std::size_t kLeastWhole = 64 << 10;
static constexpr std::size_t kMostAdded = 64 << 20;  // bytes, unpacked: more than the backend takes as a whole
static const std::string kFrame(WorldRecord::kFrame);

// ---- Loading

namespace {

struct Fetched {
    Outcome outcome;
    Bytes bytes = {};
};

Task<Fetched> FetchAsync(std::string url) {
    constexpr int kAttempts = 3;
    if (url.empty()) co_return {Outcome::Loaded};
    for (int attempt = 1;; attempt++) {
        WebReply reply = co_await Web::Send({.url = url, .limit = kDownload});
        if (reply.end == WebEnd::Ok) co_return {Outcome::Loaded, std::move(reply.body)};
        Log::Warning(fmt::format("[BuildHostStore] Download failed ({}): {}", reply.status, reply.error));
        if (reply.status == 403 || reply.status == 404 || reply.status == 410) co_return {Outcome::FrameDamaged};
        if (attempt == kAttempts) co_return {Outcome::Unreachable};
        co_await RealSeconds(attempt);
    }
}

Task<WorldTrees> TreesIn(Bytes whole, std::vector<Bytes> additions) {
    return Workers::Run([whole = std::move(whole), additions = std::move(additions)] {
        WorldTrees later;
        for (const Bytes& addition : additions) {
            const auto changes = SceneEditData::FromBytes(Inflate(addition, kMostAdded).value_or(addition));
            std::ranges::move(Unpack(changes), std::back_inserter(later));
        }
        return WorldRecord::Together(whole.empty() ? WorldTrees() : Unpack(SceneEditData::FromBytes(whole)), later);
    });
}

struct Source {
    std::string url;
    BuildAdditions additions;
    int revision;
};

}  // namespace

Task<Outcome> BuildHostStore::Load() {
    const auto self = shared_from_this();
    const auto state = co_await BuildWorldClient::LoadStateAsync(worldId);
    if (!state.Success()) co_return Outcome::Unreachable;
    isOutdated |= restores && *restores != state.Value().restores;
    if (isOutdated) co_return Outcome::Unreachable;
    const auto plots = co_await BuildPlotClient::LoadAsync(worldId);
    if (!plots.Success()) co_return Outcome::Unreachable;

    std::map<std::string, Source> sources{
        {kFrame, {state.Value().stateUrl, state.Value().additions, state.Value().revision}}};
    for (const BuildPlotState& plot : plots.Value()) sources[plot.plotId] = {plot.stateUrl, plot.additions, plot.revision};
    WorldRecord::Files files;
    std::map<std::string, Stored> stored;
    std::set<std::string> damaged;
    for (const auto& [scope, source] : sources) {
        // What has been read or saved here before is known.
        if (const auto known = stored_.find(scope); restores && known != stored_.end() &&
                                                    known->second.revision == source.revision &&
                                                    !record.damaged.contains(scope)) {
            stored[scope] = known->second;
            continue;
        }
        Fetched whole = co_await FetchAsync(source.url);
        const Fetched added = co_await FetchAsync(source.additions.url);
        if (whole.outcome == Outcome::Unreachable || added.outcome == Outcome::Unreachable) co_return Outcome::Unreachable;
        stored[scope] = {source.revision, whole.bytes.size(), std::size_t(source.additions.bytes)};
        const bool isThere = whole.outcome == Outcome::Loaded && added.outcome == Outcome::Loaded;
        try {
            if (isThere) files[scope] = co_await TreesIn(std::move(whole.bytes), source.additions.Split(added.bytes));
        } catch (const FormatError& error) {
            Log::Warning(fmt::format("[BuildHostStore] A file of this world is damaged: {}", error.what()));
        }
        if (!files.contains(scope)) damaged.insert(scope);
    }
    const bool isFirst = !restores;
    ownerObjectId = state.Value().ownerObjectId;
    buildingDisabled = state.Value().buildingDisabled, noBuildDuringEvents = state.Value().noBuildDuringEvents;
    restores = state.Value().restores;
    takesAdditions_ = state.Value().additions.areTaken;
    record.damaged = std::move(damaged);
    std::set<std::string> scopes;
    for (const auto& [scope, now] : stored) scopes.insert(scope);
    const WorldTrees learned = record.Read(files, scopes);
    if (isFirst) NoteLostPlots(plots.Value());
    stored_ = std::move(stored);
    loaded_ = true;
    Changed();
    if (onLearned && !learned.empty()) onLearned(learned);
    if (!record.damaged.contains(kFrame)) co_return Outcome::Loaded;
    damagedFrameRevision = state.Value().revision;
    co_return Outcome::FrameDamaged;
}

// Who owns a plot is a part of the world, which the host repeats to the backend. It only differs after a restore.
void BuildHostStore::NoteLostPlots(const std::vector<BuildPlotState>& plots) {
    for (const BuildPlotState& plot : plots) {
        const auto here = std::ranges::find(record.Plots(), plot.plotId, &PlotArea::id);
        const bool isAssigned = here != record.Plots().end() && !here->assignedUserId.empty();
        if (!plot.assignedUserObjectId.empty() && !isAssigned) lostPlots.push_back(plot.assignedUsername);
    }
}

// ---- Saving

void BuildHostStore::Changed() {
    changedAt_ = Time::Unscaled();
    if (!std::exchange(unsaved_, true)) unsavedSince_ = changedAt_;
}

void BuildHostStore::TakeOver() {
    loaded_ = false;
    Changed();
}

void BuildHostStore::Tick() {
    // A server that hangs is news before its call has run out of time and attempts.
    if (saving_ && Time::Unscaled() - savingSince_ > kLongSilence) trouble = Trouble::NoAnswer;
    const double due = std::min(changedAt_ + kQuiet, unsavedSince_ + kAtMost);
    if (!unsaved_ || saving_ || Time::Unscaled() < std::max(due, retryAt_)) return;
    Save().Forget();
}

Task<bool> BuildHostStore::Save() {
    struct Busy {
        bool& flag;
        explicit Busy(bool& flag) : flag(flag) { flag = true; }
        ~Busy() { flag = false; }
    };
    const auto self = shared_from_this();
    while (saving_) co_await NextFrame();
    const Busy busy(saving_);
    savingSince_ = Time::Unscaled();
    unsaved_ = false;  // changes from here on are for the next save
    if (isOutdated) co_return true;
    const int64_t edit = record.LastEdit();
    refused_ = false;
    bool saved = loaded_ || co_await Load() == Outcome::Loaded;
    // An object that moves from one file to another is in both for a while, so a file may have to be saved twice.
    for (int turn = 0; saved && turn < 4; turn++) {
        const std::set<std::string> scopes = record.Unsaved();
        if (scopes.empty()) break;
        for (const std::string& scope : scopes) saved = co_await SaveScope(scope) && saved;
    }
    if (isOutdated) co_return true;
    for (const PlotArea& plot : std::vector(record.Plots())) saved = saved && co_await DefinePlot(plot);
    if (saved) {
        storedEdit = std::max(storedEdit, edit);
        trouble = Trouble::None;
        failures_ = 0;
        co_return !unsaved_;
    }
    // One lost answer is no news, since the next attempt usually succeeds. Long silence is.
    if (refused_) trouble = Trouble::NoRoom;
    else if (failures_ > 0 || Time::Unscaled() - savingSince_ > kLongSilence) trouble = Trouble::NoAnswer;
    Changed();
    retryAt_ = Time::Unscaled() + std::min(kRetryBase * double(1 << std::min(failures_++, 6)), kRetryMost);
    co_return false;
}

Task<bool> BuildHostStore::SaveScope(std::string scope) {
    const bool isPlot = std::ranges::count(record.Plots(), scope, &PlotArea::id) > 0;
    if (scope != kFrame && !isPlot && record.ToStore(scope).empty()) {
        if (!(co_await BuildPlotClient::DeleteAsync(worldId, scope)).Success()) co_return false;
        record.ForgetScope(scope);
        definitions_.erase(scope);
        co_return true;
    }
    const WorldTrees changes = record.ToAdd(scope);
    // Half of a single ramp are the names of its fields.
    const Bytes addition = co_await Workers::Run([changes] { return Deflate(Pack(changes).ToBytes(), Packing::Smallest); });
    const std::size_t most = std::max(stored_[scope].whole, kLeastWhole);
    const bool isLong = stored_[scope].added + addition.size() > most;
    Sent sent = Sent::Incomplete;
    if (takesAdditions_ && !isLong) sent = co_await Send(scope, addition, false);
    if (sent == Sent::Incomplete) {
        const WorldTrees all = record.ToStore(scope);
        const Bytes whole = co_await Workers::Run([all] { return Pack(all).ToBytes(); });
        sent = co_await Send(scope, whole, true);
        if (sent == Sent::Stored) {
            record.NoteStored(scope, all);
            stored_[scope].whole = whole.size(), stored_[scope].added = 0;
            co_return true;
        }
        // A server that has no room for all may still have some for what is new.
        if (sent == Sent::Refused && takesAdditions_ && isLong) sent = co_await Send(scope, addition, false);
    }
    if (sent == Sent::Stored) {
        record.NoteAdded(scope, changes);
        stored_[scope].added += addition.size();
    }
    if (sent == Sent::Unsure) loaded_ = false;
    refused_ |= sent == Sent::Refused;
    co_return sent == Sent::Stored;
}

BuildHostStore::Sent BuildHostStore::HowItFailed(const std::exception_ptr& exception) {
    namespace Code = engine::Parse::Code;
    const BackendFault* const fault = ParseUtil::FindParseException(exception);
    if (!fault || ParseUtil::IsTransientParseFault(exception)) return Sent::Unsure;
    // The player may no longer build everywhere, or has to sign in again.
    if (fault->Code() == Code::OperationForbidden || fault->Code() == Code::InvalidSessionToken) return Sent::Unsure;
    return fault->Code() == Code::ValidationFailed ? Sent::Incomplete : Sent::Refused;
}

Task<BuildHostStore::Sent> BuildHostStore::Send(std::string scope, Bytes data, bool isWhole) {
    const int next = stored_[scope].revision + 1;
    if (scope != kFrame) co_return co_await SendPlot(scope, std::move(data), isWhole, next);
    Response<int> saved;
    if (isWhole) saved = co_await BuildWorldClient::SaveStateAsync(worldId, std::move(data), next);
    else saved = co_await BuildWorldClient::AddStateAsync(worldId, std::move(data), next);
    if (!saved.Success()) co_return HowItFailed(saved.Exception());
    stored_[scope].revision = saved.Value();
    co_return Sent::Stored;
}

Task<BuildHostStore::Sent> BuildHostStore::SendPlot(std::string plotId, Bytes data, bool isWhole, int revision) {
    int count = 0;
    for (const WorldTree& tree : record.ToStore(plotId)) count += tree.objects ? tree.objects->EntityCount() : 0;
    PlotArea area;  // used for a plot that is about to be deleted
    area.id = plotId, area.maxObjects = std::max(count, 1);
    for (const PlotArea& plot : record.Plots())
        if (plot.id == plotId) area = plot;
    if (!co_await DefinePlot(area)) co_return Sent::Unsure;
    const auto save = isWhole ? &BuildPlotClient::SaveAsync : &BuildPlotClient::AddAsync;
    const auto saved = co_await save(worldId, plotId, std::move(data), revision, std::min(count, area.maxObjects), {});
    if (saved.status == BuildPlotSaveStatus::Saved) {
        stored_[plotId].revision = saved.revision;
        co_return Sent::Stored;
    }
    Log::Warning(fmt::format("[BuildHostStore] Plot {} was not saved: {}", plotId, int(saved.status)));
    definitions_.erase(plotId);
    co_return saved.status == BuildPlotSaveStatus::Failed ? HowItFailed(saved.exception) : Sent::Unsure;
}

Task<bool> BuildHostStore::DefinePlot(PlotArea plot) {
    const auto& [x, y, z] = plot.position;
    const auto& [w, h, d] = plot.size;
    const std::string definition =
        fmt::format("{}|{}|{} {} {}|{}x{}x{}", plot.assignedUserId, plot.maxObjects, x, y, z, w, h, d);
    if (definitions_[plot.id] == definition) co_return true;
    const Parse::Map bounds{{"w", w}, {"h", h}, {"d", d}, {"x", x}, {"y", y}, {"z", z}};
    const auto defined =
        co_await BuildPlotClient::DefineAsync(worldId, plot.id, bounds, plot.assignedUserId, plot.maxObjects);
    if (defined.Success()) definitions_[plot.id] = definition;
    co_return defined.Success();
}

Task<> BuildHostStore::Flush() {
    const auto self = shared_from_this();
    for (const double latest = Time::Unscaled() + kFlushSeconds; Time::Unscaled() < latest;) {
        if (co_await Save()) co_return;
        co_await RealSeconds(failures_ ? kRetryBase : 0);
    }
    Log::Error("[BuildHostStore] What was built last in world " + worldId + " could not be saved.");
}

}  // namespace game
