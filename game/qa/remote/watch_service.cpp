// Values that are followed while the game runs, at each physics step:
//     GET  /watch/search?q=spring         what there is, with its ids
//     POST /watch/add?componentid=13&field=linearVelocity.x      /watch/remove?id=w0      /watch/clear
//     GET  /watch/poll                    all samples since the last poll, and how it is now
//     POST /watch/apply?componentid=13&field=mass 5000             /watch/apply-batch [{"componentId":13,"field":"mass","value":5000}]
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <map>
#include <optional>

#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/marks.h"
#include "engine/types/path.h"
#include "engine/types/type.h"
#include "game/framework/qa/test_reset.h"
#include "game/framework/util/trim.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"
#include "game/run/scripts/trucks.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kMostSamples = 5000;

struct Watch {
    std::string id, field;
    Ref<Component> component;
    std::string object, componentName, path;  // their names when the watch began
    MemberPath way;
    const engine::Watch* declared = nullptr;  // asked for by the class itself, see marks.h
};

struct Sample {
    std::string watch;
    double time;
    int64_t frame;
    Json value;
};

struct Registry {
    std::vector<Watch> watches;
    std::vector<Sample> samples;
    int nextId = 0;
    bool declaredAreOld = true;  // scenes were opened or closed since they were looked for
    Subscription sampling, loaded, unloaded;
};
Registry& All() {
    static Registry& all = *new Registry;
    return all;
}

Json Read(const Watch& watch) {
    if (!watch.component) return {};
    try {
        return JsonOf(watch.way.Get(watch.component.Get()));
    } catch (const std::exception&) {
        return {};
    }
}

void TakeSamples() {
    for (const Watch& watch : All().watches) {
        if (All().samples.size() >= kMostSamples) return;  // full: the oldest samples are kept until somebody fetches them
        All().samples.push_back({watch.id, Time::Now(), Time::Frame(), Read(watch)});
    }
}

MemberPath WayTo(const Component& component, const std::string& field) {
    if (auto way = MemberPath::Of(RecordOf(component), field, Case::Ignored)) return *std::move(way);
    throw ArgumentError("Path not found: " + field);
}

std::string Add(Component& component, const std::string& field, const engine::Watch* declared) {
    Registry& all = All();
    if (all.watches.empty()) all.sampling = Loop::Add(Turns::kSamples, &TakeSamples);
    all.watches.push_back({"w" + std::to_string(all.nextId++), field, &component, component.GetObject().Name(),
                           std::string(RecordOf(component).ShortName()), PathOf(component.GetTransform()),
                           WayTo(component, field), declared});
    return all.watches.back().id;
}

Json AddWatch(const RemoteRequest& request) {
    Component& component = ObjectAs<Component>(request.Int("componentId"));
    const std::string field = request.Text("field");
    for (const Watch& watch : All().watches)
        if (watch.component == &component && watch.field == field)
            return Json::Map{{"ok", true}, {"id", watch.id}, {"duplicate", true}};
    return Json::Map{{"ok", true}, {"id", Add(component, field, nullptr)}};
}

void EndIfIdle() {
    if (All().watches.empty()) All().sampling.End();
}

Json RemoveWatch(const RemoteRequest& request) {
    if (std::erase_if(All().watches, [&](const Watch& watch) { return watch.id == request.Text("id"); }) == 0)
        throw ArgumentError("Watch not found");
    EndIfIdle();
    return Json::Map{{"ok", true}};
}

void Clear() {
    All().watches.clear();
    All().samples.clear();
    All().declaredAreOld = true;
    EndIfIdle();
}
const SnagwireTestResetAttribute reset{"Watches", &Clear};

Json ClearAll(const RemoteRequest&) {
    Clear();
    return Json::Map{{"ok", true}};
}

// Finds the members that are marked for watching by their classes.
int FindDeclared() {
    Registry& all = All();
    const auto growOld = [](Scene) { All().declaredAreOld = true; };
    all.loaded = Scenes::Loaded.Add(growOld), all.unloaded = Scenes::Unloaded.Add(growOld);
    all.declaredAreOld = false;
    std::erase_if(all.watches, [](const Watch& watch) { return watch.declared; });
    int count = 0;
    for (Behaviour* behaviour : Find::All<Behaviour>())
        for (const TypeRecord* type = &RecordOf(*behaviour); type; type = type->Base())
            for (const Member& member : type->Members())
                if (const auto* const declared = member.Mark<engine::Watch>())
                    Add(*behaviour, std::string(member.Name()), declared), count++;
    return count;
}

Json Rescan(const RemoteRequest&) { return Json::Map{{"ok", true}, {"count", FindDeclared()}}; }

// The object under which the class wants the value to be listed.
const SceneObject& OwnerOf(const Component& component, engine::Watch::Owner owner) {
    const Transform& own = component.GetTransform();
    if (owner == engine::Watch::Root) return own.Root().GetObject();
    return owner == engine::Watch::Parent && own.Parent() ? own.Parent()->GetObject() : own.GetObject();
}

Json GetWatchList(const RemoteRequest&) {
    if (All().declaredAreOld) FindDeclared();
    Json::List list;
    for (const Watch& watch : All().watches) {
        Json::Map entry{{"id", watch.id},
                        {"instanceId", watch.component ? watch.component->GetObject().InstanceId() : 0},
                        {"componentId", watch.component ? watch.component->InstanceId() : 0},
                        {"field", watch.field},
                        {"type", watch.way.Type().ShortName()},
                        {"isProperty", watch.way.Last().Kind() == MemberKind::Property},
                        {"gameObject", watch.object},
                        {"component", watch.componentName},
                        {"path", watch.path},
                        {"value", Read(watch)}};
        if (const engine::Watch* const declared = watch.declared) {
            entry.Set("isDeclared", true)
                .Set("group", declared->group)
                .Set("min", declared->least)
                .Set("max", declared->most);
            if (watch.component) {
                const SceneObject& owner = OwnerOf(*watch.component, declared->owner);
                entry.Set("ownerName", owner.Name()).Set("ownerInstanceId", owner.InstanceId());
            }
        }
        list.push_back(std::move(entry));
    }
    return list;
}

