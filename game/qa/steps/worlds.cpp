// For tours that build in worlds. See editor.cpp for single changes.
//     build random 100     so many changes: props come, move, go into groups, go for good, and come back by undo
//     lose calls 4         from here on one of so many calls to the backend gets lost, half of them after it heard them.
//                          0: none
//     expect stored        what was built at random stands here as the backend has it, and nothing else
//     spoil world          what is stored of it can no longer be read
//     lie about world 20   for so many seconds, tells the others that all that stands here was deleted, and that nobody may build
#include <fmt/format.h>

#include <algorithm>
#include <random>
#include <set>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/net/session/session.h"
#include "engine/net/web.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/undo/modification_commands.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/multiplayer/worlds/build_orders.h"
#include "game/multiplayer/worlds/host_store.h"
#include "game/online/worlds/build_world_client.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

BuildDirector& Director() {
    if (!BuildDirector::instance) throw Error("The player is not in a world");
    return *BuildDirector::instance;
}

// ---- Building

constexpr std::string_view kMark = "built ";  // the beginning of the names of all objects that this makes

bool IsMarked(std::string_view name) { return name.starts_with(kMark); }

class RandomBuilder {
public:
    RandomBuilder() : player_(FusionUtility::Runner()->Local().number), random_(unsigned(player_)) {}

    Ref<SceneObject> Change() {  // returns the new object, whose placing is an undo step from the next frame on
        const auto tops = Tops();
        const unsigned what = random_() % 16;
        if (tops.size() < 8 || what < 7) return &Place();
        const Ref<SceneObject> one = &tops[random_() % tops.size()]->GetObject();
        const Ref<SceneObject> other = &tops[random_() % tops.size()]->GetObject();
        if (what < 11) {
            const TransformState before = TransformState::Create(one->GetTransform());
            one->GetTransform().SetPosition(Somewhere());
            UndoManager::PushAction(TransformModificationCommand::Create(*one, before));
        } else if (what < 13) SceneObjectUtils::DestroyObject(one.Get(), false);
        else if (what == 13 && one != other) Grouping::CreateGroup(std::vector{one, other}, NewName());
        else if (what == 14) Regroup(*one, *other);
        else if (UndoManager::CanUndo()) UndoManager::Undo();
        return {};
    }

private:
    // Takes something out of a group, or puts something into it.
    static void Regroup(SceneObject& one, SceneObject& other) {
        const auto step = UndoManager::BeginAggregationScope();
        const auto children = other.GetTransform().Children();
        if (!other.Get<RuntimeEditableEntity>()->IsEntityGroup()) return;
        if (&one != &other) Grouping::AddToGroup(std::vector{Ref(&one)}, other);
        else if (children.size() > 1) Grouping::Reparent(children.front()->GetObject(), nullptr);
    }

    static std::vector<RuntimeEntityBase*> Tops() {
        auto entities = SerializationHelper::FindAllEntities();
        std::erase_if(entities, [](const RuntimeEntityBase* entity) {
            return !IsMarked(entity->Name()) || entity->GetTransform().Parent();
        });
        return entities;
    }

    std::string NewName() { return fmt::format("{}{} {}", kMark, player_, ++made_); }
    Vec3 Somewhere() { return {float(random_() % 200) - 100, 0, float(random_() % 200) - 100}; }

    SceneObject& Place() {
        const char* const kind = random_() % 50 ? "Props/Ramps/kicker" : "Props/Misc/build_plot";
        SceneObject& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath(kind));
        prop.SetName(NewName());
        prop.GetTransform().SetPosition(Somewhere());
        return prop;
    }

    int player_, made_ = 0;
    std::mt19937 random_;
};

Task<> BuildAtRandom(Words words) {
    constexpr int kBurst = 50;
    constexpr double kPause = 2.7;  // seconds, after which the changes are sent
    static std::optional<RandomBuilder> builder;
    if (!builder) builder.emplace();
    const int changes = std::stoi(words.at(0));
    for (int i = 1; i <= changes; i++) {
        const Ref<SceneObject> placed = builder->Change();
        co_await NextFrame();
        if (placed)
            UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*placed->Get<RuntimeEditableEntity>()));
        if (i % kBurst == 0) co_await GameSeconds(kPause);
    }
}

// ---- What is stored

// names of objects, and the group or the place in which each stands
using Standing = std::multiset<std::pair<std::string, std::string>>;

std::string At(Vec3 position) {
    const auto round = [](float metres) { return RoundToInt(metres * 10) / 10.f + 0.f; };
    return fmt::format("{} {} {}", round(position.x), round(position.y), round(position.z));
}

Standing InScene() {
    Standing standing;
    for (const RuntimeEntityBase* entity : SerializationHelper::FindAllEntities()) {
        if (!IsMarked(entity->Name())) continue;
        const Transform* const parent = entity->GetTransform().Parent();
        standing.emplace(std::string(entity->Name()),
                         parent ? parent->GetObject().Name() : At(entity->GetTransform().Position()));
    }
    return standing;
}

Standing InFiles(const WorldRecord& record) {
    Standing standing;
    for (const auto& [id, tree] : record.Trees()) {
        if (!tree.objects) continue;
        const auto& all = tree.objects->entities;
        for (const SavedEntity& entity : all)
            if (entity.data && IsMarked(entity.data->objectName))
                standing.emplace(entity.data->objectName,
                                 entity.parentIndex < 0 ? At(tree.Position()) : all[entity.parentIndex].data->objectName);
    }
    return standing;
}

int CountDoubles(const Standing& standing) {
    std::set<std::string> names;
    for (const auto& [name, place] : standing) names.insert(name);
    return int(standing.size() - names.size());
}

std::string Difference(const Standing& here, const Standing& stored) {
    std::vector<Standing::value_type> more, less;
    std::ranges::set_difference(here, stored, std::back_inserter(more));
    std::ranges::set_difference(stored, here, std::back_inserter(less));
    std::string first;
    if (!more.empty()) first += fmt::format(", like {} ({})", more[0].first, more[0].second);
    if (!less.empty()) first += fmt::format(", not {} ({})", less[0].first, less[0].second);
    return fmt::format("{} stand here and {} in the files; {} only here, {} only there{}", here.size(), stored.size(),
                       more.size(), less.size(), first);
}

Task<> ExpectWorldAsStored(Words) {
    constexpr double kPatience = 90;
    std::string difference = "Nothing is stored";
    for (const double latest = Time::Now() + kPatience; Time::Now() < latest; co_await GameSeconds(3)) {
        const auto store = std::make_shared<BuildHostStore>(Director().WorldId());
        if (co_await store->Load() != BuildHostStore::Outcome::Loaded) continue;
        const Standing here = InScene(), stored = InFiles(store->record);
        difference = Difference(here, stored);
        if (here != stored) continue;
        if (const int doubles = CountDoubles(here)) throw Error(fmt::format("{}. {} are there twice", difference, doubles));
        co_return Log::Info(difference);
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

// Does what a changed game could do if its player, a visitor, led the session.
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
    stored{"expect stored", &ExpectWorldAsStored}, lie{"lie about world", &LieAboutWorld};

}  // namespace
}  // namespace game
