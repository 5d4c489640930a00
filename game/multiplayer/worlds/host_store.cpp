#include "game/multiplayer/worlds/host_store.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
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
static constexpr double kRetryBase = 5, kRetryMost = 120, kFlushSeconds = 120;
// The last host's game may need so long to notice that its line is broken, and goes on saving after that. Until that is over, the
// next one looks now and then: who builds on an older state may write over the newer one.
static constexpr double kNoticesWithin = 60, kLookEvery = 20;
// Additions to a file may become as large as the file itself, or as this many bytes, before all is stored as a whole. Both
// unpacked, since the game has to read them
static constexpr std::size_t kLeastWhole = 256 << 10;
static const std::string kFrame(WorldRecord::kFrame);

// ---- Loading

Task<Outcome> BuildHostStore::Load() {
    const auto self = shared_from_this();
    const auto state = co_await BuildWorldClient::LoadStateAsync(worldId);
    if (!HasWorked(state.Typeless())) co_return Outcome::Unreachable;
    isOutdated |= restores && *restores != state.Value().restores;
    if (isOutdated) co_return Outcome::Unreachable;
    const auto plots = co_await BuildPlotClient::LoadAsync(worldId);
    if (!plots.Success()) co_return Outcome::Unreachable;

    std::map<std::string, StoredFile> unread{{kFrame, {state.Value().stateUrl, state.Value().additions}}};
    std::map<std::string, Stored> stored{{kFrame, {state.Value().revision}}};
    for (const BuildPlotState& plot : plots.Value()) {
        unread[plot.plotId] = {plot.stateUrl, plot.additions};
        stored[plot.plotId] = {plot.revision};
    }
    std::set<std::string> scopes;
    std::map<std::string, FileSize> known;  // what has been read or saved here before
    for (const auto& [scope, now] : stored) {
        scopes.insert(scope);
        const auto before = stored_.find(scope);
        const bool isKnown = restores && before != stored_.end() && before->second.revision == now.revision;
        if (isKnown && !record.Damaged().contains(scope)) known[scope] = before->second.size, unread.erase(scope);
    }
    std::optional<StoredFiles> read = co_await ReadStored(std::move(unread), std::move(known));
    if (!read) co_return Outcome::Unreachable;
    for (const auto& [scope, size] : read->sizes) stored[scope].size = size;
    const bool isFirst = !restores;
    ownerObjectId = state.Value().ownerObjectId;
    buildingDisabled = state.Value().buildingDisabled, noBuildDuringEvents = state.Value().noBuildDuringEvents;
    restores = state.Value().restores;
    takesAdditions_ = state.Value().additions.areTaken;
    isTooLarge = !read->tooLarge.empty();
    read->damaged.merge(read->tooLarge);
    record.SetDamaged(std::move(read->damaged));
    const WorldTrees learned = record.Read(read->files, scopes);
    if (isFirst) NoteLostPlots(plots.Value());
    stored_ = std::move(stored);
    loaded_ = true, loadedAt_ = Time::Unscaled();
    Changed();
    if (onLearned && !learned.empty()) onLearned(learned);
    if (!record.Damaged().contains(kFrame)) co_return Outcome::Loaded;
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
    lastHostSavesUntil_ = Time::Unscaled() + kNoticesWithin + kFlushSeconds;
    Changed();
}

void BuildHostStore::Tick() {
    // A server that hangs is news before its call has run out of time and attempts.
    if (saving_ && Time::Unscaled() - savingSince_ > kLongSilence) trouble = Trouble::NoAnswer;
    const bool looksAgain = loadedAt_ < lastHostSavesUntil_ && Time::Unscaled() > loadedAt_ + kLookEvery;
    if (looksAgain && loaded_ && !saving_) loaded_ = false, Changed();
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
    refusal_ = Trouble::None;
    bool saved = loaded_ || co_await Load() == Outcome::Loaded;
    // An object that moves from one file to another is in both for a while, so a file may have to be saved twice.
    for (int turn = 0; saved && turn < 4; turn++) {
        const std::set<std::string> scopes = record.Unsaved();
        if (scopes.empty()) break;
        for (const std::string& scope : scopes) saved = co_await SaveScope(scope) && saved;
    }
    saved = saved && co_await DeleteUnread();
    if (isOutdated) co_return true;
    for (const PlotArea& plot : std::vector(record.Plots())) saved = saved && co_await DefinePlot(plot) == Sent::Stored;
    if (saved) {
        storedEdit = std::max(storedEdit, edit);
        trouble = Trouble::None;
        failures_ = 0;
        co_return !unsaved_;
    }
    // One lost answer is no news, since the next attempt usually succeeds. Long silence is.
    if (refusal_ != Trouble::None) trouble = refusal_;
    else if (failures_ > 0 || Time::Unscaled() - savingSince_ > kLongSilence) trouble = Trouble::NoAnswer;
    Changed();
    retryAt_ = Time::Unscaled() + std::min(kRetryBase * double(1 << std::min(failures_++, 6)), kRetryMost);
    co_return false;
}