Json Poll(const RemoteRequest& request) {
    Json::List samples;
    for (Sample& sample : std::exchange(All().samples, {}))
        samples.push_back(Json::List{sample.watch, sample.time, sample.frame, std::move(sample.value)});
    return Json::Map{{"samples", std::move(samples)}, {"current", GetWatchList(request)}};
}

// ---- To find and to change

struct Match {
    Component* component;
    const Member* member;
};

// How well a member fits the search, by its own name, its class, or its object. 0 is best.
std::optional<int> RankOf(const Member& member, const Component& component, const std::string& head, bool alsoOwner) {
    if (ContainsText(member.Name(), head)) return member.Name().size() == head.size() ? 0 : 1;
    if (!alsoOwner) return {};
    if (ContainsText(RecordOf(component).ShortName(), head)) return 2;
    return ContainsText(component.Name(), head) ? std::optional(3) : std::nullopt;
}

// The best matches come first: "mass" doesn't mean everything on an object named CentreOfMass. Of equal ones, those of the
// player's truck come first.
std::vector<Match> MatchesOf(const std::string& head, bool alsoOwner) {
    std::array<std::vector<Match>, 8> ranks;
    const SceneObject* const truck = Trucks::Player();
    for (Component* const component : Find::All<Component>(Inactive::Include))
        for (const TypeRecord* type = &RecordOf(*component);
             type && type != &RecordOf<Behaviour>() && type != &RecordOf<Component>(); type = type->Base())
            for (const Member& member : type->Members()) {
                const bool holds = member.Kind() == MemberKind::Field ||
                                   (member.Kind() == MemberKind::Property && member.Parameters().empty());
                if (!holds || member.IsStatic() || !member.IsPublic()) continue;
                if (const auto rank = RankOf(member, *component, head, alsoOwner)) {
                    const bool isOthers = !truck || !component->GetTransform().IsUnder(truck->GetTransform());
                    ranks[std::size_t(*rank * 2 + isOthers)].push_back({component, &member});
                }
            }
    std::vector<Match> all;
    for (const auto& rank : ranks) all.insert(all.end(), rank.begin(), rank.end());
    return all;
}

Json::Map DescribeMatch(const Component& component, const std::string& field, const MemberPath& way) {
    Json value;
    try {
        value = JsonOf(way.Get(&component));
    } catch (const std::exception&) {
    }
    return {{"instanceId", component.GetObject().InstanceId()},
            {"componentId", component.InstanceId()},
            {"gameObject", component.Name()},
            {"component", RecordOf(component).ShortName()},
            {"field", field},
            {"type", way.Type().ShortName()},
            {"isProperty", way.Last().Kind() == MemberKind::Property},
            {"canWrite", way.Last().Kind() == MemberKind::Field || way.Last().CanWrite()},
            {"value", std::move(value)},
            {"path", PathOf(component.GetTransform())}};
}

Json Search(const RemoteRequest& request) {
    const std::string query(Trim(request.Text("q")));
    const std::size_t dot = std::min(query.find('.'), query.size()), most = std::size_t(std::max(request.Int("max", 50), 0));
    const std::string head = query.substr(0, dot), tail = query.substr(dot);
    Json::List found;
    if (head.empty()) return found;
    for (const auto& [component, member] : MatchesOf(head, tail.empty())) {
        if (found.size() == most) break;
        const std::string field = std::string(member->Name()) + tail;
        if (const auto way = MemberPath::Of(RecordOf(*component), field, Case::Ignored))
            found.push_back(DescribeMatch(*component, field, *way));
    }
    return found;
}

void Set(int componentId, const std::string& field, const Json& value) {
    const Component& component = ObjectAs<Component>(componentId);
    const MemberPath way = WayTo(component, field);
    way.Set(&component, ValueOf(value, way.Type(), way.Get(&component)));
}

Json ApplyValue(const RemoteRequest& request) {
    if (request.body.empty()) throw ArgumentError("The body is the value");
    Set(request.Int("componentId"), request.Text("field"), Json::Parse(request.body));
    return Json::Map{{"ok", true}};
}

Json ApplyBatch(const RemoteRequest& request) {
    const Json body = Json::Parse(request.body);
    if (!body.AsList()) throw ArgumentError("Invalid JSON");
    std::string errors;
    int applied = 0;
    for (const Json& item : *body.AsList()) try {
            const Json::Map each = item.AsMap() ? *item.AsMap() : Json::Map();
            Set(each.GetInt("componentId"), each.GetString("field"), each["value"]);
            applied++;
        } catch (const std::exception& failure) {
            errors += std::string(failure.what()) + "; ";
        }
    Json::Map answer{{"ok", errors.empty()}, {"applied", applied}};
    if (!errors.empty()) answer.Set("error", errors);
    return answer;
}

const RemoteRoute search{"GET /watch/search", &Search}, add{"POST /watch/add", &AddWatch},
    removeOne{"POST /watch/remove", &RemoveWatch}, clear{"POST /watch/clear", &ClearAll},
    list{"GET /watch/list", &GetWatchList}, poll{"GET /watch/poll", &Poll}, rescan{"POST /watch/rescan", &Rescan},
    apply{"POST /watch/apply", &ApplyValue}, batch{"POST /watch/apply-batch", &ApplyBatch};

}  // namespace
}  // namespace game
