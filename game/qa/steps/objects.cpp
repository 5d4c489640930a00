// Objects of the scene, and values of the program:
//     object disable NAME              or enable, freeze, unclip, clip; and: object teleport NAME 0 5 0
//     get value Time.scale             a static member, and what lies in it, into the log
#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/path.h"
#include "engine/types/type.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

void Freeze(SceneObject& object) {
    for (Body* const body : object.GetAll<Body>(Where::Below, Inactive::Include)) {
        if (!body->Kinematic()) body->SetVelocity({});
        body->SetKinematic(true);
    }
}

void SetClips(SceneObject& object, bool on) {
    for (Collider* const collider : object.GetAll<Collider>(Where::Below, Inactive::Include)) collider->SetEnabled(on);
}

constexpr std::pair<std::string_view, void (*)(SceneObject&)> kTricks[] = {
    {"disable", [](SceneObject& object) { object.SetActive(false); }},
    {"enable", [](SceneObject& object) { object.SetActive(true); }},
    {"freeze", &Freeze},
    {"unclip", [](SceneObject& object) { SetClips(object, false); }},
    {"clip", [](SceneObject& object) { SetClips(object, true); }},
};

SceneObject& FindObject(const std::string& name) {
    if (SceneObject* const active = Find::ByName(name)) return *active;
    for (Transform* const place : Find::All<Transform>(Inactive::Include))
        if (place->GetObject().Name() == name) return place->GetObject();
    throw Error("There is no object of this name");
}

Task<> Trick(Words words) {
    if (words.size() == 5 && words[0] == "teleport") {
        FindObject(words[1]).GetTransform().SetPosition({std::stof(words[2]), std::stof(words[3]), std::stof(words[4])});
        co_return;
    }
    const auto trick =
        std::ranges::find(kTricks, words.empty() ? "" : words[0], [](const auto& each) { return each.first; });
    if (words.size() != 2 || trick == std::end(kTricks))
        throw ArgumentError("Say disable, enable, freeze, unclip, clip or teleport, and the name of an object");
    trick->second(FindObject(words[1]));
}

Task<> GetValue(Words words) {
    if (words.size() != 1 || !words[0].contains('.')) throw ArgumentError("Say a type and a member: Type.member");
    const std::size_t dot = words[0].find('.');
    const TypeRecord& type = TypeNamed(words[0].substr(0, dot));
    const std::optional<MemberPath> way = MemberPath::Of(type, words[0].substr(dot + 1));
    if (!way) throw ArgumentError("There is no such member");
    Log::Info(fmt::format("[GetValue] {} = {}", words[0], JsonOf(way->Get({})).Serialize()));
    co_return;
}

const TourStep object{"object", &Trick}, getValue{"get value", &GetValue};

}  // namespace
}  // namespace game
