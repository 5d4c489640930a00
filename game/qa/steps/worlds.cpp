// For tours that build in worlds. See editor.cpp for single changes.
//     build random 100     so many changes: see WorldBuilder
//     lose calls 4         from here on one of so many calls to the backend gets lost, half of them after it heard them.
//                          0: none
//     expect stored        what was built at random stands here as the backend has it, and nothing else
//     expect ghosts 1      what so many others are moving is shown just now
//     spoil world          what is stored of it can no longer be read
//     lie about world 20   for so many seconds, tells the others that all that stands here was deleted, and that nobody may build
#include <fmt/format.h>

#include <random>
#include <ranges>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/net/session/session.h"
#include "engine/net/web.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/multiplayer/worlds/build_orders.h"
#include "game/multiplayer/worlds/host_store.h"
#include "game/online/worlds/build_world_client.h"
#include "game/qa/levels/world_builder.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

BuildDirector& Director() {
    if (!BuildDirector::instance) throw Error("The player is not in a world");
    return *BuildDirector::instance;
}

// ---- Building

Task<> BuildAtRandom(Words words) {
    constexpr int kBurst = 50;
    constexpr double kPause = 2.7;  // seconds, after which the changes are sent
    static std::optional<WorldBuilder> builder;
    if (!builder) builder.emplace(FusionUtility::Runner()->Local().number);
    const int changes = std::stoi(words.at(0));
    for (int i = 1; i <= changes; i++) {
        const Ref<SceneObject> placed = builder->Change();
        co_await NextFrame();
        WorldBuilder::NotePlacing(placed);
        if (i % kBurst == 0) co_await GameSeconds(kPause);
    }
}

Task<> ExpectGhosts(Words words) {
    const auto ghosts = std::ranges::count_if(
        Find::All<Transform>(), [](const Transform* place) { return place->GetObject().Name() == "BuildGhost"; });
    if (ghosts != std::stoi(words.at(0))) throw Error(fmt::format("There are {}", ghosts));
    co_return;
}

// ---- What is stored

Task<> ExpectWorldAsStored(Words) {
    constexpr double kPatience = 90;
    std::string difference = "Nothing is stored";
    for (const double latest = Time::Now() + kPatience; Time::Now() < latest; co_await GameSeconds(3)) {
        const auto store = std::make_shared<BuildHostStore>(Director().WorldId());
        if (co_await store->Load() != BuildHostStore::Outcome::Loaded) continue;
        const auto all = std::views::values(store->record.Trees());
        difference = DifferenceInScene({all.begin(), all.end()});
        if (!difference.empty()) continue;
        if (const int doubles = CountDoubles()) throw Error(fmt::format("{} are there twice", doubles));
        co_return;
    }
    throw Error(difference);
}

Task<> SpoilWorld(Words) {
    const std::string world = Director().WorldId();
    const auto state = co_await BuildWorldClient::LoadStateAsync(world);
    const std::string nonsense = "This is no world.";
    const auto bytes = std::as_bytes(std::span(nonsense));
    (co_await BuildWorldClient::SaveStateAsync(world, Bytes(bytes.begin(), bytes.end()), state.Value().revision + 1))
        .Throw();
}

// Does what a changed game could do if its player, a visitor, led the session, and orders what only the owner may order.
Task<> LieAboutWorld(Words words) {
    constexpr int kTold = 1;  // the kind of message with which BuildDirector's host tells all others of changes
    const auto store = std::make_shared<BuildHostStore>(Director().WorldId());
    if (co_await store->Load() != BuildHostStore::Outcome::Loaded) throw Error("The world can't be read");
    WorldTrees gone;
    for (const auto& [id, tree] : store->record.Trees()) gone.push_back({.id = id, .edit = tree.edit + 1'000});
    if (gone.empty()) throw Error("Nothing stands here");
    const Bytes lie = Pack(gone).ToBytes();
    for (const double end = Time::Now() + std::stod(words.at(0)); Time::Now() < end; co_await GameSeconds(0.25)) {
        FusionUtility::BroadcastReliablePayload(Director(), kTold, lie, ReliableDataType::BuildScope);
        if (Director().IsMine())
            Director().Orders().netBuildingDisabled = true, Director().Orders().netGlobalHaltUntilTick = INT32_MAX;
        Director().Orders().RequestGlobalHalt(60);
        for (const PlayerRef other : NetworkPlayer::Others()) Director().Orders().RequestKick(other);
    }
}

// ---- A bad connection

Task<> LoseCalls(Words words) {
    static std::optional<Subscription> losing;
    static std::mt19937 random(7);
    static std::vector<WebCall> unheard;
    static bool passes = false;
    losing.reset();
    const unsigned oneIn = unsigned(std::stoi(words.at(0)));
    if (oneIn)
        losing = Web::Answer([oneIn](const WebRequest& request) -> std::optional<WebReply> {
            if (passes || !request.url.contains("/functions/") || random() % oneIn) return std::nullopt;
            if (random() % 2) {
                passes = true;
                unheard.push_back(Web::Send(request));
                passes = false;
            }
            return WebReply{.end = WebEnd::NoAnswer, .status = 0};
        });
    co_return;
}

const TourStep random{"build random", &BuildAtRandom}, lose{"lose calls", &LoseCalls}, spoil{"spoil world", &SpoilWorld},
    stored{"expect stored", &ExpectWorldAsStored}, lie{"lie about world", &LieAboutWorld},
    ghosts{"expect ghosts", &ExpectGhosts};

}  // namespace
}  // namespace game
