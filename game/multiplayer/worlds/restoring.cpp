#include "game/multiplayer/worlds/restoring.h"

#include <algorithm>

#include "engine/net/parse/codes.h"
#include "game/editor/scopes/earlier_state.h"
#include "game/editor/scopes/scene_scopes.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/multiplayer/worlds/stored_files.h"
#include "game/online/backend/failures.h"
#include "game/online/worlds/build_plot_client.h"

using namespace engine;

namespace game::WorldRestoring {

static const std::string kFrame(WorldRecord::kFrame);

static int64_t LatestIn(const WorldTrees& frame) {
    return frame.empty() ? 0 : std::ranges::max(frame, {}, &WorldTree::edit).edit;
}

Task<std::optional<StoredFiles>> FilesOf(BuildCheckpoint then) {
    std::map<std::string, StoredFile> files{{kFrame, {then.stateUrl, then.additions}}};
    for (const BuildPlotState& plot : then.plots) files[plot.plotId] = {plot.stateUrl, plot.additions};
    std::optional<StoredFiles> read = co_await ReadStored(std::move(files));
    if (read && !read->files.contains(kFrame)) read.reset();
    co_return read;
}

WorldTrees ChangesBackTo(const StoredFiles& checkpoint, const WorldRecord& now) {
    WorldRecord then = now.OnlyLevel();
    then.Begin(BuildSceneScopes::OfScene());
    then.Read(checkpoint.files);
    return ChangesTo(Restored(now, then, LatestIn(checkpoint.files.at(kFrame))), now);
}

Task<Outcome> Restore(std::string checkpointId) {
    const Ref<BuildDirector> director = BuildDirector::instance;
    if (!director) co_return Outcome::Failed;
    if (director->FrameIsDamaged()) co_return co_await RestoreFile(checkpointId);
    co_await director->StoreAll();
    if (!director) co_return Outcome::Failed;
    const auto checkpoint = co_await BuildPlotClient::LoadCheckpointAsync(director->WorldId(), checkpointId);
    if (!checkpoint.Success() && ParseUtil::IsOlderServer(checkpoint.Exception()))
        co_return co_await RestoreFile(checkpointId);
    if (!checkpoint.Success()) co_return Outcome::Failed;
    const std::optional<StoredFiles> files = co_await FilesOf(checkpoint.Value());
    if (!director || !files) co_return Outcome::Failed;
    director->Build(ChangesBackTo(*files, director->Record()));
    co_return Outcome::Restored;
}

// What stood on a plot may be in no file afterwards, if the plot was moved or its limit lowered since. This game still has it.
static Task<> KeepPlots(std::string worldId, WorldRecord before) {
    const auto store = std::make_shared<BuildHostStore>(worldId);
    store->record = before.OnlyLevel();
    if (co_await store->Load() != BuildHostStore::Outcome::Loaded) co_return;
    const int64_t latest = LatestIn(store->record.ToStore(kFrame));
    store->record.Commit(ChangesTo(Restored(before, store->record, latest), store->record));
    co_await store->Save();
}

Task<Outcome> RestoreFile(std::string checkpointId) {
    const Ref<BuildDirector> director = BuildDirector::instance;
    if (!director) co_return Outcome::Failed;
    const std::string world = director->WorldId();
    WorldRecord before = director->Record();
    const bool wasWhole = before.Damaged().empty();
    const auto restored = co_await BuildPlotClient::WorldRestoreFrameAsync(world, checkpointId);
    if (!restored.Success()) co_return Outcome::Failed;
    if (wasWhole) co_await KeepPlots(world, std::move(before));
    if (director) director->TellWorldIsOver();
    co_return Outcome::EverybodyMustRejoin;
}

}  // namespace game::WorldRestoring
