// For tours through the level editor. Objects go by their names in the level.
//     expect objects Kicker 2           the level has so many of that name
//     expect object Kicker 0 0 -14 3    the newest of them stands within 3 m of that place
//     expect moved Kicker 0 0 -14 3     it stands somewhere else
//     expect selected 2                 so many are selected
//     place Props/Ramps/kicker 5 0 10   puts a prop there, as a player would
//     select "Build Plot"               selects the newest of that name, or of each of several
//     carry 0 0 20                      moves what is selected there, within a second
//     remove Kicker                     deletes the newest of that name
//     put Kicker into Group             puts the newest of the one name into the newest group of the other
//     put Kicker out                    takes it out of its group
#include <fmt/format.h>

#include "engine/core/tour.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/undo/modification_commands.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

std::vector<RuntimeEntityBase*> Named(const std::string& name) {
    auto entities = SerializationHelper::FindAllEntities();
    std::erase_if(entities, [&](const RuntimeEntityBase* entity) { return entity->Name() != name; });
    return entities;
}

// Waits for the result of an action, which may take some frames, and more on a busy machine. `trouble` says what is still
// wrong.
Task<> Expect(std::function<std::string()> trouble) {
    constexpr double kLimit = 60;  // seconds
    std::string found;
    for (const double latest = Time::Real() + kLimit; !(co_await NextFrame(), found = trouble()).empty();)
        if (Time::Real() > latest) throw Error(found);
}

std::string Compare(std::size_t count, const std::string& wanted) {
    return count == std::stoul(wanted) ? "" : fmt::format("There are {}", count);
}

Task<> ExpectObjects(Words words) {
    if (words.size() != 2) throw ArgumentError("Say a name and a number");
    co_await Expect([words] { return Compare(Named(words[0]).size(), words[1]); });
}

Task<> ExpectWhere(Words words, bool isThere) {
    if (words.size() != 5) throw ArgumentError("Say a name, a place and how near");
    co_await Expect([words, isThere]() -> std::string {
        const auto found = Named(words[0]);
        if (found.empty()) return "There is none";
        const Vec3 at = found.back()->GetTransform().Position();
        const bool isNear =
            Distance(at, {std::stof(words[1]), std::stof(words[2]), std::stof(words[3])}) <= std::stof(words[4]);
        return isNear == isThere ? "" : fmt::format("It stands at {:.1f} {:.1f} {:.1f}", at.x, at.y, at.z);
    });
}
Task<> ExpectObject(Words words) { return ExpectWhere(std::move(words), true); }
Task<> ExpectMoved(Words words) { return ExpectWhere(std::move(words), false); }

Task<> ExpectSelected(Words words) {
    if (words.size() != 1) throw ArgumentError("Say a number");
    co_await Expect([words] { return Compare(Selection::Selected().size(), words[0]); });
}

Task<> Place(Words words) {
    if (words.size() != 4) throw ArgumentError("Say a prop and a place");
    SceneObject& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath(words[0]));
    prop.SetName(prop.Name().substr(0, prop.Name().find("(Clone)")));
    prop.GetTransform().SetPosition({std::stof(words[1]), std::stof(words[2]), std::stof(words[3])});
    co_await NextFrame();
    UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*prop.Get<RuntimeEditableEntity>()));
}

Task<> Remove(Words words) {
    if (words.size() != 1) throw ArgumentError("Say a name");
    const auto found = Named(words[0]);
    if (found.empty()) throw Error("There is none");
    SceneObjectUtils::DestroyObject(&found.back()->GetObject(), false);
    co_await NextFrame();
}

Task<> Select(Words words) {
    if (words.empty()) throw ArgumentError("Say a name");
    std::vector<SceneObject*> objects;
    for (const std::string& name : words) {
        const auto found = Named(name);
        if (found.empty()) throw Error("There is no " + name);
        objects.push_back(&found.back()->GetObject());
    }
    Selection::SelectObjects(objects);
    co_await NextFrame();
}

Task<> Put(Words words) {
    const bool goesOut = words.size() == 2 && words[1] == "out";
    if (!goesOut && (words.size() != 3 || words[1] != "into"))
        throw ArgumentError("Say a name and out, or a name, into, and a group's name");
    const auto found = Named(words[0]), groups = Named(words.back());
    if (found.empty() || (!goesOut && groups.empty())) throw Error("There is none");
    const auto step = UndoManager::BeginAggregationScope();
    if (goesOut) Grouping::Reparent(found.back()->GetObject(), nullptr);
    else Grouping::AddToGroup(std::vector{Ref(&found.back()->GetObject())}, groups.back()->GetObject());
    co_await NextFrame();
}

Task<> Carry(Words words) {
    constexpr int kFrames = 60;
    SceneObject* const object = Selection::FirstSelected();
    if (words.size() != 3 || !object) throw ArgumentError("Select something, and say a place");
    const TransformState before = TransformState::Create(object->GetTransform());
    const Vec3 from = object->GetTransform().Position(), to{std::stof(words[0]), std::stof(words[1]), std::stof(words[2])};
    for (int frame = 1; frame <= kFrames; frame++, co_await NextFrame())
        object->GetTransform().SetPosition(Lerp(from, to, float(frame) / kFrames));
    UndoManager::PushAction(TransformModificationCommand::Create(*object, before));
}

const TourStep carry{"carry", &Carry}, place{"place", &Place}, selectStep{"select", &Select}, removeStep{"remove", &Remove};
const TourStep put{"put", &Put};
const TourStep expectSelected{"expect selected", &ExpectSelected};
const TourStep expectObjects{"expect objects", &ExpectObjects}, expectObject{"expect object", &ExpectObject},
    expectMoved{"expect moved", &ExpectMoved};

}  // namespace
}  // namespace game
