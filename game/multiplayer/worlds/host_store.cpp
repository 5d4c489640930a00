#include "game/multiplayer/worlds/host_store.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/web.h"
#include "engine/types/codec.h"
#include "game/levels/files/local_levels.h"
#include "game/online/worlds/build_plot_client.h"
#include "game/online/worlds/build_world_client.h"

using namespace engine;

namespace game {

using Outcome = BuildHostStore::Outcome;

static constexpr double kQuietSeconds = 2.5, kRetryBase = 5, kRetryMost = 120, kFlushSeconds = 120, kDownload = 30;
static const std::string kFrame(WorldRecord::kFrame);

// ---- Loading

namespace {

struct Fetched {
    Outcome outcome;
    WorldTrees trees = {};
};

Task<Fetched> FetchAsync(std::string url) {
    constexpr int kAttempts = 3;
    for (int attempt = 1;; attempt++) {
        const WebReply reply = co_await Web::Send({.url = url, .limit = kDownload});
        if (reply.end == WebEnd::Ok) try {
                co_return {Outcome::Loaded, Unpack(co_await DeserializeLevel(reply.body))};
            } catch (const FormatError& error) {
                Log::Warning(fmt::format("[BuildHostStore] A file of this world is damaged: {}", error.what()));
                co_return {Outcome::FrameDamaged};
            }
        Log::Warning(fmt::format("[BuildHostStore] Download failed ({}): {}", reply.status, reply.error));
        if (reply.status == 403 || reply.status == 404 || reply.status == 410) co_return {Outcome::FrameDamaged};
        if (attempt == kAttempts) co_return {Outcome::Unreachable};
        co_await RealSeconds(attempt);
    }
}

}  // namespace

Task<Outcome> BuildHostStore::Load() {
    const auto self = shared_from_this();
    const auto state = co_await BuildWorldClient::LoadStateAsync(worldId);
    if (!state.Success()) co_return Outcome::Unreachable;
    isOutdated |= restores && *restores != state.Value().restores;
    if (isOutdated) co_return Outcome::Unreachable;
    const auto plots = co_await BuildPlotClient::LoadAsync(worldId);
    if (!plots.Success()) co_return Outcome::Unreachable;

    WorldRecord::Files files;
    std::set<std::string> damaged;
    std::map<std::string, int> revisions{{kFrame, state.Value().revision}};
    std::map<std::string, std::string> urls{{kFrame, state.Value().stateUrl}};
    for (const BuildPlotState& plot : plots.Value()) {
        revisions[plot.plotId] = plot.revision;
        urls[plot.plotId] = plot.stateUrl;
    }
    for (const auto& [scope, url] : urls) {
        if (url.empty()) continue;
        Fetched fetched = co_await FetchAsync(url);
        if (fetched.outcome == Outcome::Unreachable) co_return Outcome::Unreachable;
        if (fetched.outcome == Outcome::Loaded) files[scope] = std::move(fetched.trees);
        else damaged.insert(scope);
    }
    ownerObjectId = state.Value().ownerObjectId;
    buildingDisabled = state.Value().buildingDisabled, noBuildDuringEvents = state.Value().noBuildDuringEvents;
    restores = state.Value().restores;
    record.damaged = std::move(damaged);
    const WorldTrees learned = record.Read(files);
    for (const auto& [scope, revision] : revisions) revisions_[scope] = revision;
    loaded_ = true;
    Changed();
    if (onLearned && !learned.empty()) onLearned(learned);
    if (!record.damaged.contains(kFrame)) co_return Outcome::Loaded;
    damagedFrameRevision = state.Value().revision;
    co_return Outcome::FrameDamaged;
}

// ---- Saving

void BuildHostStore::Changed() {
    unsaved_ = true;
    changedAt_ = Time::Unscaled();
}

void BuildHostStore::Tick() {
    if (!unsaved_ || saving_ || Time::Unscaled() < std::max(changedAt_ + kQuietSeconds, retryAt_)) return;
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
    unsaved_ = false;  // changes from here on are for the next save
    if (isOutdated) co_return true;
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
        failures_ = 0;
        co_return !unsaved_;
    }
    unsaved_ = true;
    retryAt_ = Time::Unscaled() + std::min(kRetryBase * double(1 << std::min(failures_++, 6)), kRetryMost);
    co_return false;
}

Task<bool> BuildHostStore::SaveScope(std::string scope) {
    const WorldTrees trees = record.ToStore(scope);
    int count = 0;
    for (const WorldTree& tree : trees) count += tree.objects ? tree.objects->EntityCount() : 0;
    const bool isPlot = std::ranges::count(record.Plots(), scope, &PlotArea::id) > 0;
    if (scope != kFrame && !isPlot && trees.empty()) {
        if (!(co_await BuildPlotClient::DeleteAsync(worldId, scope)).Success()) co_return false;
        record.ForgetScope(scope);
        definitions_.erase(scope);
        co_return true;
    }
    Bytes data = co_await Workers::Run([trees] { return Pack(trees).ToBytes(); });
    if (scope == kFrame) {
        const auto saved = co_await BuildWorldClient::SaveStateAsync(worldId, std::move(data), revisions_[scope] + 1);
        if (!saved.Success()) {
            loaded_ = false;  // loads again before the next save, since another host may have saved in the meantime
            co_return false;
        }
        revisions_[scope] = saved.Value();
    } else if (!co_await SavePlot(scope, std::move(data), count)) co_return false;
    record.NoteStored(scope, trees);
    co_return true;
}

Task<bool> BuildHostStore::SavePlot(std::string plotId, Bytes data, int count) {
    PlotArea area;  // used for a plot that is about to be deleted
    area.id = plotId, area.maxObjects = std::max(count, 1);
    for (const PlotArea& plot : record.Plots())
        if (plot.id == plotId) area = plot;
    if (!co_await DefinePlot(area)) co_return false;
    const auto saved = co_await BuildPlotClient::SaveAsync(worldId, plotId, std::move(data), revisions_[plotId] + 1,
                                                           std::min(count, area.maxObjects));
    if (saved.status == BuildPlotSaveStatus::Saved) {
        revisions_[plotId] = saved.revision;
        co_return true;
    }
    Log::Warning(fmt::format("[BuildHostStore] Plot {} was not saved: {}", plotId, int(saved.status)));
    definitions_.erase(plotId);
    loaded_ = false;
    co_return false;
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