Task<bool> BuildHostStore::SaveScope(std::string scope) {
    const bool isPlot = std::ranges::count(record.Plots(), scope, &PlotArea::id) > 0;
    if (scope != kFrame && !isPlot && record.ToStore(scope).empty()) {
        if (!HasWorked(co_await BuildPlotClient::DeleteAsync(worldId, scope))) co_return false;
        record.ForgetScope(scope);
        definitions_.erase(scope);
        stored_[scope].isDeleted = true;
        co_return true;
    }
    const WorldTrees changes = record.ToAdd(scope);
    const auto [whole, added] = stored_[scope].size;
    // Half of a single ramp are the names of its fields.
    const auto [length, addition] = co_await Workers::Run([changes] {
        const Bytes unpacked = Pack(changes).ToBytes();
        return std::pair(unpacked.size(), Deflate(unpacked, Packing::Smallest));
    });
    const bool isLong = added + length > std::max(whole, kLeastWhole);
    Sent sent = Sent::Incomplete;
    if (takesAdditions_ && !isLong && !stored_[scope].isDeleted) sent = co_await Send(scope, addition, false);
    if (sent == Sent::Incomplete) {
        const WorldTrees all = record.ToStore(scope);
        const Bytes bytes = co_await Workers::Run([all] { return Pack(all).ToBytes(); });
        sent = co_await Send(scope, bytes, true);
        if (sent == Sent::Stored) {
            record.NoteStored(scope, all);
            stored_[scope].size = {.whole = bytes.size()};
            stored_[scope].isDeleted = false;
            co_return true;
        }
        // A server that has no room for all may still have some for what is new.
        if (sent == Sent::Refused && takesAdditions_ && isLong) sent = co_await Send(scope, addition, false);
    }
    if (sent == Sent::Stored) {
        record.NoteAdded(scope, changes);
        stored_[scope].size.added += length;
    }
    if (sent == Sent::Unsure) loaded_ = false;
    co_return sent == Sent::Stored;
}

// Nobody writes over a file that can't be read. But when its plot is taken away, it goes, too.
Task<bool> BuildHostStore::DeleteUnread() {
    const std::set<std::string> unread = record.Damaged();
    std::set<std::string> left = unread;
    for (const std::string& scope : unread) {
        if (std::ranges::count(record.Plots(), scope, &PlotArea::id) || !definitions_.contains(scope)) continue;
        if (!HasWorked(co_await BuildPlotClient::DeleteAsync(worldId, scope))) co_return false;
        definitions_.erase(scope), left.erase(scope);
    }
    if (left != unread) record.SetDamaged(std::move(left));
    co_return true;
}

// What the server says when it has no room. Its codes don't tell: most stand for other refusals, too.
static constexpr std::pair<std::string_view, BuildHostStore::Trouble> kNoRoomFor[] = {
    {"The server is full", BuildHostStore::Trouble::NoRoom},
    {"The server has no room", BuildHostStore::Trouble::NoRoom},
    {"share of this server", BuildHostStore::Trouble::ShareFull},
    {"This world is full", BuildHostStore::Trouble::WorldFull},
    {"This world has no room", BuildHostStore::Trouble::WorldFull},
};

BuildHostStore::Sent BuildHostStore::HowItFailed(const std::exception_ptr& exception) {
    namespace Code = engine::Parse::Code;
    const BackendFault* const fault = ParseUtil::FindParseException(exception);
    if (!fault) return Sent::Unsure;
    const std::string_view words = fault->what();
    for (const auto& [said, why] : kNoRoomFor)
        if (words.contains(said)) return refusal_ = why, Sent::Refused;
    // The player may no longer build everywhere, or has to sign in again.
    if (fault->Code() == Code::OperationForbidden || fault->Code() == Code::InvalidSessionToken)
        refusal_ = Trouble::NotAllowed;
    return fault->Code() == Code::ValidationFailed ? Sent::Incomplete : Sent::Unsure;
}

bool BuildHostStore::HasWorked(const Response<>& answer) {
    if (!answer.Success()) HowItFailed(answer.Exception());
    return answer.Success();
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
    if (const Sent defined = co_await DefinePlot(area); defined != Sent::Stored) co_return defined;
    const auto save = isWhole ? &BuildPlotClient::SaveAsync : &BuildPlotClient::AddAsync;
    const auto saved = co_await save(worldId, plotId, std::move(data), revision, std::min(count, area.maxObjects), {});
    if (saved.status == BuildPlotSaveStatus::Saved) {
        stored_[plotId].revision = saved.revision;
        co_return Sent::Stored;
    }
    Log::Warning(fmt::format("[BuildHostStore] Plot {} was not saved: {}", plotId, int(saved.status)));
    definitions_.erase(plotId);
    co_return saved.exception ? HowItFailed(saved.exception) : Sent::Unsure;
}

Task<BuildHostStore::Sent> BuildHostStore::DefinePlot(PlotArea plot) {
    const auto& [x, y, z] = plot.position;
    const auto& [w, h, d] = plot.size;
    const std::string definition =
        fmt::format("{}|{}|{} {} {}|{}x{}x{}", plot.assignedUserId, plot.maxObjects, x, y, z, w, h, d);
    if (definitions_[plot.id] == definition) co_return Sent::Stored;
    const Parse::Map bounds{{"w", w}, {"h", h}, {"d", d}, {"x", x}, {"y", y}, {"z", z}};
    const auto defined =
        co_await BuildPlotClient::DefineAsync(worldId, plot.id, bounds, plot.assignedUserId, plot.maxObjects);
    if (!defined.Success()) co_return HowItFailed(defined.Exception());
    definitions_[plot.id] = definition;
    co_return Sent::Stored;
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
