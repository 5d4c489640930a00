#include "game/multiplayer/worlds/world_pictures.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/parse/query.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/needed_files.h"
#include "game/levels/files/level_pictures.h"
#include "game/levels/files/local_levels.h"
#include "game/multiplayer/worlds/stored_files.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/online/generation/own_pictures.h"
#include "game/online/generation/records.h"
#include "game/online/worlds/build_plot_client.h"
#include "game/online/worlds/build_world_client.h"

using namespace engine;

namespace game::WorldPictures {
namespace {

// Seconds. The server tells each player only so often what stands in a world
constexpr double kPause = 2, kLookEvery = 600;

using Ids = std::set<std::string>;

// Those that a change has added or replaced since the world was founded
Task<std::optional<Ids>> InFilesOf(BuildWorldInfo world, std::vector<BuildPlotState> plots) {
    const auto state = co_await BuildWorldClient::LoadStateAsync(world.objectId);
    if (!state.Success()) co_return std::nullopt;
    std::map<std::string, StoredFile> files{
        {std::string(WorldRecord::kFrame), {state.Value().stateUrl, state.Value().additions}}};
    for (const BuildPlotState& plot : plots) files[plot.plotId] = {plot.stateUrl, plot.additions};
    const std::optional<StoredFiles> read = co_await ReadStored(std::move(files));
    if (!read) co_return std::nullopt;
    Ids ids;
    for (const auto& [scope, trees] : read->files)
        for (const WorldTree& tree : trees)
            if (tree.objects) ids.merge(LevelPictures::In(*tree.objects));
    co_return ids;
}

// The world's own copy of the level that it was founded from never changes.
Task<Ids> InLevelOf(BuildWorldInfo world) {
    if (world.baseLevelId.empty()) co_return Ids();
    const auto level = std::make_shared<PublishedLevel>();
    level->SetId(world.baseLevelId);
    const auto bytes = co_await FetchLevelBytes(level, true);
    if (!bytes.Success()) co_return Ids();
    co_return LevelPictures::In((co_await DeserializeLevel(bytes.Value())).sceneEntityData);
}

// Of these pictures, those that the player has had painted. Whoever has moved here from another server has brought them under their
// old ids.
Task<Ids> OwnAmong(Ids ids) {
    const std::vector<Parse::Data> all(ids.begin(), ids.end());
    Ids own;
    for (const char* name : {"objectId", "broughtAs"}) {
        if (all.empty()) break;
        const auto found = co_await Parse::Query()
                               .Equal("user", ParseAccountAPI::User())
                               .In(name, all)
                               .Limit(int(all.size()))
                               .Find<AITextureEvent>();
        for (const auto& event : found)
            own.insert(name == std::string_view("objectId") ? event->Id() : (*event)[name].Text());
    }
    co_return own;
}

Task<> Note(std::string thing, std::string player, BuildWorldInfo world) {
    const auto plots = co_await BuildPlotClient::LoadAsync(world.objectId);
    if (!plots.Success()) co_return;
    std::string state = std::to_string(world.revision);
    for (const BuildPlotState& plot : plots.Value()) state += fmt::format(" {}:{}", plot.plotId, plot.revision);
    const auto known = NeededFiles::All().find(thing);
    const NeededFiles::Needs before = known == NeededFiles::All().end() ? NeededFiles::Needs() : known->second;
    if (before.state == state) co_return;
    std::optional<Ids> ids = co_await InFilesOf(world, plots.Value());
    if (!ids) co_return;
    ids->merge(co_await InLevelOf(world));
    NeededFiles::Needs needs{.owner = player, .state = state};
    for (const std::string& id : *ids)  // also if the server has lost them since
        if (const std::string key = CacheKeys::AiTex(id); before.keys.contains(key)) needs.keys.insert(key);
    for (const std::string& id : co_await OwnAmong(*std::move(ids))) needs.keys.insert(CacheKeys::AiTex(id));
    if (Ownership::Player() == player) NeededFiles::Note(thing, std::move(needs));
}

Task<> NoteAll() {
    constexpr int kMostPages = 3;  // the player's own worlds come before those of strangers
    const std::string player = Ownership::Player(), things = "world of " + player + " ";
    std::set<std::string> there;
    std::string page;
    for (int pages = 0; pages == 0 || !page.empty(); pages++) {
        if (pages == kMostPages) co_return;
        const auto listed = co_await BuildWorldClient::ListAsync(page, 100);
        if (!listed.Success()) co_return;
        for (const BuildWorldInfo& world : listed.Value().worlds) {
            if (world.ownerObjectId != player && !world.isBuilder) continue;
            if (!Ownership::IsSignedIn() || Ownership::Player() != player) co_return;
            there.insert(things + world.objectId);
            co_await Note(things + world.objectId, player, world);
            OwnPictures::Fetch();
            co_await RealSeconds(kPause);
        }
        page = listed.Value().nextPage;
    }
    NeededFiles::ForgetOthers(things, there);
}

double lookAfter = 0;
Subscription login;
const StartupHook follow{Startup::AfterFirstScene, [] {
                             lookAfter = 0;
                             login = ParseAccountAPI::OnLogin.Add([] {
                                 lookAfter = 0;
                                 NoteNeeds().Forget();
                             });
                         }};

}  // namespace

Task<> NoteNeeds() {
    static Gate oneAtATime(1);
    const Gate::Place turn = co_await oneAtATime.Enter();
    if (!Ownership::IsSignedIn() || Time::Real() < lookAfter) co_return;
    lookAfter = Time::Real() + kLookEvery;
    try {
        co_await NoteAll();
    } catch (const std::exception& error) {  // the next time that the main menu opens
        Log::Warning(std::string("[WorldPictures] The player's worlds can't be looked through: ") + error.what());
    }
}

}  // namespace game::WorldPictures
